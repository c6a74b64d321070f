import { t } from "../i18n/translate";

// The server gains new kinds of answers over time, and an older client must meet them calmly.
// A `place` names where the value was met: area, dot, field ("updates.chatUpdate").

const MAX_LABEL_LENGTH = 64;
const reported = new Set<string>();

/** The server answered something that only a newer client can act on. */
export class UpdateRequiredError extends Error {
  override readonly name = "UpdateRequiredError";

  constructor(readonly context: string) {
    super(t("common.updateRequired"));
  }
}

/** Names a record by its tag alone, so that none of its content reaches the log. */
export function variantLabel(value: unknown): string {
  const label = typeof value === "object" && value !== null ? tagOf(value) : String(value);
  return label.slice(0, MAX_LABEL_LENGTH);
}

function tagOf(record: object): string {
  if ("type" in record && typeof record.type === "string") return record.type;
  if ("kind" in record && typeof record.kind === "string") return record.kind;
  return "?";
}

/** Warns once for each place and label. */
export function noteUnknownVariant(place: string, label: string): void {
  const key = `${place}:${label}`;
  if (reported.has(key)) return;
  reported.add(key);
  console.warn(
    `[unknown] ${place}: неизвестный вариант «${label}» — пропущен или заменён безопасным значением`,
  );
}

export function unknownVariant<T>(value: unknown, place: string, fallback: T): T {
  noteUnknownVariant(place, variantLabel(value));
  return fallback;
}

/** Returns the error: the caller decides where it surfaces. */
export function updateRequired(value: unknown, place: string): UpdateRequiredError {
  return unknownVariant(value, place, new UpdateRequiredError(place));
}
