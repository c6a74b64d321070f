/*
 * Reports the keyboard's height to a component, from one of two sources. Both sources have the
 * same shape: they take a callback for the height and return a function that ends the watching,
 * which the effect uses as its cleanup.
 */
import { useEffect, useState } from "react";
import { DeviceEventEmitter, Keyboard } from "../../foundation/trackedToolkit";
import { apiLevel, os } from "../../platform/device";
import { KeyboardInsets } from "../../platform/keyboardInsets";

export interface KeyboardState {
  height: number;
  open: boolean;
}

type Watch = (onHeight: (height: number) => void) => () => void;

/** From Android 15 on the window no longer shrinks, and the toolkit's keyboard events cannot be trusted. */
export function keyboardOverlapsWindow(): boolean {
  return os === "android" && apiLevel >= 35;
}

const watchInsets: Watch = (onHeight) => {
  // The native module has to be started before it reports and stopped afterwards. Where it or the
  // method is absent, the call is skipped and the height stays 0.
  KeyboardInsets.get()?.start?.();
  const changes = DeviceEventEmitter.addListener("keyboardInsetChanged", (event?: { height?: number }) =>
    onHeight(event?.height ?? 0),
  );
  return () => {
    changes.remove();
    KeyboardInsets.get()?.stop?.();
  };
};

const watchKeyboard: Watch = (onHeight) => {
  const shows = Keyboard.addListener("keyboardDidShow", (event) =>
    onHeight(event.endCoordinates?.height ?? 0),
  );
  const hides = Keyboard.addListener("keyboardDidHide", () => onHeight(0));
  return () => {
    shows.remove();
    hides.remove();
  };
};

export function useKeyboardHeight(): KeyboardState {
  const [height, setHeight] = useState(0);
  // The source is chosen once, on mount, as platform and API level cannot change while the app
  // runs.
  useEffect(() => (keyboardOverlapsWindow() ? watchInsets : watchKeyboard)(setHeight), []);
  return { height, open: height > 0 };
}
