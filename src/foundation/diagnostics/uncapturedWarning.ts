let uncapturedWarn: Console["warn"] | undefined;

/** Told by the console capture which function it has replaced. */
export function setUncapturedWarn(warn: Console["warn"] | undefined): void {
  uncapturedWarn = warn;
}

/** For the troubles of the log and of analytics themselves: a captured warning would lead back into them. */
export function warnUncaptured(...values: unknown[]): void {
  (uncapturedWarn ?? console.warn)(...values);
}
