import { create } from "../store";
import { isNode } from "./runtime";

/** A smaller loss of height is one of the browser's own bars sliding in. */
const MIN_KEYBOARD_HEIGHT = 120;

export const useKeyboardHeight = create(() => ({ height: 0 }));

/** The on-screen keyboard shrinks the visual viewport and leaves the page as it is. */
export function watchKeyboard(): void {
  if (!isNode) window.visualViewport?.addEventListener("resize", measure);
}

function measure(this: VisualViewport): void {
  const covered = Math.round(document.documentElement.clientHeight - this.height * this.scale);
  useKeyboardHeight.setState({ height: covered >= MIN_KEYBOARD_HEIGHT ? covered : 0 });
}
