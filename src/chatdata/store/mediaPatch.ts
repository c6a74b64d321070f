import { type ChatMessage, mediaAddress } from "../model/message";
import type { MediaPatch } from "./chatState";

/** A message that was read from the database, with the state and the files that its media has got since. */
export function withMediaPatch(message: ChatMessage, patches: Record<string, MediaPatch>): ChatMessage {
  const patch = patches[mediaAddress(message)];
  if (!patch) return message;
  const { mediaState, mediaPath = message.mediaPath, mediaThumbPath = message.mediaThumbPath } = patch;
  return { ...message, mediaState, mediaPath, mediaThumbPath };
}
