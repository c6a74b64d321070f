/*
 * Decides whether a user belongs to a conversation, from given data or from what the stores hold
 * at the moment of the call.
 */
import { useChatStore } from "../chatdata/chatData";
import type { ConversationMeta } from "../chatdata/model/conversation";
import { useAuthStore } from "../session/account/authStore";

/** The user counts as a participant of every conversation that the device holds. */
export function isParticipantOf(
  conversation: Pick<ConversationMeta, "type" | "peerUserId" | "members"> | undefined,
  myUserId: string | undefined,
  userId: string | undefined,
): boolean {
  // Comes before the comparisons: otherwise an undefined `userId` would equal an undefined
  // `myUserId` or `peerUserId` and pass.
  if (!conversation || !userId) return false;
  if (userId === myUserId) return true;
  if (conversation.type === "direct") return userId === conversation.peerUserId;
  // A group whose members are not known yet counts as not containing the user.
  return conversation.members?.some((member) => member.userId === userId) ?? false;
}

export function isActiveParticipant(conversationId: string, userId: string): boolean {
  const conversation = useChatStore.getState().conversations[conversationId];
  return isParticipantOf(conversation, useAuthStore.getState().user?.id, userId);
}
