/*
 * Holds the packs on offer and the local path of each downloaded sticker. A refresh fetches the
 * list and hands it to sync, which stores it, deletes the files no longer wanted and downloads the
 * missing ones, pack by pack. The file paths are saved after the deletions and again after each
 * pack. Stored data is read before the first sync, so that files from an earlier run are reused.
 */
import type { StickerRef } from "../../content/envelope/payloads";
import { getLanguage } from "../../foundation/i18n/translate";
import { withEntry, without } from "../../foundation/records";
import { now } from "../../platform/clock";
import { unlink } from "../../platform/files";
import { create } from "../../platform/store";
import { downloadSticker } from "./stickerFiles";
import { type StickerCatalogue, type StickerPack, stickerFileKey } from "./stickerPacks";
import { readStoredCatalogue, saveCatalogue } from "./stickerStorage";
import { stickersApi } from "./stickersApi";

/** The panel refreshes each time it opens; a list this young is not fetched again. */
const FRESH_FOR_MS = 60_000;

/**
 * The catalogue belongs to the device and outlives a sign-out. A failure is logged, and the catalogue keeps
 * what it had.
 */
export interface StickerState extends StickerCatalogue {
  hydrated: boolean;
  /**
   * "ready" means that the list has come; its files may still be downloading.
   */
  status: "idle" | "loading" | "ready" | "error";
  hydrate(): Promise<void>;
  refresh(force?: boolean): Promise<void>;
  /** Makes these packs the catalogue: deletes the files of all others and downloads what is missing. */
  sync(packs: StickerPack[]): Promise<void>;
  /** Fails when the pack, or a file of it, could not be fetched. */
  ensurePack(packId: string): Promise<void>;
}

export const useStickerStore = create<StickerState>()((set, get) => {
  let refreshing: Promise<void> | undefined;
  let fetchedAt = 0;
  // Running downloads by pack id, so that overlapping requests for a pack share one.
  const downloads = new Map<string, Promise<void>>();

  const findPack = (packId: string) => get().packs.find(({ id }) => id === packId);

  async function fetchPacks() {
    set({ status: "loading" });
    try {
      const packs = await stickersApi.getStickerSets(getLanguage());
      fetchedAt = now();
      set({ status: "ready" });
      await get().sync(packs);
    } catch (error) {
      console.warn("[stickers] не удалось получить наборы:", error);
      set({ status: "error" });
    }
  }

  async function dropFilesOutside(packs: StickerPack[]) {
    const wanted = new Set(
      packs.flatMap(({ id, version, stickers }) =>
        stickers.map((sticker) => stickerFileKey(id, version, sticker.id)),
      ),
    );
    // The key holds the version: once cats is at 2, cats/1/purr is unwanted.
    const unwanted = Object.entries(get().files).filter(([key]) => !wanted.has(key));
    // A file that cannot be deleted does not stop the rest, and its entry is dropped all the same.
    await Promise.allSettled(unwanted.map(([, path]) => unlink(path)));
    // Starts from the files as they are after the wait, so that paths added meanwhile are kept.
    set({ files: unwanted.reduce((files, [key]) => without(files, key), get().files) });
    await saveCatalogue(get(), "files");
  }

  async function downloadMissing(pack: StickerPack) {
    for (const sticker of pack.stickers) {
      const key = stickerFileKey(pack.id, pack.version, sticker.id);
      if (get().files[key]) continue;
      try {
        const path = await downloadSticker(pack, sticker);
        set({ files: withEntry(get().files, key, path) });
      } catch (error) {
        console.warn(`[stickers] не скачался ${key}:`, error);
      }
    }
    await saveCatalogue(get(), "files");
  }

  function downloadPack(pack: StickerPack): Promise<void> {
    // The callback of finally runs later, even for a pack with nothing to fetch, so the entry is
    // set before it is deleted.
    const download = downloads.get(pack.id) ?? downloadMissing(pack).finally(() => downloads.delete(pack.id));
    downloads.set(pack.id, download);
    return download;
  }

  return {
    packs: [],
    files: {},
    hydrated: false,
    status: "idle",

    async hydrate() {
      try {
        const stored = await readStoredCatalogue();
        // Read after the wait: what is in memory by then takes precedence over the stored copy.
        const { packs, files } = get();
        set({
          packs: packs.length > 0 ? packs : stored.packs,
          files: { ...stored.files, ...files },
          hydrated: true,
        });
      } catch (error) {
        console.warn("[stickers] не удалось прочитать наборы:", error);
        // Set after a failure too, or each sync and ensurePack would try the read again.
        set({ hydrated: true });
      }
    },

    async refresh(force = false) {
      // A list 59 seconds old is fresh, one of 60 is not; after an error its age does not count.
      const fresh = get().status === "ready" && now() - fetchedAt < FRESH_FOR_MS;
      if (force || !fresh) {
        refreshing ??= fetchPacks().finally(() => {
          refreshing = undefined;
        });
      }
      return refreshing;
    },

    async sync(packs) {
      // Without the stored paths, files already on the disk would be downloaded again and outdated
      // ones would not be deleted.
      if (!get().hydrated) await get().hydrate();
      set({ packs });
      await saveCatalogue(get(), "packs");
      await dropFilesOutside(packs);
      for (const pack of packs) await downloadPack(pack);
    },

    async ensurePack(packId) {
      if (!get().hydrated) await get().hydrate();
      // A ready list without the pack is taken as final, so no further request is made.
      if (!findPack(packId) && get().status !== "ready") await get().refresh();
      const pack = findPack(packId);
      if (pack) await downloadPack(pack);
      // Failed downloads are only logged, so the files are checked here to let the caller know.
      // For an unknown pack, a failed list counts as missing, while a ready one means there is no
      // such pack.
      const isMissing = pack
        ? pack.stickers.some(({ id }) => !get().files[stickerFileKey(packId, pack.version, id)])
        : get().status === "error";
      if (isMissing) throw new Error(`the stickers of ${packId} could not all be fetched`);
    },
  };
});

/**
 * Needs only the pack list, so it answers before the file is downloaded; undefined when the pack
 * or the sticker is unknown.
 */
export function findSticker(ref: StickerRef): (StickerRef & { emoji: string }) | undefined {
  const pack = useStickerStore.getState().packs.find(({ id }) => id === ref.pack);
  const sticker = pack?.stickers.find(({ id }) => id === ref.id);
  return sticker && { pack: ref.pack, id: sticker.id, emoji: sticker.emoji };
}
