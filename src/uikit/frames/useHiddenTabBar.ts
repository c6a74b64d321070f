import { useCallback } from "react";
import { useFocusEffect } from "../../platform/navigation";
import { useTabBarStore } from "../tabBarStore";

/** Hides the tab bar under this reason while `hidden` is true and the screen is in front. */
export function useHiddenTabBar(reason: string, hidden: boolean): void {
  useFocusEffect(
    useCallback(() => {
      const { setHidden } = useTabBarStore.getState();
      setHidden(reason, hidden);
      return () => setHidden(reason, false);
    }, [reason, hidden]),
  );
}
