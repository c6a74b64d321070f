import type { ConversationMeta } from "../model/conversation";

/** The id of the direct conversation with the user. */
export function findDirectConversation(
  conversations: Record<string, ConversationMeta>,
  peerUserId: string,
): string | null {
  const found = Object.values(conversations).find(
    (conversation) => conversation.type === "direct" && conversation.peerUserId === peerUserId,
  );
  return found?.id ?? null;
}
