import { useEffect, useLayoutEffect } from "react";
import { Keyboard } from "../../foundation/trackedToolkit";
import { keepAwake } from "../../platform/keepAwake";
import { keepOwnScale } from "../../platform/ownScale";
import { useOverlayBackKey } from "./useOverlayBackKey";

/** The display stays on, the keyboard goes, and the back key leaves neither the call nor the screen beneath it. */
export function useWholeScreen(): void {
  useEffect(keepAwake, []);
  useLayoutEffect(keepOwnScale, []);
  useEffect(() => Keyboard.dismiss(), []);
  useOverlayBackKey(true, () => undefined);
}
