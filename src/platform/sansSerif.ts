import boldFace from "@expo-google-fonts/roboto/700Bold/Roboto_700Bold.ttf?inline";
import { fromBase64 } from "./base64";
import { registerFont } from "./canvas";

// A canvas's own "sans-serif" is whatever the machine has. This one comes with the app, in Cyrillic and
// Latin, so that a caption looks the same wherever it was written. The face is part of this module:
// import it only from code that is loaded late.

const FAMILY = "Zuna Sans";

/** The families for a canvas's `font`. */
export const SANS_SERIF = `"${FAMILY}", sans-serif`;

let loading: Promise<void> | undefined;

export function loadSansSerif(): Promise<void> {
  loading ??= registerFont(FAMILY, fromBase64(boldFace.slice(boldFace.indexOf(",") + 1)));
  return loading;
}
