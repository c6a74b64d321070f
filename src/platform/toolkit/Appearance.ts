/*
 * Answers which colour scheme applies, where a scheme in the window settings wins over the
 * system's. The listener and the hook share one `subscribe`, which watches both sources and drops
 * both together.
 */
import { useSyncExternalStore } from "react";
import { Appearance as WebAppearance } from "react-native-web";
import type { Subscription } from "../internal/listeners";
import { useWindowSettings } from "../internal/windowSettings";

function getColorScheme() {
  return useWindowSettings.getState().scheme ?? WebAppearance.getColorScheme();
}

function subscribe(onChange: () => void): () => void {
  const system = WebAppearance.addChangeListener(onChange);
  const unsubscribe = useWindowSettings.subscribe((next, previous) => {
    // The store also holds other settings, and their changes must not be announced as a new
    // scheme.
    if (next.scheme !== previous.scheme) onChange();
  });
  return () => {
    system.remove();
    unsubscribe();
  };
}

export const Appearance = {
  ...WebAppearance,
  getColorScheme,
  addChangeListener(
    listener: (event: { colorScheme: ReturnType<typeof getColorScheme> }) => void,
  ): Subscription {
    return { remove: subscribe(() => listener({ colorScheme: getColorScheme() })) };
  },
};

export function useColorScheme() {
  return useSyncExternalStore(subscribe, getColorScheme);
}
