/**
 * A mouse can neither swipe nor turn its wheel sideways, so the wheel moves a row that nothing else would scroll. Beside a
 * page, which stands in the middle of a wide window, it scrolls that page.
 */
export function scrollMoreByWheel(): void {
  document.addEventListener(
    "wheel",
    ({ target, clientY, ctrlKey, deltaX, deltaY }) => {
      if (ctrlKey || deltaX !== 0) return;
      const around = boxesAround(target);
      if (around.some(scrollsDown)) return;
      const row = around.find(scrollsSideways);
      if (row) return row.scrollBy({ left: deltaY });
      const inTheMiddle = document.elementFromPoint(innerWidth / 2, clientY);
      boxesAround(inTheMiddle).find(scrollsDown)?.scrollBy({ top: deltaY });
    },
    { passive: true },
  );
}

/** The innermost comes first. */
function boxesAround(target: EventTarget | null): HTMLElement[] {
  const boxes: HTMLElement[] = [];
  for (let box = target instanceof Element ? target : null; box; box = box.parentElement)
    if (box instanceof HTMLElement) boxes.push(box);
  return boxes;
}

const SCROLLING = ["auto", "scroll"];

function scrollsDown(box: HTMLElement): boolean {
  return box.scrollHeight > box.clientHeight && SCROLLING.includes(getComputedStyle(box).overflowY);
}

function scrollsSideways(box: HTMLElement): boolean {
  return box.scrollWidth > box.clientWidth && SCROLLING.includes(getComputedStyle(box).overflowX);
}
