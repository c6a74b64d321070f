const WINDOW = "dialog, [aria-modal]";
export const CONTROL = "button, [role=button], [tabindex]";

/**
 * The first half of a double press may open a window, close one, or lead one to its next step. The second half
 * would then dismiss that window through its backdrop, or press something that the user has not seen yet.
 */
export function shieldWindowsFromDoublePresses(): void {
  let before: { control: Element; modal: Element | null; pointerType: string } | undefined;

  function onClick(event: PointerEvent): void {
    const { target, detail: clicksInARow, pointerType } = event;
    if (!(target instanceof Element)) return;
    const modal = target.closest(WINDOW);
    // The browser counts taps and clicks apart, so a tap's first half may lie before a click of the mouse.
    const first = before?.pointerType === pointerType ? before : undefined;
    const hasChanged = first && (modal ? !modal.contains(first.control) : first.modal !== null);
    before = { control: target.closest(CONTROL) ?? target, modal, pointerType };
    if (clicksInARow !== 2 || !hasChanged) return;
    event.preventDefault();
    event.stopPropagation();
  }

  window.addEventListener("click", onClick, { capture: true });
}
