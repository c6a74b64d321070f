/*
 * Extends the web version with the app's own announcements and with a reduced-motion setting that
 * window settings can override. Reading and listening both consult the two sources.
 */
import { AccessibilityInfo as WebAccessibilityInfo } from "react-native-web";
import type { Subscription } from "../internal/listeners";
import { announce } from "../internal/overlay/show";
import { useWindowSettings } from "../internal/windowSettings";

export const AccessibilityInfo = {
  ...WebAccessibilityInfo,
  announceForAccessibility: announce,
  announceForAccessibilityWithOptions: announce,

  async isReduceMotionEnabled(): Promise<boolean> {
    // An override of `false` counts as well; just a missing one falls through to the system.
    return useWindowSettings.getState().reduceMotion ?? WebAccessibilityInfo.isReduceMotionEnabled();
  },

  addEventListener(event: "reduceMotionChanged", listener: (enabled: boolean) => void): Subscription {
    const system = WebAccessibilityInfo.addEventListener(event, listener);
    if (event !== "reduceMotionChanged") return system;
    const unsubscribe = useWindowSettings.subscribe(({ reduceMotion = false }, previous) => {
      // A missing override counts as `false`, so going from undefined to false reports nothing.
      if (reduceMotion !== (previous.reduceMotion ?? false)) listener(reduceMotion);
    });
    return {
      remove() {
        system.remove();
        unsubscribe();
      },
    };
  },
};
