/** By file name: resolves when the last of those who have asked for the file has let go of it. */
const lastRelease = new Map<string, Promise<void>>();

/** Waits until the file is free, and gives the function that frees it again. */
export async function lockFile(name: string): Promise<() => void> {
  const previous = lastRelease.get(name);
  let release = () => {};
  lastRelease.set(
    name,
    new Promise((resolve) => {
      release = resolve;
    }),
  );
  await previous;
  return release;
}

export function forgetFileLocks(): void {
  lastRelease.clear();
}
