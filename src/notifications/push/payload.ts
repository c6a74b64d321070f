/** The data map of a push, or the data of a notification. Every value is text, and any may be missing. */
export type PushPayload = Readonly<Record<string, string | undefined>>;

/** Undefined unless the text is a finite number above 0. */
export function positiveNumber(text: string | undefined): number | undefined {
  const number = Number(text);
  return Number.isFinite(number) && number > 0 ? number : undefined;
}
