/*
 * Connects the shared event bus to the stores and engine ports that act on realtime events. User
 * signals are compared with the user watched at the moment the event comes, while location points
 * and call reactions first wait for this device's id. The registrations last until the returned
 * function is called.
 */
import { usePresenceStore } from "../../chatdata/directory/presenceStore";
import { refreshUser } from "../../chatdata/directory/userLookup";
import { bestEffort } from "../../foundation/async/bestEffort";
import { diagLog } from "../../foundation/diagnostics/diagLog";
import { toText } from "../../foundation/toText";
import { getOrCreateDeviceId } from "../../session/device/deviceId";
import { enginePorts } from "../ports";
import { useTypingStore } from "../typing/typingStore";
import { on, type RealtimeEventOf } from "./eventBus";
import { handleMoodSignal, handlePresenceSignal } from "./signalHandlers";
import { userSubscription } from "./subscriptions";

/** Hands each realtime event to its store. Returns the function that ends that. */
export function routeRealtimeEvents(myUserId: () => string): () => void {
  /** Reactions come in bursts, and share one read of the credential store. */
  let deviceIdRequest: Promise<string> | undefined;

  function showCallReaction(event: RealtimeEventOf<"callReaction">, myDeviceId: string) {
    // The active call is looked up after the wait for the device id, so a reaction is judged
    // against the call running then, not when the event came.
    const { activeCallId, acceptCallReaction, launch } = enginePorts.callReactions;
    if (acceptCallReaction(event, { callId: activeCallId(), myUserId: myUserId(), myDeviceId })) {
      launch({ emoji: event.emoji, count: event.count, mine: false });
    }
  }

  const handlers = [
    on("userTyping", (event) => useTypingStore.getState().receive(event, myUserId())),
    on("liveLocationPoint", (event) => {
      bestEffort(
        getOrCreateDeviceId().then((deviceId) => enginePorts.liveLocation.applyPoint(event, deviceId)),
        "[live] точка отброшена:",
      );
    }),
    on("groupCallParticipants", (event) => enginePorts.groupCalls.applyParticipants(event)),
    on("userPresenceChanged", (event) =>
      handlePresenceSignal(event, userSubscription.current(), usePresenceStore.getState().refresh),
    ),
    on("userMoodChanged", (event) => handleMoodSignal(event, userSubscription.current(), refreshUser)),
    on("callReaction", (event) => {
      // The promise itself is kept, so reactions that come while the read is pending join it.
      deviceIdRequest ??= getOrCreateDeviceId();
      deviceIdRequest.then(
        (deviceId) => showCallReaction(event, deviceId),
        (error) => {
          // A kept rejection would fail each later reaction as well. Clearing it drops this
          // reaction but lets the next one read again.
          deviceIdRequest = undefined;
          diagLog("callReaction", `deviceId недоступен: ${toText(error)}`);
        },
      );
    }),
  ];

  // Despite its name, the array holds the unsubscribe functions that registration returned.
  return () => {
    for (const unsubscribe of handlers) unsubscribe();
  };
}
