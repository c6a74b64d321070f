import { useEffect, useEffectEvent } from "react";
import { BackHandler } from "../../foundation/trackedToolkit";

/** For what lies over all screens, where no screen is in focus. What has opened last hears the key first. */
export function useOverlayBackKey(isOpen: boolean, onBack: () => void): void {
  const goBack = useEffectEvent(onBack);
  useEffect(() => {
    if (!isOpen) return;
    const subscription = BackHandler.addEventListener("hardwareBackPress", () => {
      goBack();
      return true;
    });
    return () => subscription.remove();
  }, [isOpen]);
}
