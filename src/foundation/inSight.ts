// A screen keeps its focus while the app is hidden or the user works in another window, and under whatever lies over the
// navigator, such as a call. So whoever takes what is on a screen for seen asks here too.

import { useSyncExternalStore } from "react";
import { AppState } from "react-native";
import { create } from "../platform/store";
import { isWindowInUse, onWindowUse } from "../platform/windowInUse";
import { type Stop, stopAll } from "./async/stop";

const useCovers = create(() => ({ count: 0 }));

/** For whatever hides all screens: it does so until the returned function is called. */
export function coverScreens(): Stop {
  const change = (by: number) => useCovers.setState(({ count }) => ({ count: count + by }));
  change(1);
  return () => change(-1);
}

export const useAreScreensCovered = () => useCovers(({ count }) => count > 0);

/** Also true under what covers the screens. */
export function isAppInSight(): boolean {
  return AppState.currentState === "active" && isWindowInUse();
}

export function areScreensInSight(): boolean {
  return isAppInSight() && useCovers.getState().count === 0;
}

function onChange(listener: () => void): Stop {
  const subscription = AppState.addEventListener("change", listener);
  return stopAll([() => subscription.remove(), onWindowUse(listener), useCovers.subscribe(listener)]);
}

export const useScreensInSight = () => useSyncExternalStore(onChange, areScreensInSight);

function whenever(isSo: () => boolean, listener: () => void): Stop {
  let wasSo = isSo();
  return onChange(() => {
    const hasBecomeSo = !wasSo && isSo();
    wasSo = isSo();
    if (hasBecomeSo) listener();
  });
}

/** Calls the listener whenever the user sees the screens again, until the returned function is called. */
export const onSight = (listener: () => void): Stop => whenever(areScreensInSight, listener);

/** Calls the listener whenever the user has left the app, until the returned function is called. */
export const onLeaving = (listener: () => void): Stop => whenever(() => !isAppInSight(), listener);
