import { onFrame } from "../clock";
import { isNode } from "./runtime";

/** Longer than any slide, also on a slow machine. */
const PATIENCE_MS = 1500;

export const takesFocus = (field: Element) =>
  field.checkVisibility({ visibilityProperty: true }) && !field.closest("[inert]");

/**
 * A screen that is returned to stays hidden for some frames, and nothing hidden takes the focus: so a field
 * there gets it as soon as it shows. Under an overlay it waits until that has gone.
 */
export function focusOnceShown(field: HTMLElement): void {
  if (isNode || takesFocus(field)) {
    field.focus({ preventScroll: true });
    return;
  }
  const covered = field.closest("[inert]");
  if (covered) {
    onceUncovered(covered, () => focusOnceShown(field));
    return;
  }
  const stop = onFrame((waitedMs) => {
    if (takesFocus(field)) field.focus({ preventScroll: true });
    else if (waitedMs < PATIENCE_MS) return;
    stop();
  });
}

function onceUncovered(covered: Element, run: () => void): void {
  const observer = new MutationObserver(() => {
    observer.disconnect();
    run();
  });
  observer.observe(covered, { attributeFilter: ["inert"] });
}
