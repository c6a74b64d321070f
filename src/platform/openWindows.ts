/** Gives the function that brings the window back, unless it has closed for good. */
type PutAway = () => (() => void) | undefined;

const openWindows = new Set<PutAway>();

export function addOpenWindow(putAway: PutAway): () => void {
  openWindows.add(putAway);
  return () => void openWindows.delete(putAway);
}

/** What each caller that still needs a clear screen has put away, the earliest first. */
const clearings: ReturnType<PutAway>[][] = [];

/**
 * Clears the screen of the modal windows that are open, until the returned function brings them back as they were.
 * A window that opens later shows as usual.
 */
export function putWindowsAway(): () => void {
  const returns = [...openWindows].map((putAway) => putAway());
  clearings.push(returns);
  return () => {
    const place = clearings.indexOf(returns);
    clearings.splice(place, 1);
    // Whoever came later found these windows gone, and relies on it.
    const later = clearings[place];
    if (later) later.push(...returns);
    else for (const bringBack of returns) bringBack?.();
  };
}
