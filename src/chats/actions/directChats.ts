import { useChatStore } from "../../chatdata/chatData";
import { draftConversationId } from "../../chatdata/conversations/draftConversation";
import { findDirectConversation } from "../../chatdata/conversations/findDirectConversation";
import { chatApi } from "../../engine/chatApi";
import type { ChatThreadParams } from "../../routes/routes";

export function existingChatWith(userId: string): string | null {
  return findDirectConversation(useChatStore.getState().conversations, userId);
}

/** Asks the server nothing: a chat that does not exist yet opens as a draft. */
export function openDirectChat(
  navigation: { navigate(route: "ChatThread", params: ChatThreadParams): void },
  userId: string,
  title: string,
  { startSearch }: { startSearch?: boolean } = {},
): void {
  const conversationId = existingChatWith(userId);
  navigation.navigate(
    "ChatThread",
    conversationId
      ? { conversationId, title, startSearch }
      : { conversationId: draftConversationId(userId), title },
  );
}

/** The id of the direct chat with the user, which is created if there is none. */
export async function resolveDirectConversation(userId: string): Promise<string> {
  const existing = existingChatWith(userId);
  if (existing) return existing;
  const { conversationId } = (await chatApi.resolveDirect(userId)).data;
  await useChatStore.getState().ensureDirectConversation(conversationId, userId);
  return conversationId;
}
