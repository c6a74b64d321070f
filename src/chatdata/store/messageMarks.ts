import type { MediaDescriptor } from "../../content/envelope/payloads";
import { quietly } from "../../foundation/async/quietly";
import { currentStay } from "../../session/account/stay";
import { isSameMessage, type MediaState, type MessageRef, mediaAddress } from "../model/message";
import type { KnownMediaFiles } from "../writer/inputs";
import { type MemoryContext, unlinkMediaFiles } from "./memoryContext";
import { type Revision, reviseMessage, reviseOwnMessage, reviseWindow } from "./windowEdits";

/** The writer does not report these changes of a message to the sink, so the store applies them itself. */
export interface MessageMarks {
  /** The new state shows at once and is written afterwards. A path that is not given stays as it was. */
  setMediaState(
    conversationId: string,
    senderId: string,
    msgId: string,
    mediaState: MediaState,
    mediaPath?: string,
    mediaThumbPath?: string,
  ): void;
  /** Gives an own message the descriptor of its finished upload; shows at once. */
  attachMediaMeta(msgId: string, media: MediaDescriptor): void;
  /** The server has removed these blobs, so the local files go too. */
  applyMediaDeleted(blobIds: readonly string[], mediaState?: MediaState): Promise<void>;
  markReported(conversationId: string, targets: readonly MessageRef[], reportedAt: number): Promise<void>;
}

/** Of these only `applyMediaDeleted` fails with the writer. */
export function createMessageMarks(context: MemoryContext): MessageMarks {
  const { get, set, writer, ledger, hooks, retries } = context;
  return {
    setMediaState(conversationId, senderId, msgId, mediaState, mediaPath, mediaThumbPath) {
      const over = (before?: KnownMediaFiles) => ({
        mediaState,
        mediaPath: mediaPath ?? before?.mediaPath,
        mediaThumbPath: mediaThumbPath ?? before?.mediaThumbPath,
      });
      const { messages, mediaPatches } = get();
      const address = mediaAddress({ conversationId, senderId, msgId });
      set({
        mediaPatches: { ...mediaPatches, [address]: over(mediaPatches[address]) },
        messages: reviseMessage(messages, conversationId, { senderId, msgId }, (message) => ({
          ...message,
          ...over(message),
        })),
      });
      void quietly(
        writer.enqueue("setMediaState", (db) =>
          db.updateMediaState(conversationId, senderId, msgId, mediaState, mediaPath, mediaThumbPath),
        ),
      );
    },

    attachMediaMeta(msgId, media) {
      const attach: Revision = ({ pendingMediaKind: _, ...message }) =>
        message.media === media ? undefined : { ...message, kind: "media", media };
      const show = () => {
        const messages = reviseOwnMessage(get().messages, msgId, attach);
        if (messages === get().messages) ledger.tails = reviseOwnMessage(ledger.tails, msgId, attach);
        else set({ messages });
      };
      show();
      // The thread may have been opened meanwhile, with a page that was read before.
      void quietly(writer.attachMediaMeta(msgId, media).then(show));
    },

    async applyMediaDeleted(blobIds, mediaState = "deleted") {
      if (blobIds.length === 0) return;
      const hits = await writer.enqueue("applyMediaDeleted", (db) =>
        db.markMediaDeletedByBlobIds(blobIds, mediaState),
      );
      if (hits.length === 0) return;
      unlinkMediaFiles(hooks, hits);
      const drop: Revision = ({ mediaPath: _file, mediaThumbPath: _thumb, ...rest }) => ({
        ...rest,
        mediaState,
      });
      const { messages, mediaPatches } = get();
      set({
        mediaPatches: {
          ...mediaPatches,
          ...Object.fromEntries(hits.map((hit) => [mediaAddress(hit), { mediaState }])),
        },
        messages: hits.reduce((all, hit) => reviseMessage(all, hit.conversationId, hit, drop), messages),
      });
    },

    async markReported(conversationId, targets, reportedAt) {
      if (targets.length === 0) return;
      const report: Revision = (message) =>
        !message.deleted && !message.reportedAt && targets.some((target) => isSameMessage(target, message))
          ? { ...message, reportedAt }
          : undefined;
      const key = `report of ${targets[0]?.msgId}`;
      const stay = currentStay();
      async function mark(): Promise<void> {
        try {
          await writer.enqueue("markReported", async (db) => {
            await db.markMessagesReported(conversationId, targets, reportedAt);
            ledger.tails = reviseWindow(ledger.tails, conversationId, report);
            set({ messages: reviseWindow(get().messages, conversationId, report) });
          });
          retries.forget(key);
        } catch {
          // The server has the report, so nobody would make it again.
          if (!stay.isOver) retries.later(key, () => void mark());
        }
      }
      await mark();
    },
  };
}
