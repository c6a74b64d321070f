/*
 * Relays an emoji reaction in a direct call to those connections of its parties that are watching
 * this very call. Nothing is stored, so a connection that watches later does not get the reaction
 * from here.
 */
import type { Caller } from "../backend";
import { connectionsOf } from "../contacts/presence";
import { refuse } from "../core/refusal";
import { ownCall, partiesOf } from "./directCalls";

/** The sender hears its own reaction too, and knows it by the device id. */
export function sendCallReaction(
  caller: Caller,
  reaction: { callId: string; emoji: string; count: number },
): void {
  const { backend, account, device } = caller;
  const call = ownCall(caller, reaction.callId);
  if (call.endReason) refuse("CALL_ALREADY_DISCARDED");
  for (const connection of partiesOf(backend, call).flatMap((party) => connectionsOf(backend, party))) {
    // One account may hold several connections, and each is judged by its own watchedCallId.
    if (connection.watchedCallId !== call.id) continue;
    connection.emit("realtimeEvent", {
      type: "callReaction",
      ...reaction,
      userId: account.id,
      deviceId: device.id,
    });
  }
}
