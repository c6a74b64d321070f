import { useCallback, useEffect, useMemo } from "react";
import { useChatStore } from "../../chatdata/chatData";
import { chatDbLazy } from "../../chatdata/db/handle";
import type { ChatMessage, MediaIndexEntry, MessageRef } from "../../chatdata/model/message";
import { withMediaPatch } from "../../chatdata/store/mediaPatch";
import { onlyLatest } from "../../foundation/async/onlyLatest";
import { untilDone } from "../../foundation/async/retries";
import { create, useStore } from "../../platform/store";
import { galleryKey, galleryRange, missingDbIds, placeAfterDeletion, positionOf } from "./galleryIndex";

interface GalleryState {
  /** Every photo and video of the conversation, oldest first. Absent until it is read. */
  index?: MediaIndexEntry[];
  startIndex: number;
  /** The position on screen; -1 when what was to be shown is gone. */
  current: number;
  /** By `galleryKey`. A row is read once for each opening. */
  rows: Record<string, ChatMessage>;
  /** Also reads it anew, after a deletion. */
  read(): Promise<void>;
  /** Reads the rows around a position that are neither loaded nor on their way. */
  ensureAround(center: number, radius?: number): void;
  goTo(position: number): void;
}

export type MediaGalleryView = ReturnType<typeof useMediaGallery>;

/** What one opening of the gallery pages through, and where it stands. */
export function useMediaGallery(conversationId: string, { senderId, msgId }: MessageRef) {
  const store = useMemo(
    () => createGalleryStore(conversationId, { senderId, msgId }),
    [conversationId, senderId, msgId],
  );
  const { read, rows, ...gallery } = useStore(store);
  const { index } = gallery;
  const patches = useChatStore((state) => state.mediaPatches);
  const deletions = useChatStore((state) => state.deletions[conversationId]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: each deletion asks for a new index
  useEffect(() => untilDone(read, "[gallery] индекс не прочитан:"), [read, deletions]);

  const messageAt = useCallback(
    (position: number): ChatMessage | undefined => {
      const entry = index?.[position];
      const row = entry && rows[galleryKey(entry)];
      return row && withMediaPatch(row, patches);
    },
    [index, rows, patches],
  );
  return { ...gallery, messageAt };
}

function createGalleryStore(conversationId: string, start: MessageRef) {
  const inFlight = new Set<number>();
  const beginRead = onlyLatest();

  return create<GalleryState>()((set, get) => {
    async function readRows(dbIds: number[]): Promise<void> {
      for (const dbId of dbIds) inFlight.add(dbId);
      try {
        const rows = await chatDbLazy.getMessagesByDbIds(dbIds);
        set({ rows: { ...get().rows, ...Object.fromEntries(rows.map((row) => [galleryKey(row), row])) } });
      } catch (error) {
        console.warn("[gallery] строки не прочитаны:", error);
      }
      for (const dbId of dbIds) inFlight.delete(dbId);
    }

    function moveTo(current: number, change?: Partial<GalleryState>): void {
      set({ ...change, current });
      get().ensureAround(current);
    }

    return {
      startIndex: 0,
      current: 0,
      rows: {},

      async read() {
        const isLatest = beginRead();
        const index = await chatDbLazy.getMediaIndex(conversationId, ["photo", "video"]);
        if (!isLatest()) return;
        const { index: before, current } = get();
        if (before) return moveTo(placeAfterDeletion(index, before, current), { index });
        const startIndex = positionOf(index, start);
        moveTo(startIndex, { index, startIndex });
      },

      ensureAround(center, radius) {
        const { index = [], rows } = get();
        const missing = missingDbIds(index, galleryRange(center, index.length, radius), {
          has: (key) => key in rows,
        });
        const wanted = missing.filter((dbId) => !inFlight.has(dbId));
        if (wanted.length > 0) void readRows(wanted);
      },

      goTo: (position) => moveTo(position),
    };
  });
}
