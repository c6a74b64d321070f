import type { IncomingCallRecord } from "../../calls/state/callStore";
import { useUserDirectoryStore } from "../../chatdata/directory/userDirectoryStore";
import { type PushPayload, positiveNumber } from "./payload";

/** Reads a push or the data of its notification, and tells the directory the caller's avatar. */
export function parseIncomingCall(data: PushPayload | undefined): IncomingCallRecord | null {
  if (data?.type !== "incoming_call" || !data.callId) return null;
  const { callId, callerName = "", callerId = "" } = data;
  const callerAvatarId = data.callerAvatarId || undefined;
  if (callerId) useUserDirectoryStore.getState().remember(callerId, callerAvatarId);
  const expiresAt = positiveNumber(data.expiresAt);
  return { callId, callerName, callerId, expiresAt, callerAvatarId, video: data.video === "1" };
}
