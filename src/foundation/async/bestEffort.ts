/** Lets work run on by itself: its failure is logged, and stops nothing else. */
export function bestEffort(work: Promise<unknown>, warning = "[app] фоновый шаг не удался:"): void {
  work.catch((error) => console.warn(warning, error));
}
