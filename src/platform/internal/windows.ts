/** The toolkit gives every window this z-index, and the app has none. */
const WINDOW_Z_INDEX = 9999;

const windows = new Set<HTMLElement>();
let isAppInFront = false;

/** The returned function is called when the window closes. It then fades for a while, and must take no focus. */
export function addWindow(window: HTMLElement): () => void {
  windows.add(window);
  window.inert = false;
  window.style.zIndex = isAppInFront ? String(WINDOW_Z_INDEX + 2) : "";
  return () => {
    windows.delete(window);
    window.inert = true;
  };
}

/** The windows that are open then wait beneath the app, as they are. Those that open meanwhile lie above it. */
export function bringAppToFront(isInFront: boolean): void {
  if (isInFront === isAppInFront) return;
  isAppInFront = isInFront;
  for (const window of windows) window.inert = isInFront;
  const app = document.getElementById("root");
  if (app) app.style.zIndex = isInFront ? String(WINDOW_Z_INDEX + 1) : "";
}
