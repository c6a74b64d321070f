const WINDOW = "dialog, [aria-modal]";
const CONTROL = "button, [role=button], [tabindex]";

/**
 * The first half of a double press may open a window, close one, or lead one to its next step. The second half
 * would then dismiss that window through its backdrop, or press something that the user has not seen yet.
 */
export function shieldWindowsFromDoublePresses(): void {
  let before: { control: Element; modal: Element | null } | undefined;

  function onClick(event: MouseEvent): void {
    const { target, detail: clicksInARow } = event;
    if (!(target instanceof Element)) return;
    const modal = target.closest(WINDOW);
    const hasChanged = before && (modal ? !modal.contains(before.control) : before.modal !== null);
    before = { control: target.closest(CONTROL) ?? target, modal };
    if (clicksInARow !== 2 || !hasChanged) return;
    event.preventDefault();
    event.stopPropagation();
  }

  window.addEventListener("click", onClick, { capture: true });
}
