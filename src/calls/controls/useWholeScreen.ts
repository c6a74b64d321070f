import { useEffect, useLayoutEffect } from "react";
import { BackHandler, Keyboard } from "../../foundation/trackedToolkit";
import { keepAwake } from "../../platform/keepAwake";
import { keepOwnScale } from "../../platform/ownScale";

/**
 * The display stays on, the keyboard goes, and the back button leaves neither the call nor the screen beneath it.
 * An open sheet hears the button first.
 */
export function useWholeScreen(): void {
  useEffect(keepAwake, []);
  useLayoutEffect(keepOwnScale, []);
  useEffect(() => {
    Keyboard.dismiss();
    const back = BackHandler.addEventListener("hardwareBackPress", () => true);
    return () => back.remove();
  }, []);
}
