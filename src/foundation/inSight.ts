// A screen keeps its focus while the app is hidden, and under whatever lies over the navigator, such as a call. So
// whoever takes what is on a screen for seen asks here too.

import { useSyncExternalStore } from "react";
import { AppState } from "react-native";
import { create } from "../platform/store";
import { type Stop, stopAll } from "./async/bestEffort";

const useCovers = create(() => ({ count: 0 }));

/** For whatever hides all screens: it does so until the returned function is called. */
export function coverScreens(): Stop {
  const change = (by: number) => useCovers.setState(({ count }) => ({ count: count + by }));
  change(1);
  return () => change(-1);
}

export function areScreensInSight(): boolean {
  return AppState.currentState === "active" && useCovers.getState().count === 0;
}

function onChange(listener: () => void): Stop {
  const subscription = AppState.addEventListener("change", listener);
  return stopAll([() => subscription.remove(), useCovers.subscribe(listener)]);
}

export const useScreensInSight = () => useSyncExternalStore(onChange, areScreensInSight);

/** Calls the listener whenever the user sees the screens again, until the returned function is called. */
export function onSight(listener: () => void): Stop {
  let wereInSight = areScreensInSight();
  return onChange(() => {
    const areBack = !wereInSight && areScreensInSight();
    wereInSight = areScreensInSight();
    if (areBack) listener();
  });
}
