import { useEffect, useRef, useState } from "react";
import { setTimer } from "../../platform/clock";
import type { MoodPhoto } from "../../wire/moods";

export const MOOD_DOUBLE_TAP_MS = 280;
/** A clip that cannot be fetched or played never reports its end. */
const PREVIEW_LIMIT_MS = 10_000;

/** One tap plays a slot's clip; two taps or a long press open its menu. */
export function useSlotTaps(onMenu: (moodId: string) => void) {
  const [preview, setPreview] = useState<{ id: string; run: number }>();
  const pendingTap = useRef<{ id: string; cancel(): void }>(undefined);

  useEffect(() => () => pendingTap.current?.cancel(), []);
  useEffect(() => preview && setTimer(() => setPreview(undefined), PREVIEW_LIMIT_MS), [preview]);

  function forgetTap(): void {
    pendingTap.current?.cancel();
    pendingTap.current = undefined;
  }

  function openMenu({ id }: MoodPhoto): void {
    forgetTap();
    onMenu(id);
  }

  function play({ id, hasVideo }: MoodPhoto): void {
    forgetTap();
    if (hasVideo) setPreview((last) => ({ id, run: (last?.run ?? 0) + 1 }));
  }

  function tap(photo: MoodPhoto): void {
    if (pendingTap.current?.id === photo.id) {
      openMenu(photo);
      return;
    }
    forgetTap();
    pendingTap.current = { id: photo.id, cancel: setTimer(() => play(photo), MOOD_DOUBLE_TAP_MS) };
  }

  return { preview, tap, openMenu, endPreview: () => setPreview(undefined) };
}
