import { isNode } from "./internal/runtime";

/** Works that would be lost with the page. */
const unsaved = new Set<Promise<unknown>>();

function keepPage(event: Event): void {
  event.preventDefault();
}

/** Until the work has ended, the browser asks before it closes or reloads the page. */
export async function askBeforeLeaving<T>(work: Promise<T>): Promise<T> {
  if (isNode) return work;
  unsaved.add(work);
  // Only while it is needed: with such a listener, a browser does not keep the page for its Back button.
  window.addEventListener("beforeunload", keepPage);
  try {
    return await work;
  } finally {
    unsaved.delete(work);
    if (unsaved.size === 0) window.removeEventListener("beforeunload", keepPage);
  }
}
