/** Gives the function that brings the window back, unless it has closed for good. */
type PutAway = () => (() => void) | undefined;

const openWindows = new Set<PutAway>();

export function addOpenWindow(putAway: PutAway): () => void {
  openWindows.add(putAway);
  return () => void openWindows.delete(putAway);
}

/**
 * Clears the screen of the modal windows that are open, until the returned function brings them back as they were.
 * A window that opens later shows as usual.
 */
export function putWindowsAway(): () => void {
  const returns = [...openWindows].map((putAway) => putAway());
  return () => {
    for (const bringBack of returns) bringBack?.();
  };
}
