/** The swap from the satellite to the large picture takes this long, and so does the swap back. */
export const MOOD_SWAP_MS = 350;
export const MOOD_PHOTO_SHOW_MS = 2000;
/** A video that has not ended by then, or never arrived, no longer holds the large picture open. */
export const MOOD_VIDEO_SHOW_MAX_MS = 10_000;

/** The photo is seen for a moment before its video takes over. */
export const MOOD_HOLD_MS = 500;
export const MOOD_FADE_IN_MS = 900;
export const MOOD_FADE_OUT_MS = 600;
/** The scale from which the video fades in; at 1 it does not zoom. */
export const MOOD_SCALE_FROM = 1;

/** The control points of the Bézier curve of the swap and the fades. */
export const MOOD_EASING = [0.23, 1, 0.32, 1] as const;
