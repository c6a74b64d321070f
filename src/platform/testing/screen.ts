/*
 * Drives what surrounds the app on a screen: back button, app state, links, keyboard and window
 * settings. Changes that components can notice pass through `rendered`, while the initial link is
 * a plain value that waits to be read. Links that leave the app are collected by a listener that
 * is added once, when the module loads.
 */
import { DeviceEventEmitter } from "react-native-web";
import { appLinks, launch } from "../internal/appLinks";
import { type AppStateStatus, reportAppState } from "../internal/appState";
import { pressBack } from "../internal/backButton";
import { useKeyboardHeight } from "../internal/keyboardHeight";
import { useLayerAppearance } from "../internal/layerAppearance";
import { handedOut } from "../internal/outside";
import { useWindowSettings, type WindowSettings } from "../internal/windowSettings";
import { rendered } from "./rendered";

const opened: string[] = [];
handedOut.links.add((url) => opened.push(url));

export const screenControls = {
  /** Presses the back button, and tells whether anybody used the press. */
  back: () => rendered(pressBack),
  appState: { set: (state: AppStateStatus) => rendered(() => reportAppState(state)) },
  links: {
    /** A link arrives while the app runs. */
    open: (url: string) => rendered(() => appLinks.emit({ url })),
    get initial(): string | null {
      return launch.link;
    },
    set initial(url: string | null) {
      launch.link = url;
    },
    /** The addresses that the app has opened outside itself. */
    opened,
  },
  keyboard: { set: (height: number) => rendered(() => useKeyboardHeight.setState({ height })) },
  window: {
    set: (settings: Partial<WindowSettings>) => rendered(() => useWindowSettings.setState(settings)),
  },
  /** An event of a native module. */
  emit: (name: string, data?: unknown) => rendered(() => DeviceEventEmitter.emit(name, data)),
};

export function resetScreen(): void {
  // Emptied in place, because the listener above and `links.opened` hold this same array.
  opened.length = 0;
  launch.link = null;
  rendered(() => {
    reportAppState("active");
    useKeyboardHeight.setState({ height: 0 });
    // With `true` the state is replaced instead of merged, so a setting that a test added and the
    // initial state lacks disappears too.
    useWindowSettings.setState(useWindowSettings.getInitialState(), true);
    useLayerAppearance.setState(useLayerAppearance.getInitialState());
  });
}
