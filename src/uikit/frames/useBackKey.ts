import { useCallback } from "react";
import { BackHandler } from "../../foundation/trackedToolkit";
import { useLatest } from "../../foundation/useLatest";
import { useFocusEffect } from "../../platform/navigation";

/** While `claimed`, on the screen in front, the back key does this instead of leaving. */
export function useBackKey(claimed: boolean, onBack: () => void): void {
  const latest = useLatest(onBack);
  useFocusEffect(
    useCallback(() => {
      if (!claimed) return;
      const subscription = BackHandler.addEventListener("hardwareBackPress", () => {
        latest.current();
        return true;
      });
      return () => subscription.remove();
    }, [claimed, latest]),
  );
}
