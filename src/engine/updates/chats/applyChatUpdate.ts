/*
 * Turns one chat update from the account's log into writes to the chat store. `isChatUpdate` picks
 * out the updates that belong here, and `applyChatUpdate` sends each to its write or to a helper.
 * Store writes are awaited or returned, so their failure reaches the batch runner, which tries the
 * same update again; a write must therefore bear repeating. Work that can wait is collected in
 * `effects`, which the flush at the end of the batch carries out.
 */
import { parseHiddenNotice } from "../../../chatdata/model/message";
import { parseIsoTime, parseMuteUntil, parsePinnedAt } from "../../../chatdata/model/serverTimes";
import { now } from "../../../platform/clock";
import { plainName } from "../../../wire/names";
import type { Update, UpdateOf } from "../../../wire/updates";
import { warnOnFailure } from "../warnOnFailure";
import type { ChatEffects } from "./chatEffects";
import type { ChatUpdateContext } from "./context";
import { applyParticipants, applyPeerSecurity, applyStreak } from "./peopleUpdates";
import { removeChat } from "./removeChat";

/**
 * Both the `ChatUpdate` type and the check at run time come from this list. A type added here
 * needs a case in the switch, or `satisfies never` no longer compiles; a type that is not here
 * goes to `routeUpdate`.
 */
export const CHAT_UPDATE_TYPES = [
  "updateChatCreated",
  "updateChatDeleted",
  "updateChatParticipants",
  "updateChatTitle",
  "updateChatAvatar",
  "updateChatNotifySettings",
  "updateChatPinned",
  "updateChatStreak",
  "updateChatStreakStyle",
  "updateChatStreakHidden",
  "updateChatReadOnly",
  "updateChatClosed",
  "updateChatOutbox",
  "updateChatMediaDeleted",
  "updateMessagesHidden",
  "updateE2eeDevicesChanged",
  "updatePeerSecurity",
] as const;

export type ChatUpdate = UpdateOf<(typeof CHAT_UPDATE_TYPES)[number]>;

/** These change what `chat.getConversation` answers. */
const CHANGES_DETAILS = new Set<ChatUpdate["type"]>([
  "updateChatDeleted",
  "updateChatParticipants",
  "updateChatTitle",
  "updateChatAvatar",
  "updateChatClosed",
]);

export function isChatUpdate(update: Update): update is ChatUpdate {
  return CHAT_UPDATE_TYPES.some((type) => type === update.type);
}

/**
 * Fails when a write fails. What needs the network runs in the background or goes into `effects`.
 * A line that tells of the update gets `lineId`.
 */
export async function applyChatUpdate(
  update: ChatUpdate,
  effects: ChatEffects,
  context: ChatUpdateContext,
  lineId: string,
): Promise<void> {
  const chat = context.chat();
  // This comes before the write: a fetch under way may hold an answer from before the update,
  // which could otherwise undo what is written below.
  if ("conversationId" in update && CHANGES_DETAILS.has(update.type))
    context.outdateAnswers(update.conversationId);
  switch (update.type) {
    case "updateChatCreated":
      return update.conversationType === "group"
        ? createGroup(update, context)
        : createDirect(update, effects, context);
    case "updateChatDeleted":
      return deleteChat(update, context);
    case "updateChatParticipants":
      return applyParticipants(update, context, lineId);
    case "updateChatTitle":
      return chat.applyTitle(
        update.conversationId,
        plainName(update.title),
        parseIsoTime(update.date),
        lineId,
      );
    case "updateChatAvatar":
      return chat.applyAvatar(update.conversationId, update.avatarId);
    case "updateChatNotifySettings":
      return chat.setMuteUntil(update.conversationId, parseMuteUntil(update.muteUntil));
    case "updateChatPinned":
      return chat.setPinnedAt(update.conversationId, parsePinnedAt(update.pinnedAt));
    case "updateChatStreak":
      return applyStreak(update, context, lineId);
    case "updateChatStreakStyle":
      return chat.setStreakStyle(update.conversationId, update.style);
    case "updateChatStreakHidden":
      return chat.setStreakHidden(update.conversationId, update.hidden);
    case "updateChatReadOnly":
      // The flag is stored first, because `readOnlyChanged` gets only the id and not the new
      // value.
      await chat.setReadOnly(update.conversationId, update.readOnly);
      return context.readOnlyChanged(update.conversationId);
    case "updateChatClosed":
      return chat.setClosed(update.conversationId, update.closed);
    case "updateChatOutbox":
      return chat.setConversationOutbox(
        update.conversationId,
        parseIsoTime(update.deliveredUpTo),
        parseIsoTime(update.readUpTo),
      );
    case "updateChatMediaDeleted":
      // These updates name blobs and no conversation. Only "moderation" becomes "unavailable";
      // whatever other reason comes is shown as "deleted".
      return chat.applyMediaDeleted(
        update.blobIds,
        update.reason === "moderation" ? "unavailable" : "deleted",
      );
    case "updateMessagesHidden":
      return hideMessages(update, context);
    case "updateE2eeDevicesChanged":
      console.info(
        `[updates] набор устройств ${update.userId} сменился — сессии со сменившимися будут сброшены`,
      );
      // No session is reset yet. `flushChatEffects` does that after the page, and also when a
      // later update stalls it, so an entry collected here is not lost with the stall.
      effects.e2eeKeysChangedPeers.push({
        userId: update.userId,
        lineId,
        changedAt: parseIsoTime(update.date),
      });
      return;
    case "updatePeerSecurity":
      return applyPeerSecurity(update, context);
    default:
      return update satisfies never;
  }
}

