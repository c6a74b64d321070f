import type { ApiErrorBody } from "../../wire/errors";
import { isRecord, type JsonRecord } from "../json";

/** An error body as it arrived: any field may be missing, and a newer server may send more. */
export type ErrorBody = Partial<ApiErrorBody> & JsonRecord;

type Check = (value: unknown) => boolean;

const isText: Check = (value) => typeof value === "string";
const isNumber: Check = (value) => typeof value === "number";
const isDevice: Check = (value) => isRecord(value) && isText(value.userId) && isText(value.deviceId);
const isListOf = (isItem: Check) => (value: unknown) => Array.isArray(value) && value.every(isItem);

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
    userIds: isListOf(isText),
    devices: isListOf(isDevice),
  } satisfies Record<keyof ApiErrorBody, Check>),
);

/** Leaves out each known field that has the wrong type, so that readers can trust the rest. */
export function checkErrorBody(body: JsonRecord): ErrorBody {
  return Object.fromEntries(
    Object.entries(body).filter(([field, value]) => FIELD_CHECKS.get(field)?.(value) ?? true),
  );
}
