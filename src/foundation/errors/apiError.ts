import { ApiErrorCode } from "../../wire/errors";
import { t } from "../i18n/translate";
import { calmDownText } from "./calmDown";
import type { ErrorBody } from "./checkErrorBody";
import { errorBodyOf, errorStatusOf, httpErrorCode } from "./errorBody";
import { storageAdviceFor } from "./storageFailure";
import { UpdateRequiredError } from "./unknownVariant";

// What screens ask of a failed call. These read HTTP answers only; `errorCodeOf` also knows hub errors.

export { ApiErrorCode, errorStatusOf as getStatus, httpErrorCode as getErrorCode };

export function isApiError(error: unknown, code: string): boolean {
  return httpErrorCode(error) === code;
}

export function getErrorParams(error: unknown): ErrorBody {
  return errorBodyOf(error) ?? {};
}

/** In seconds. */
export function getRetryAfter(error: unknown, fallback: number): number {
  const { retryAfter = 0 } = getErrorParams(error);
  return retryAfter > 0 ? retryAfter : fallback;
}

/** The one text to show the user: ours for the code, else the server's own, else the fallback. */
export function extractApiError(error: unknown, fallback: string): string;
export function extractApiError(error: unknown, fallback?: string): string | undefined;
export function extractApiError(error: unknown, fallback?: string): string | undefined {
  if (error instanceof UpdateRequiredError) return error.message;
  const advice = storageAdviceFor(error);
  if (advice) return t(advice);
  const body = getErrorParams(error);
  return textOfCode(body) || (body.message ?? fallback);
}

function textOfCode(body: ErrorBody): string | undefined {
  if (!body.error) return undefined;
  const isCalmDown = body.error === ApiErrorCode.CalmDownActive;
  return (
    (isCalmDown && calmDownText(body.calmDownKind, body.calmDownUntil)) || t(`errors.${body.error}`, body)
  );
}
