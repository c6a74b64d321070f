const WINDOW = "dialog, [aria-modal]";
const CONTROL = "button, [role=button], [tabindex]";

/**
 * The first half of a double press may open a window, or lead a window to its next step. The second half would
 * then dismiss that window through its backdrop, or answer a question that the user has not read yet.
 */
export function shieldWindowsFromDoublePresses(): void {
  let pressedBefore: Element | null = null;

  function onClick(event: MouseEvent): void {
    const { target, detail: clicksInARow } = event;
    if (!(target instanceof Element)) return;
    const isStray = clicksInARow === 2 && target.closest(WINDOW)?.contains(pressedBefore) === false;
    pressedBefore = target.closest(CONTROL) ?? target;
    if (!isStray) return;
    event.preventDefault();
    event.stopPropagation();
  }

  window.addEventListener("click", onClick, { capture: true });
}
