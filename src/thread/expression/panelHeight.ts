const MIN_HEIGHT = 220;
/** Shares of the window's height. */
const MAX_SHARE = 0.6;
const SHARE_WITHOUT_KEYBOARD = 0.4;

let rememberedKeyboardHeight = 0;

export function rememberKeyboardHeight(height: number): void {
  if (height > 0) rememberedKeyboardHeight = height;
}

/** As high as the keyboard that it replaces, so that the composer stays where it is. */
export function stickerPanelHeight(windowHeight: number, keyboardHeight = rememberedKeyboardHeight): number {
  const wanted = keyboardHeight > 0 ? keyboardHeight : windowHeight * SHARE_WITHOUT_KEYBOARD;
  return Math.round(Math.min(windowHeight * MAX_SHARE, Math.max(MIN_HEIGHT, wanted)));
}
