let uncapturedWarn: Console["warn"] | undefined;

/** The console capture calls this with the original `console.warn` that it has replaced. */
export function setUncapturedWarn(warn: Console["warn"] | undefined): void {
  uncapturedWarn = warn;
}

/** The log and analytics report their own troubles here, because a captured warning would lead back into them. */
export function warnUncaptured(...values: unknown[]): void {
  (uncapturedWarn ?? console.warn)(...values);
}
