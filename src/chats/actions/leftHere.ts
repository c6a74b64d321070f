import { behindSent } from "../../engine/chatEngine";
import { perStay } from "../../session/account/stay";

/** The chats that the user deletes or leaves on this device. Their threads close without a word. */
const leftHere = perStay(() => new Set<string>());

export const isLeftHere = (conversationId: string) => leftHere().has(conversationId);

/** A chat can come back under its old id. */
export const noteChatOpened = (conversationId: string) => void leftHere().delete(conversationId);

export async function leaveHere(conversationId: string, askServer: () => Promise<unknown>): Promise<void> {
  const left = leftHere();
  left.add(conversationId);
  try {
    await behindSent(conversationId, askServer);
  } catch (error) {
    left.delete(conversationId);
    throw error;
  }
}
