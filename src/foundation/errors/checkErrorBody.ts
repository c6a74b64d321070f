import type { ApiErrorBody } from "../../wire/errors";
import type { JsonRecord } from "../json";

/**
 * The two lists are checked by the code that reads them, which keeps the good items of a list that has a bad
 * one.
 */
type CheckedFields = Omit<ApiErrorBody, "userIds" | "devices">;

/** An error body as it arrived: any field may be missing, and a newer server may send more. */
export type ErrorBody = Partial<CheckedFields> & JsonRecord;

type Check = (value: unknown) => boolean;

const isText: Check = (value) => typeof value === "string";
const isNumber: Check = (value) => typeof value === "number";

const FIELD_CHECKS = new Map(
  Object.entries<Check>({
    error: isText,
    message: isText,
    retryAfter: isNumber,
    calmDownKind: isText,
    calmDownUntil: isText,
    reason: isText,
    blockedUntil: isText,
    serverTime: isNumber,
    storeUrl: isText,
    minBuild: isNumber,
    attemptsLeft: isNumber,
    limit: isNumber,
    hours: isNumber,
    window: isText,
  } satisfies Record<keyof CheckedFields, Check>),
);

/** Leaves out each known field that has the wrong type, so that readers can trust the rest. */
export function checkErrorBody(body: JsonRecord): ErrorBody {
  return Object.fromEntries(
    Object.entries(body).filter(([field, value]) => FIELD_CHECKS.get(field)?.(value) ?? true),
  );
}
