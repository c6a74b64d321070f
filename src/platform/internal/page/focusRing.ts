/** The ring's width and its gap, as in page.css. */
const RING_POINTS = 4;

/** The ring stands clear of its control, unless it would be cut off there, as around a row of a list. */
export function placeFocusRings(): void {
  document.addEventListener("focusin", ({ target }) => {
    if (!(target instanceof HTMLElement) || !target.matches(":focus-visible:read-only")) return;
    target.toggleAttribute("data-ring-inside", !hasRoomAround(target));
  });
}

function hasRoomAround(control: HTMLElement): boolean {
  const { left, right, top, bottom } = control.getBoundingClientRect();
  const frame = clippingAncestor(control).getBoundingClientRect();
  const roomAcross = Math.max(left - frame.left, frame.right - right);
  const roomUpOrDown = Math.max(top - frame.top, frame.bottom - bottom);
  return Math.min(roomAcross, roomUpOrDown) >= RING_POINTS;
}

function clippingAncestor({ parentElement }: HTMLElement): HTMLElement {
  if (!parentElement) return document.documentElement;
  return getComputedStyle(parentElement).overflowX === "visible"
    ? clippingAncestor(parentElement)
    : parentElement;
}
