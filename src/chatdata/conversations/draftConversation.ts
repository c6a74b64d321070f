import type { ConversationMeta } from "../model/conversation";

const DRAFT_PREFIX = "draft:";

/** Stands for a direct chat that does not exist yet. The server never hears of it; its first messages wait under it. */
export function draftConversationId(peerUserId: string): string {
  return `${DRAFT_PREFIX}${peerUserId}`;
}

export function draftPeerOf(conversationId: string): string | null {
  return (conversationId.startsWith(DRAFT_PREFIX) && conversationId.slice(DRAFT_PREFIX.length)) || null;
}

export function draftMeta(conversationId: string, peerUserId: string): ConversationMeta {
  return {
    id: conversationId,
    type: "direct",
    peerUserId,
    lastMessageAt: 0,
    lastMessagePreview: "",
    unreadCount: 0,
  };
}
