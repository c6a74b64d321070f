import type { MediaDescriptor } from "../../content/envelope/payloads";
import { quietly } from "../../foundation/async/quietly";
import { serverClock } from "../../session/serverClock";
import type { ChatDb } from "../db/chatDb";
import type { ReadMark } from "../model/bookkeeping";
import type { ConversationPatch } from "../model/conversation";
import type { ChatMessage } from "../model/message";
import type { OutgoingMediaRow } from "../model/outgoingMedia";
import type { ReactionRow } from "../model/reaction";
import type { StickerEmojiLookup } from "../previews/messagePreview";
import { previewOf } from "./conversationRules";
import type {
  GroupConversationInfo,
  IncomingMessage,
  MergeOptions,
  MessageDeletion,
  MessageEdit,
  MessageRemoval,
  OutgoingMessage,
  PeerSecurityLine,
  RetroDecryptedMessage,
  ServerConversationItem,
  StatusChange,
  SystemLineRequest,
} from "./inputs";
import type { WriteContext } from "./operations/context";
import * as conversations from "./operations/conversations";
import * as incoming from "./operations/incoming";
import * as changes from "./operations/messageChanges";
import * as outgoing from "./operations/outgoing";
import * as previews from "./operations/previews";
import * as systemLines from "./operations/systemLines";
import type { ChatSink, PendingCounts, TrimmedHistory } from "./sink";
import { createWriteChain } from "./writeChain";

export interface ChatWriterDeps {
  db: () => Promise<ChatDb>;
  /** Asked at every notification, so that a sink which is bound later is picked up. */
  sink?: () => ChatSink | undefined;
  stickerEmoji?: StickerEmojiLookup;
  reactionApplied?: (row: ReactionRow, force: boolean) => void;
  liveBubbleDeleted?: (bubble: { conversationId: string; senderId: string; sessionId: string }) => void;
  now?: () => number;
}

/** The server id of the envelope that brought a command; it is marked in the command's own transaction. */
interface FromEnvelope {
  ingested?: string;
}

export type ChatWriter = ReturnType<typeof createChatWriter>;

