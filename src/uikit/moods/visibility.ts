import { useCallback, useContext, useEffect, useState, useSyncExternalStore } from "react";
import { AppState } from "../../foundation/trackedToolkit";
import { NavigationContext } from "../../platform/navigation";

/** Once the app has reported a change, only "active" counts: under a system dialog it is not. */
export function useAppActive(): boolean {
  const [isActive, setActive] = useState(AppState.currentState !== "background");
  useEffect(() => {
    const subscription = AppState.addEventListener("change", (state) => setActive(state === "active"));
    return () => subscription.remove();
  }, []);
  return isActive;
}

/** Avatars also stand in overlays that belong to no screen, where the navigator's own hook would throw. */
export function useScreenFocused(): boolean {
  const navigation = useContext(NavigationContext);
  const subscribe = useCallback(
    (onChange: () => void) => {
      const stops = [navigation?.addListener("focus", onChange), navigation?.addListener("blur", onChange)];
      return () => stops.forEach((stop) => stop?.());
    },
    [navigation],
  );
  return useSyncExternalStore(subscribe, () => navigation?.isFocused() ?? true);
}
