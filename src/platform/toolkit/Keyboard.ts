/*
 * Derives the keyboard's visibility and events from one stored height, where zero means hidden.
 * Both reading and listening call `watchKeyboard` first.
 */
import { focusedField, useKeyboardHeight, watchKeyboard } from "../internal/keyboardHeight";
import type { Subscription } from "../internal/listeners";

interface KeyboardEvent {
  endCoordinates: { height: number };
}

function metrics(): { height: number } | undefined {
  watchKeyboard();
  const { height } = useKeyboardHeight.getState();
  return height > 0 ? { height } : undefined;
}

export const Keyboard = {
  metrics,
  isVisible: () => metrics() !== undefined,

  /** As on Android, only "keyboardDidShow" and "keyboardDidHide" ever fire. */
  addListener(event: string, listener: (event: KeyboardEvent) => void): Subscription {
    watchKeyboard();
    const remove = useKeyboardHeight.subscribe(({ height }, previous) => {
      // The new height alone decides the name, so a change from 300 to 250 fires "keyboardDidShow"
      // again, with 250.
      const happened = height > 0 ? "keyboardDidShow" : "keyboardDidHide";
      if (height !== previous.height && event === happened) listener({ endCoordinates: { height } });
    });
    return { remove };
  },

  dismiss: () => focusedField()?.blur(),
};