/** The only way to change chat state. When an operation completes, the sink has already heard of it. */
export function createChatWriter(deps: ChatWriterDeps) {
  const { enqueue, store, commit, between, idle } = createWriteChain(deps.db);
  const now = deps.now ?? serverClock.now;
  const preview: WriteContext["preview"] = (message, own) => previewOf(message, own, deps.stickerEmoji);

  function write<T>(
    name: string,
    work: (context: WriteContext) => Promise<T>,
    notify?: (result: T) => void,
    ingested?: string | readonly string[],
  ): Promise<T> {
    return commit(
      name,
      async (db) => {
        const [result] = await Promise.all([
          work({ db, now, preview }),
          db.markAllIngested([ingested ?? []].flat(), now()),
        ]);
        return result;
      },
      notify,
    );
  }

  const sink = () => deps.sink?.();
  const announceAll = (patches: readonly ConversationPatch[]) => {
    if (patches.length > 0) sink()?.conversationsChanged(patches);
  };
  const announce = (patch: ConversationPatch | undefined) => announceAll(patch ? [patch] : []);
  /** Lined up at once, so that nothing comes between the message and its place in the chat list. */
  const showInList = (stored: Promise<ChatMessage | undefined>) =>
    void quietly(
      write(
        "listOutgoing",
        async (context) => {
          const message = await stored;
          return message && outgoing.listOutgoing(context, message);
        },
        announce,
      ),
    );
  const announceStatus = ({ change, sent, patch }: outgoing.AppliedStatus) =>
    sink()?.statusChanged(change, sent, patch);
  const announceLine = (line: ChatMessage | null) => {
    if (line) sink()?.systemAppended(line);
  };
  const announceRemoval = (id: string, trimmed: TrimmedHistory | undefined) =>
    trimmed ? sink()?.historyTrimmed(id, trimmed) : sink()?.conversationRemoved(id);
  const announceDeletion = ({ deletion, patch, liveSessionId: sessionId }: changes.AppliedDeletion) => {
    const { conversationId, senderId } = deletion;
    sink()?.deleted(deletion, patch);
    if (sessionId) deps.liveBubbleDeleted?.({ conversationId, senderId, sessionId });
  };

  return {
    enqueue,
    between,
    idle,

    /**
     * Stores the whole batch with its `ingested` marks, or nothing. Completes with the messages that were not
     * stored before.
     */
    async appendIncoming(
      messages: readonly IncomingMessage[],
      { ingested, pending }: { ingested?: readonly string[]; pending?: PendingCounts } = {},
    ) {
      const batch = await write(
        "appendIncoming",
        (context) => incoming.appendIncoming(context, messages),
        ({ committed, patches, confirmed }) => {
          sink()?.incomingCommitted(committed, patches, pending);
          for (const applied of confirmed) announceStatus(applied);
        },
        ingested,
      );
      return batch.committed;
    },

    markIngested: (serverIds: readonly string[] = []) =>
      write("markIngested", ({ db }) => db.markAllIngested(serverIds, now())),

    /**
     * The message goes ahead of the chat list, in a single trip to the database: its text has left the composer, and
     * exists nowhere until it is stored. Nobody waits for the list, so that the message is on its way meanwhile.
     */
    appendOutgoing(input: OutgoingMessage) {
      const stored = store(
        "appendOutgoing",
        (db) => outgoing.appendOutgoing(db, input, now()),
        (message) => sink()?.outgoingAppended(message),
      );
      showInList(stored);
      return stored;
    },

    /** Stores the messages with their rows of the send queue, or nothing: a message without its row is never sent. */
    async appendOutgoingMedia(inputs: readonly OutgoingMessage[], rows: readonly OutgoingMediaRow[]) {
      const stored = commit(
        "appendOutgoingMedia",
        async (db) => {
          const appended = Promise.all(inputs.map((input) => outgoing.appendOutgoing(db, input, now())));
          const [messages] = await Promise.all([appended, db.insertOutgoingMedia(rows)]);
          return messages;
        },
        (messages) => {
          for (const message of messages) sink()?.outgoingAppended(message);
        },
      );
      showInList(stored.then((messages) => messages.at(-1)));
      await stored;
    },

    async setStatus(change: StatusChange) {
      await write(
        `status:${change.status}`,
        (context) => outgoing.setStatus(context, change),
        announceStatus,
      );
    },

    async attachMediaMeta(msgId: string, media: MediaDescriptor) {
      await write("attachMediaMeta", (context) => outgoing.attachMediaMeta(context, msgId, media), announce);
    },

    /** Completes with null when the conversation does not exist, or has the line already. */
    appendSystem: (request: SystemLineRequest) =>
      write("appendSystem", (context) => systemLines.appendSystem(context, request), announceLine),

    /** Writes nothing, and completes with false, when the line has been shown since another user last wrote. */
    async appendSystemOnce(conversationId: string, body: string, myUserId: string) {
      const line = await write(
        "appendSystemOnce",
        (context) => systemLines.appendSystemOnce(context, conversationId, body, myUserId),
        announceLine,
      );
      return line !== null;
    },

    applyPeerSecurity: (notice: PeerSecurityLine) =>
      write(
        "applyPeerSecurity",
        (context) => systemLines.applyPeerSecurity(context, notice),
        ({ failed, ...result }) => {
          sink()?.peerSecurityApplied(result);
          for (const applied of failed) announceStatus(applied);
        },
      ),

    async applyEdit(edit: MessageEdit, { ingested }: FromEnvelope = {}) {
      await write(
        "applyEdit",
        (context) => changes.applyEdit(context, edit),
        (patch) => sink()?.edited(edit, patch),
        ingested,
      );
    },

    async applyDelete(input: MessageDeletion, { ingested }: FromEnvelope = {}) {
      await write(
        "applyDelete",
        (context) => changes.applyDelete(context, input),
        announceDeletion,
        ingested,
      );
    },

    async applyRetroDecrypt(message: RetroDecryptedMessage) {
      await write(
        "applyRetroDecrypt",
        (context) => changes.applyRetroDecrypt(context, message),
        (opened) => {
          if (!opened) return;
          const { content, patch, edited, deleted } = opened;
          sink()?.retroDecrypted(content, patch);
          if (edited) sink()?.edited(edited.edit, edited.patch);
          if (deleted) announceDeletion(deleted);
        },
      );
    },

    async removeMessage(input: MessageRemoval) {
      await write(
        "removeMessage",
        (context) => changes.removeMessage(context, input),
        ({ removal, patch }) => sink()?.messageRemoved(removal, patch),
      );
    },

    applyReaction: (row: ReactionRow, { force = false, ingested }: FromEnvelope & { force?: boolean } = {}) =>
      write(
        "applyReaction",
        (context) => changes.applyReaction(context, row, force),
        () => deps.reactionApplied?.(row, force),
        ingested,
      ),

    async ensureDirectConversation(conversationId: string, peerUserId: string, createdAt?: number) {
      const { created } = await write(
        "ensureDirectConversation",
        (context) => conversations.ensureDirectConversation(context, conversationId, peerUserId, createdAt),
        ({ patches, first }) => {
          announceAll(patches.filter((patch) => patch !== undefined));
          if (first.messages.length > 0) sink()?.firstMessagesMoved(conversationId, first);
        },
      );
      return { created };
    },

    async upsertGroupConversation(info: GroupConversationInfo) {
      await write(
        "upsertGroupConversation",
        (context) => conversations.upsertGroupConversation(context, info),
        announce,
      );
    },

    /** Completes with the changed conversation, or with null when nothing changed. */
    async updateStoreColumns(
      conversationId: string,
      change: conversations.StoreColumnsChange,
      name = "updateStoreColumns",
    ) {
      const patch = await write(
        name,
        (context) => conversations.updateStoreColumns(context, conversationId, change, name),
        announce,
      );
      return patch?.meta ?? null;
    },

    async mergeServerConversations(items: readonly ServerConversationItem[], options?: MergeOptions) {
      await write(
        "mergeServerConversations",
        (context) => conversations.mergeInto(context, items, options),
        announceAll,
      );
    },

    async reconcileServerConversations(items: readonly ServerConversationItem[], requestedAt: number) {
      await write(
        "reconcileServerConversations",
        (context) => conversations.reconcileServerConversations(context, items, requestedAt),
        ({ removedIds, patches }) => {
          for (const id of removedIds) sink()?.conversationRemoved(id);
          announceAll(patches);
        },
      );
    },

    /** With `asOf`, messages that were written after that time stay, and keep the conversation. */
    async removeConversation(conversationId: string, asOf?: number) {
      await write(
        "removeConversation",
        (context) => conversations.removeConversation(context, conversationId, asOf),
        (trimmed) => announceRemoval(conversationId, trimmed),
      );
    },

    /** For the user's own deletion: what has come since `seenUpTo` stays, and keeps the conversation. */
    async removeSeen(conversationId: string, seenUpTo?: number) {
      await write(
        "removeSeen",
        (context) => conversations.removeUpTo(context, conversationId, seenUpTo),
        (trimmed) => announceRemoval(conversationId, trimmed),
      );
    },

    async clearHistory(conversationId: string) {
      await write(
        "clearHistory",
        (context) => conversations.clearHistory(context, conversationId),
        (patch) => patch && sink()?.historyCleared(conversationId, patch),
      );
    },

    /** Does nothing when the previews are in that language already. */
    async translatePreviews(language: string) {
      await write(
        "translatePreviews",
        (context) => previews.translatePreviews(context, language),
        announceAll,
      );
    },

    async followImport(marks: readonly ReadMark[]) {
      await write("followImport", (context) => previews.followImport(context, marks), announceAll);
    },

    /** Completes with the new unread count, or with null when it did not go down. */
    async markReadUpTo(conversationId: string, upTo: number) {
      const patch = await write(
        "markReadUpTo",
        (context) => conversations.markReadUpTo(context, conversationId, upTo),
        announce,
      );
      return patch?.meta.unreadCount ?? null;
    },
  };
}
