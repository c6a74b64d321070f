/** Runs a step whose failure must not stop the others. Not awaited, it is a step in the background. */
export async function warnOnFailure(label: string, step: () => Promise<unknown>): Promise<void> {
  try {
    await step();
  } catch (error) {
    console.warn(`[updates] ${label}:`, error);
  }
}
