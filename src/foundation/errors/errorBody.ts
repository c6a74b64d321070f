import { isRecord, type JsonRecord, parseJson } from "../json";
import { toText } from "../toText";
import { checkErrorBody, type ErrorBody } from "./checkErrorBody";

// The server's refusal comes in two wrappings: as the body of an HTTP answer, or as JSON at the end of
// a hub error's message. These readers take anything that can be thrown, and never throw themselves.

export { ApiErrorCode } from "../../wire/errors";

export interface HubErrorInfo {
  error: string;
  message: string;
  /** The whole object as it was parsed; no member is checked. */
  details: JsonRecord;
}

/** An answer that is not JSON, such as a proxy's error page, has no body. */
export function errorBodyOf(error: unknown): ErrorBody | undefined {
  const body = memberOf(memberOf(error, "response"), "data") ?? memberOf(error, "body");
  return isRecord(body) ? checkErrorBody(body) : undefined;
}

export function httpErrorCode(error: unknown): string | undefined {
  return errorBodyOf(error)?.error;
}

/** Also reads the client's own coded errors, whose whole message is such JSON. */
export function parseHubError(error: unknown): HubErrorInfo | null {
  const text = error instanceof Error ? error.message : error;
  if (typeof text !== "string" || !text.includes("{")) return null;
  const body = parseJson(text.slice(text.indexOf("{")));
  if (!isRecord(body) || typeof body.error !== "string") return null;
  return { error: body.error, message: toText(body.message ?? ""), details: body };
}

export function errorCodeOf(error: unknown): string | undefined {
  return httpErrorCode(error) ?? parseHubError(error)?.error;
}

export function errorDetailsOf(error: unknown): JsonRecord | null {
  return parseHubError(error)?.details ?? errorBodyOf(error) ?? null;
}

export function errorStatusOf(error: unknown): number | undefined {
  const status = memberOf(memberOf(error, "response") ?? error, "status");
  return typeof status === "number" ? status : undefined;
}

/** The server has understood the call and would refuse it again. Calls that came too early or too often are none. */
export function isRefusal(error: unknown): boolean {
  const status = errorStatusOf(error) ?? 0;
  return status >= 400 && status < 500 && ![401, 408, 429].includes(status);
}

function memberOf(value: unknown, name: string): unknown {
  return isRecord(value) ? value[name] : undefined;
}
