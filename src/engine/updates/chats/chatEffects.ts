import { isStorageFailure } from "../../../foundation/errors/storageFailure";
import { t } from "../../../foundation/i18n/translate";
import { warnOnFailure } from "../warnOnFailure";
import type { ChatUpdateContext } from "./context";

interface PeerWithNewKeys {
  userId: string;
  lineId: string;
  changedAt?: number;
}

/** What the updates about chats put off to the end of their batch. */
export interface ChatEffects {
  /** Peers of new direct conversations whom the directory lacks. */
  chatCreatedPeers: string[];
  e2eeKeysChangedPeers: PeerWithNewKeys[];
  /** The news of a direct chat does not tell whether it is muted or pinned, as one that comes back can be. */
  isListOutdated: boolean;
}

export function newChatEffects(): ChatEffects {
  return { chatCreatedPeers: [], e2eeKeysChangedPeers: [], isListOutdated: false };
}

/** Fails only when the storage does, so that the whole batch is repeated. */
export async function flushChatEffects(effects: ChatEffects, context: ChatUpdateContext): Promise<void> {
  const { chatCreatedPeers, e2eeKeysChangedPeers, isListOutdated } = effects;
  for (const peer of e2eeKeysChangedPeers) await resetSessionsWith(peer, context);
  if (e2eeKeysChangedPeers.length > 0) {
    void warnOnFailure("флаш отложенных после смены ключей не удался", context.flushQueuedMessages);
  }
  if (isListOutdated) void context.mergeServerList();
  if (chatCreatedPeers.length > 0) {
    await warnOnFailure("не удалось догрузить карточки собеседников чата", async () =>
      context.rememberUsers(await context.getUsers(chatCreatedPeers)),
    );
  }
}

async function resetSessionsWith(peer: PeerWithNewKeys, context: ChatUpdateContext): Promise<void> {
  try {
    await context.resetDevicesOf(peer.userId, () => announceChangedKeys(peer, context));
  } catch (error) {
    if (isStorageFailure(error)) throw error;
    console.warn(`[updates] не удалось сбросить E2EE-сессию с ${peer.userId}:`, error);
  }
}

async function announceChangedKeys(
  { userId, lineId, changedAt }: PeerWithNewKeys,
  context: ChatUpdateContext,
) {
  const conversationId = context.directConversationIdOf(userId);
  if (!conversationId) return;
  const chat = context.chat();
  await warnOnFailure(`hydrateConversation(${conversationId}) не удалась`, () =>
    chat.hydrateConversation(conversationId),
  );
  await chat.appendSystem({ conversationId, body: t("chats.peerKeysChanged"), lineId, sentAt: changedAt });
}
