/*
 * Turns each change to chat data into one or more calls on the writer and gives the caller a
 * promise without a value. Simple changes go straight to a writer method, and column changes go
 * through `updateStoreColumns` with a callback that works out the patch from the conversation's
 * meta. Changes that the chat should tell of also append a system line. All of them pass through
 * `run`, which leaves it to `settle` whether a failure reaches the caller.
 */
import { t } from "../../foundation/i18n/translate";
import type { ParticipantAction } from "../../wire/updates";
import type { ConversationMeta, Member, StorePatch } from "../model/conversation";
import type { Streak } from "../model/streak";
import type { ChatWriter } from "../writer/chatWriter";
import type {
  GroupConversationInfo,
  KnownMediaFiles,
  MergeOptions,
  MessageDeletion,
  MessageEdit,
  OutgoingMessage,
  PeerSecurityLine,
  RetroDecryptedMessage,
  ServerConversationItem,
  SystemLineRequest,
} from "../writer/inputs";
import { membersAfter, participantLineKey } from "./membership";

/**
 * Derived from the factory, so a write that is added there also appears in `ChatActions` and
 * `ChatUpdateWrites`.
 */
export type ChatWrites = ReturnType<typeof createChatWrites>;

/**
 * The changes that screens and services make to chat data. They touch the writer only: the store hears of
 * them through its sink. `settle` stands between each write and its caller, and may swallow a failure.
 */
export function createChatWrites(writer: ChatWriter, settle: (write: Promise<unknown>) => Promise<unknown>) {
  /** The writes are queued together, so that nothing comes between a change and the line that tells of it. */
  async function run(...writes: (Promise<unknown> | undefined)[]): Promise<void> {
    // The writes have already started when they arrive here as arguments. `Promise.all` rejects
    // with the first failure but does not stop the others, and it lets an undefined entry pass.
    await settle(Promise.all(writes));
  }

  // `change` is given the conversation's meta, so a new value can build on the stored one; it
  // returns undefined when there is nothing to change.
  const update = (id: string, name: string, change: (meta: ConversationMeta) => StorePatch | undefined) =>
    writer.updateStoreColumns(id, change, name);
  // For values that do not depend on what is stored: the last call wins.
  const setColumns = (id: string, name: string, columns: StorePatch) => run(update(id, name, () => columns));
  const announce = (conversationId: string, body: string, sentAt?: number, lineId?: string) =>
    writer.appendSystem({ conversationId, body, sentAt, lineId });

  return {
    upsertGroupConversation: (info: GroupConversationInfo) => run(writer.upsertGroupConversation(info)),
    mergeServerConversations: (items: readonly ServerConversationItem[], options?: MergeOptions) =>
      run(writer.mergeServerConversations(items, options)),
    reconcileServerConversations: (items: readonly ServerConversationItem[], requestedAt: number) =>
      run(writer.reconcileServerConversations(items, requestedAt)),
    clearHistory: (id: string) => run(writer.clearHistory(id)),
    removeConversation: (id: string, asOf?: number) => run(writer.removeConversation(id, asOf)),
    removeSeen: (id: string, seenUpTo?: number) => run(writer.removeSeen(id, seenUpTo)),

    appendOutgoing: (message: OutgoingMessage) => run(writer.appendOutgoing(message)),
    appendSystem: (line: SystemLineRequest) => run(writer.appendSystem(line)),
    applyPeerSecurity: (line: PeerSecurityLine) => run(writer.applyPeerSecurity(line)),
    applyEdit: (edit: MessageEdit) => run(writer.applyEdit(edit)),
    applyRetroDecrypt: (message: RetroDecryptedMessage) => run(writer.applyRetroDecrypt(message)),
    applyDelete: (deletion: MessageDeletion) => run(writer.applyDelete(deletion)),
    removeMessageLocal: (conversationId: string, senderId: string, msgId: string, known?: KnownMediaFiles) =>
      run(writer.removeMessage({ conversationId, senderId, msgId, known })),

    applyMembers: (id: string, members: Member[]) => setColumns(id, "applyMembers", { members }),
    setTitle: (id: string, title: string) => setColumns(id, "setTitle", { title }),
    // A missing id and null both end as null, so a call without an avatar removes the old one. The
    // mute and pin times below follow the same rule.
    applyAvatar: (id: string, avatarId?: string | null) =>
      setColumns(id, "applyAvatar", { avatarId: avatarId ?? null }),
    setMuteUntil: (id: string, muteUntil?: number | null) =>
      setColumns(id, "setConversationMute", { muteUntil: muteUntil ?? null }),
    setPinnedAt: (id: string, pinnedAt?: number | null) =>
      setColumns(id, "setConversationPinned", { pinnedAt: pinnedAt ?? null }),
    setStreak: (id: string, streak: Streak) => setColumns(id, "setStreak", { streak }),
    setStreakHidden: (id: string, streakHidden: boolean) =>
      setColumns(id, "setStreakHidden", { streakHidden }),
    setClosed: (id: string, closed: boolean) => setColumns(id, "setClosed", { closed }),
    setReadOnly: (id: string, readOnly: boolean) => setColumns(id, "setReadOnly", { readOnly }),

    // The order of the spread matters: the zeros only fill in for a missing streak, and the new
    // style comes last to win. A streak with length 5 and best 9 keeps both numbers, while a
    // conversation without one gets length 0 and best 0.
    setStreakStyle: (id: string, style: string) =>
      run(
        update(id, "setStreakStyle", ({ streak }) => ({ streak: { length: 0, best: 0, ...streak, style } })),
      ),

    // Either mark may be left out, and the stored one then stays. Late or repeated receipts do no
    // harm, because `furthest` keeps the larger value.
    setConversationOutbox: (id: string, deliveredUpTo?: number, readUpTo?: number) =>
      run(
        update(id, "setConversationOutbox", (meta) => ({
          peerDeliveredUpTo: furthest(meta.peerDeliveredUpTo, deliveredUpTo),
          peerReadUpTo: furthest(meta.peerReadUpTo, readUpTo),
        })),
      ),

    // The title is queued before the line that announces it, and both calls are made without an
    // await between them.
    applyTitle: (id: string, title: string, at?: number, lineId?: string) =>
      run(
        update(id, "applyTitle", () => ({ title })),
        announce(id, t("chats.system.titleChanged", { title }), at, lineId),
      ),

    applyParticipantChange(
      id: string,
      userId: string,
      byUserId: string,
      action: ParticipantAction,
      names: { by: string; who: string },
      at?: number,
      lineId?: string,
    ) {
      // A conversation without a stored member list is treated as one with an empty list.
      const changed = update(id, "applyParticipantChange", ({ members: before = [] }) => {
        const members = membersAfter(before, userId, action, names.who);
        // The comparison is by identity: `membersAfter` returns the same array for a member who is
        // already there and for an unknown action, and then no columns are changed.
        return members === before ? undefined : { members };
      });
      // Someone who acts on themselves has joined or left; otherwise another person added or
      // removed them.
      const lineKey = participantLineKey(action, userId === byUserId);
      // Without a line key only the member list is updated. The line depends on the action alone,
      // not on whether the list changed.
      return run(changed, lineKey && announce(id, t(lineKey, names), at, lineId));
    },
  };
}

/** The delivery and read marks never move back. */
function furthest(stored = 0, given = 0): number | undefined {
  // With 200 stored and 150 given the result is 200. When both are missing, the maximum is 0,
  // which becomes undefined, so no mark is stored as zero.
  return Math.max(stored, given) || undefined;
}
