const keepFromBrowser = (event: Event) => event.cancelable && event.preventDefault();

/**
 * The `ref` of a view whose touches are its own: the browser neither scrolls nor zooms for them, nor makes
 * a click of them. A `touchAction` alone is not enough, since after a quick stroke the browser still
 * imagines a fling, and spends the next tap on stopping it.
 */
export function holdTouches(view: unknown): (() => void) | undefined {
  if (!(view instanceof HTMLElement)) return undefined;
  Object.assign(view.style, { touchAction: "none", userSelect: "none" });
  view.addEventListener("touchstart", keepFromBrowser, { passive: false });
  return () => view.removeEventListener("touchstart", keepFromBrowser);
}
