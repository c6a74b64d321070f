import { isNode } from "./internal/runtime";

/** Works that would be lost with the page. */
const unsaved = new Set<Promise<unknown>>();

function keepPage(event: Event): void {
  if (unsaved.size > 0) event.preventDefault();
}

/** Until the work has ended, the browser asks before it closes or reloads the page. */
export async function askBeforeLeaving<T>(work: Promise<T>): Promise<T> {
  if (isNode) return work;
  unsaved.add(work);
  // To add it again does nothing. It stays, because another process hears of each listener that comes or goes.
  window.addEventListener("beforeunload", keepPage);
  try {
    return await work;
  } finally {
    unsaved.delete(work);
  }
}
