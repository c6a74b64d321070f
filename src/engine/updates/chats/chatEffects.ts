import { t } from "../../../foundation/i18n/translate";
import { warnOnFailure } from "../warnOnFailure";
import type { ChatUpdateContext } from "./context";

/** What the updates about chats put off to the end of their batch. */
export interface ChatEffects {
  /** Peers of new direct conversations whom the directory lacks. */
  chatCreatedPeers: string[];
  e2eeKeysChangedPeers: string[];
}

export function newChatEffects(): ChatEffects {
  return { chatCreatedPeers: [], e2eeKeysChangedPeers: [] };
}

/** Fails only when the line about changed keys cannot be written. */
export async function flushChatEffects(effects: ChatEffects, context: ChatUpdateContext): Promise<void> {
  const { chatCreatedPeers, e2eeKeysChangedPeers } = effects;
  for (const userId of e2eeKeysChangedPeers) {
    if (await resetSessionsWith(userId, context)) await announceChangedKeys(userId, context);
  }
  if (e2eeKeysChangedPeers.length > 0) {
    void warnOnFailure("флаш отложенных после смены ключей не удался", context.flushQueuedMessages);
  }
  if (chatCreatedPeers.length > 0) {
    await warnOnFailure("не удалось догрузить карточки собеседников чата", async () =>
      context.rememberUsers(await context.getUsers(chatCreatedPeers)),
    );
  }
}

async function resetSessionsWith(userId: string, context: ChatUpdateContext): Promise<boolean> {
  try {
    return await context.resetDevicesOf(userId);
  } catch (error) {
    console.warn(`[updates] не удалось сбросить E2EE-сессию с ${userId}:`, error);
    return false;
  }
}

async function announceChangedKeys(userId: string, context: ChatUpdateContext): Promise<void> {
  const conversationId = context.directConversationIdOf(userId);
  if (!conversationId) return;
  const chat = context.chat();
  await warnOnFailure(`hydrateConversation(${conversationId}) не удалась`, () =>
    chat.hydrateConversation(conversationId),
  );
  await chat.appendSystem({ conversationId, body: t("chats.peerKeysChanged") });
}
