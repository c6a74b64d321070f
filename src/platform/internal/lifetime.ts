// A test cannot unload the modules of an app that it has killed. So the app is cut off instead:
// whatever it asks of the device from then on is not done and never answered.

let isKilled = false;
const releases = new Set<() => void>();

/** Names something that the system takes away from an app that dies. */
export function onKill(release: () => void): () => void {
  releases.add(release);
  return () => releases.delete(release);
}

export function killApp(): void {
  isKilled = true;
  for (const release of [...releases]) release();
  releases.clear();
}

export function isAlive(): boolean {
  return !isKilled;
}

export function whileAlive<T>(work: () => T | Promise<T>): Promise<T> {
  return new Promise((resolve, reject) => {
    if (isKilled) return;
    new Promise<T>((start) => start(work())).then(
      (value) => isKilled || resolve(value),
      (error: unknown) => isKilled || reject(error),
    );
  });
}
