import { create } from "../store";
import { isNode } from "./runtime";

/** A smaller loss of height is one of the browser's own bars sliding in. */
const MIN_KEYBOARD_HEIGHT = 120;

export const useKeyboardHeight = create(() => ({ height: 0 }));

/** The size of the window without a keyboard. */
let uncovered: { width: number; height: number } | undefined;

export function focusedField(): HTMLElement | undefined {
  const focused = globalThis.document?.activeElement;
  return focused?.matches("input, textarea, [contenteditable]") && focused instanceof HTMLElement
    ? focused
    : undefined;
}

/**
 * A browser tells of its on-screen keyboard only by shrinking the viewport while a field has the focus.
 * Where there is no touch screen, that is somebody resizing the window.
 */
export function watchKeyboard(): void {
  const viewport = isNode ? null : window.visualViewport;
  if (!viewport || uncovered || navigator.maxTouchPoints === 0) return;
  measure(viewport);
  viewport.addEventListener("resize", () => measure(viewport));
}

function measure(viewport: VisualViewport): void {
  const width = Math.round(viewport.width * viewport.scale);
  const height = Math.round(viewport.height * viewport.scale);
  if (!uncovered || width !== uncovered.width || height > uncovered.height || !focusedField()) {
    uncovered = { width, height };
  }
  const covered = uncovered.height - height;
  useKeyboardHeight.setState({ height: covered >= MIN_KEYBOARD_HEIGHT ? covered : 0 });
}
