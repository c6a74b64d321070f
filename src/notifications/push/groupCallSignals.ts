import { useCallStore } from "../../calls/state/callStore";
import type { PushPayload } from "./payload";

export function activeGroupCallId(): string | null {
  const { activeCall } = useCallStore.getState();
  return activeCall?.type === "groupCall" ? activeCall.id : null;
}

export function handleGroupCallEnded({ callId }: PushPayload): void {
  if (callId && callId === activeGroupCallId()) useCallStore.getState().notifyGroupCallEnded(callId);
}

export function handleGroupCallMute({ callId }: PushPayload): void {
  if (callId && callId === activeGroupCallId()) useCallStore.getState().notifyGroupCallMute(callId);
}
