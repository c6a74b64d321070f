import { parseJson } from "../../foundation/json";

const MAX_SUMMARY_LENGTH = 400;
const MAX_STRING_LENGTH = 64;
const MAX_LIST_LENGTH = 10;
const MAX_DEPTH = 3;

const SECRET_NAME_PART = /password|token|secret|code|authhash|verifier|email|phone|login|sha256/i;
/** These names are secret only as whole names, not inside others: `pinned` and `typing` are no secrets. */
const SECRET_WHOLE_NAME = /^(iv|keys?|pin|currentPin|newPin|proof)$/i;

export function summarizeValue(name: string, value: unknown, depth: number): string {
  if (SECRET_NAME_PART.test(name) || SECRET_WHOLE_NAME.test(name)) return "***";
  if (value === null || value === undefined || typeof value === "boolean" || typeof value === "number") {
    return String(value);
  }
  if (typeof value === "string") {
    return value.length <= MAX_STRING_LENGTH ? JSON.stringify(value) : `<строка ${value.length}>`;
  }
  if (Array.isArray(value)) {
    if (depth >= MAX_DEPTH || value.length > MAX_LIST_LENGTH) return `[${value.length}]`;
    return `[${value.map((element) => summarizeValue("", element, depth + 1)).join(",")}]`;
  }
  if (typeof value !== "object") return "?";
  if (depth >= MAX_DEPTH) return "{…}";
  const fields = Object.entries(value).map(
    ([key, field]) => `${key}:${summarizeValue(key, field, depth + 1)}`,
  );
  return `{${fields.join(",")}}`;
}

/** A re-sent request carries its body as JSON text, where no field name would be seen and blanked. */
function asValue(body: unknown): unknown {
  return typeof body === "string" && /^[{[]/.test(body) ? (parseJson(body) ?? body) : body;
}

/** What the diagnostics log, which users share with support, may say about a request. */
export function summarizeParams(request: { url?: string; params?: unknown; data?: unknown }): string {
  const { url, params, data } = request;
  if (url?.startsWith("/api/auth")) return "";
  const summary = [typeof params === "object" ? params : undefined, asValue(data)]
    .filter((part) => part !== undefined && part !== null)
    .map((part) => summarizeValue("", part, 0))
    .join(" ");
  return summary.length > MAX_SUMMARY_LENGTH ? `${summary.slice(0, MAX_SUMMARY_LENGTH)}…` : summary;
}
