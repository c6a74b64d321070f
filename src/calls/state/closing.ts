import { useCallStore } from "./callStore";

/** The conference gets this long to say goodbye to the room. */
export const CLOSE_DELAY_MS = 350;
/** On a dead network the last request of a call hangs, and the black screen must not hang with it. */
export const GOODBYE_WAIT_MS = 3000;

/** Somebody may have called while this call was closing, and that call is to go on ringing. */
export function clearClosedCall(callId: string): void {
  const { activeCall, incomingCall, clearCall, setIncomingCall } = useCallStore.getState();
  if (activeCall?.id !== callId) return;
  clearCall();
  if (incomingCall && incomingCall.callId !== callId) setIncomingCall(incomingCall);
}
