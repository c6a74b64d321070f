import { useEffect } from "react";
import { Keyboard } from "../../foundation/trackedToolkit";
import { keepAwake } from "../../platform/keepAwake";
import { useOverlayBackKey } from "./useOverlayBackKey";

/** The display stays on, the keyboard goes, and the back key leaves neither the call nor the screen beneath it. */
export function useWholeScreen(): void {
  useEffect(keepAwake, []);
  useEffect(() => Keyboard.dismiss(), []);
  useOverlayBackKey(true, () => undefined);
}
