/** A mouse can neither swipe nor turn its wheel sideways, so the wheel moves a row that nothing else would scroll. */
export function scrollRowsByWheel(): void {
  document.addEventListener(
    "wheel",
    (event) => {
      if (event.ctrlKey || event.deltaX !== 0) return;
      const around = event.composedPath().filter((target) => target instanceof HTMLElement);
      if (!around.some(scrollsDown)) around.find(scrollsSideways)?.scrollBy({ left: event.deltaY });
    },
    { passive: true },
  );
}

const SCROLLING = ["auto", "scroll"];

function scrollsDown(box: HTMLElement): boolean {
  return box.scrollHeight > box.clientHeight && SCROLLING.includes(getComputedStyle(box).overflowY);
}

function scrollsSideways(box: HTMLElement): boolean {
  return box.scrollWidth > box.clientWidth && SCROLLING.includes(getComputedStyle(box).overflowX);
}
