/*
 * Ties an opened photo and its editor store to the target that asked for them. An effect starts
 * the loading, and its cleanup marks the session as dead, so that late results are dropped and the
 * photo is released once.
 */
import { useEffect, useState } from "react";
import { alertError } from "../../foundation/errors/alertFailure";
import { t } from "../../foundation/i18n/translate";
import { useLatest } from "../../foundation/useLatest";
import { getDeviceCapabilities } from "../../uikit/device/devicePerformance";
import { createEditorStore } from "./editorStore";
import type { Editing } from "./leaveEditor";
import { type LoadedPhoto, openPhoto } from "./openPhoto";
import type { PhotoEditTarget } from "./photoEdit";
import { ensureFonts } from "./text/fontLoader";
import { docFonts } from "./text/textObjects";

/** Opens every new target afresh, and releases what the last one held. Undefined while the photo loads. */
export function useEditing(
  target: PhotoEditTarget | null,
  callbacks: Pick<Editing, "onDone" | "onCancel">,
): Editing | undefined {
  // Read through a ref-like holder, so new callbacks on a later render do not reopen the photo.
  const latest = useLatest(callbacks);
  const [opened, setOpened] = useState<Editing & { target: PhotoEditTarget }>();

  useEffect(() => {
    if (!target) return;
    let isAlive = true;
    let held: LoadedPhoto | undefined;

    const show = (photo: LoadedPhoto) => {
      // The cleanup has already run by now and found nothing held, so a photo that arrives late
      // must be released here.
      if (!isAlive) return photo.release();
      held = photo;
      // Not awaited: the editor opens without waiting for the document's fonts.
      void ensureFonts(docFonts(photo.doc));
      setOpened({
        target,
        photo,
        editor: createEditorStore(photo.doc, getDeviceCapabilities().photoEditLimits),
        isAlive: () => isAlive,
        onDone: (result) => latest.current.onDone(result),
        onCancel: () => latest.current.onCancel(),
      });
    };

    openPhoto(target).then(show, (error) => {
      if (!isAlive) return;
      console.warn("[photoEdit] не удалось открыть фото", error);
      alertError(t("photoEdit.loadFailed"));
      latest.current.onCancel();
    });
    return () => {
      isAlive = false;
      held?.release();
      setOpened(undefined);
    };
  }, [target, latest]);

  // In the render where the target changes, the state still holds the previous session, because
  // the cleanup runs later. The comparison keeps that session from being shown for the new target.
  return opened?.target === target ? opened : undefined;
}