/**
 * Writes the group from the update alone, so that it is in the store at once, and leaves the
 * members to a fetch in the background. The fetch is not awaited: without a network the log would
 * otherwise stand still at this update.
 */
async function createGroup(
  { conversationId, title, date }: UpdateOf<"updateChatCreated">,
  context: ChatUpdateContext,
): Promise<void> {
  await context.chat().upsertGroupConversation({ id: conversationId, title, joinedAt: parseIsoTime(date) });
  void warnOnFailure("состав группы не дотянут", () => context.fetchOrForget(conversationId));
}

async function createDirect(
  { conversationId, conversationType, peerUserId, readOnly, date }: UpdateOf<"updateChatCreated">,
  effects: ChatEffects,
  context: ChatUpdateContext,
): Promise<void> {
  // Returning counts the update as applied. An error would only repeat it, and the peer would be
  // missing each time.
  if (!peerUserId) {
    console.warn(`[updates] updateChatCreated(direct) без peerUserId — пропускаю ${conversationId}`);
    return;
  }
  // The clock steps in for a missing or unreadable date, since `toISOString` throws on an invalid
  // one. Both writes below get the same time.
  const createdAt = parseIsoTime(date) ?? now();
  const conversation = {
    id: conversationId,
    conversationType,
    peerUserId,
    createdAt: new Date(createdAt).toISOString(),
    readOnly,
  };
  // The first messages that the user has written go into the chat as it comes, or the next would overtake them.
  await context.chat().ensureDirectConversation(conversationId, peerUserId, createdAt);
  // The merge adds what the call before it was not given, such as `readOnly`.
  await context.chat().mergeServerConversations([conversation], { authoritative: true });
  // A flag is enough: however many direct chats a page brings, the flush asks for the list once.
  effects.isListOutdated = true;
  // The cards that came with the page are remembered before its updates are applied, so only a
  // peer without one is fetched.
  if (!context.hasUser(peerUserId)) effects.chatCreatedPeers.push(peerUserId);
}

async function deleteChat(
  { conversationId, date }: UpdateOf<"updateChatDeleted">,
  context: ChatUpdateContext,
) {
  // A ringing call of this chat is dismissed first, as the removal may wait for envelopes that are
  // still being opened.
  context.beforeChatDeleted(conversationId);
  await removeChat(context, conversationId, parseIsoTime(date));
}

async function hideMessages(update: UpdateOf<"updateMessagesHidden">, context: ChatUpdateContext) {
  const { conversationId, messages } = update;
  const notice = parseHiddenNotice(update.notice);
  // One message after another, and a failed write ends the loop. If the second of three fails, the
  // retry starts again with the first, so deleting a message twice must do no harm.
  for (const { senderId, msgId } of messages) {
    await context.chat().applyDelete({ conversationId, senderId, targetMsgId: msgId, notice });
  }
}
