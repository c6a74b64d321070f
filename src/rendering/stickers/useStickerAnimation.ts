/*
 * Finds out whether the catalogue knows a sticker and loads its animation once the file is there.
 * The steps follow from the store: a missing path makes one effect ask for the pack, and a path
 * that appears makes the other read the file.
 */
import { useEffect, useState } from "react";
import { loadStickerAnimation } from "../../chatdata/stickers/stickerFiles";
import { stickerFilePath } from "../../chatdata/stickers/stickerPacks";
import { useStickerStore } from "../../chatdata/stickers/stickerStore";
import type { StickerRef } from "../../content/envelope/payloads";
import { untilDone } from "../../foundation/async/retries";
import { isRecord } from "../../foundation/json";

interface StickerAnimation {
  known: boolean;
  /** The sticker is not known, but the catalogue may still bring it. */
  resolving: boolean;
  animation?: object;
}

/** Follows the catalogue, and asks it for the pack while the sticker's file is missing. */
export function useStickerAnimation(ref: StickerRef | undefined): StickerAnimation {
  const packId = ref?.pack;
  const known = useStickerStore(({ packs }) =>
    packs.some(({ id, stickers }) => id === packId && stickers.some((sticker) => sticker.id === ref?.id)),
  );
  const resolving = useStickerStore(
    ({ hydrated, status }) => !known && (!hydrated || status === "idle" || status === "loading"),
  );
  const path = useStickerStore((state) => ref && stickerFilePath(state, ref));
  const [loaded, setLoaded] = useState<{ path: string; animation: object }>();

  // Once a path appears, the effect is cleaned up, which stops the request.
  useEffect(() => {
    if (packId && !path)
      return untilDone(() => useStickerStore.getState().ensurePack(packId), "[stickers] набор не получен:");
  }, [packId, path]);

  useEffect(() => {
    if (!path) return;
    // Cleared when the path changes or the component goes away, so that a late file is dropped.
    let isWanted = true;
    void loadStickerAnimation(path).then(
      (animation) => isWanted && isRecord(animation) && setLoaded({ path, animation }),
    );
    return () => {
      isWanted = false;
    };
  }, [path]);

  // The animation is kept with its path, so one loaded for the sticker before is not shown for
  // this one.
  return { known, resolving, animation: loaded?.path === path ? loaded?.animation : undefined };
}
