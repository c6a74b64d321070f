import { historyCommandOf } from "../styledInput/undoHistory";

/**
 * When no field has the focus, a browser undoes the last change of any field of the page, even of one that lies
 * hidden under a window.
 */
export function keepUndoInFocusedField(): void {
  document.addEventListener(
    "beforeinput",
    (event) => {
      if (!historyCommandOf(event) || event.target === document.activeElement) return;
      event.preventDefault();
      event.stopPropagation();
    },
    { capture: true },
  );
}
