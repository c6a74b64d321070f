import { getErrorCode } from "../../foundation/errors/apiError";
import { setRepeating } from "../../platform/clock";
import { groupCallApi } from "../api/groupCallApi";
import { PING_INTERVAL_MS, pingReaction } from "./rules";

export type GoneReason = "ended" | "replaced";

const reactionTo = (request: Promise<unknown>) =>
  request.then(
    () => undefined,
    (error) => pingReaction(getErrorCode(error)),
  );

/** A room closes without a reason. Only a ping tells whether the user's other device has taken this one's place. */
export async function wasReplaced(callId: string): Promise<boolean> {
  return (await reactionTo(groupCallApi.ping(callId))) === "replaced";
}

/** The server drops a participant who stays silent. This says that the user is still there, until it is stopped. */
export function startGroupCallPresence(callId: string, onGone: (reason: GoneReason) => void): () => void {
  let isStopped = false;

  function report(reason: GoneReason): void {
    if (!isStopped) onGone(reason);
  }

  async function tick(): Promise<void> {
    const reaction = await reactionTo(groupCallApi.ping(callId));
    if (reaction === "leave") report("ended");
    if (reaction === "replaced") report("replaced");
    if (reaction !== "rejoin" || isStopped) return;
    if ((await reactionTo(groupCallApi.join(callId))) === "leave") report("ended");
  }

  const cancel = setRepeating(() => void tick(), PING_INTERVAL_MS);
  return () => {
    isStopped = true;
    cancel();
  };
}
