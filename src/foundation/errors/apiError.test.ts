/*
 * Checks what becomes of a thrown value: its code, details, status, and the one text shown to the
 * user. The first group goes through `extractApiError` and pins down which source of text wins.
 * The other two groups mostly call the readers beneath it, for HTTP answers and for hub errors.
 */
import { describe, expect, it } from "vitest";
import { PlatformError } from "../../platform/nativeModule";
import { extractApiError, getErrorCode, getErrorParams, getRetryAfter, getStatus } from "./apiError";
import { errorCodeOf, errorDetailsOf, parseHubError } from "./errorBody";
import { UpdateRequiredError } from "./unknownVariant";

/**
 * Has the shape that `errorBodyOf` looks at first: the body in `response.data`, beside
 * `response.status`.
 */
const answered = (data: unknown, status = 400) =>
  Object.assign(new Error("Request failed"), { response: { status, data } });
/**
 * `limit` is text where `checkErrorBody` wants a number, so comparing with this object shows that
 * hub details arrive unchecked.
 */
const hubBody = { error: "E2EE_DEVICE_LIST_STALE", devices: [{ userId: "u", deviceId: "d" }], limit: "1" };
/**
 * The words before the JSON hold no brace, because `parseHubError` parses from the first "{" to
 * the end.
 */
const hubError = new Error(`An unexpected error occurred. HubException: ${JSON.stringify(hubBody)}`);

const STORAGE_FAILED =
  "Чаты не сохраняются. Освободите место на диске, а если это приватное окно, откройте Zuna в обычном.";

describe("the text for the user", () => {
  // The time names no zone, so it is read as local time and the expected "07:05" holds wherever
  // the tests run.
  const calmDown = { error: "CALMDOWN_ACTIVE", calmDownUntil: "2025-03-05T07:05:00" };

  // An empty message wins over the fallback because the two are joined with `??`. A message that
  // is an object has already been dropped by the type check, so there the fallback speaks.
  it.each([
    [
      "the code's text, filled from the body",
      answered({ error: "FLOOD_WAIT", retryAfter: 5, message: "x" }),
      "Слишком часто. Подождите 5 секунд.",
    ],
    ["the same for a body at the top level", { body: { error: "UNAUTHORIZED" } }, "Требуется вход."],
    [
      "the end of a ban on sending",
      answered({ ...calmDown, calmDownKind: "messageSend" }),
      "Отправка сообщений ограничена модератором до 5 марта 07:05",
    ],
    ["the ban on new chats when no kind is named", answered(calmDown), "Создание чатов временно ограничено"],
    [
      "the call to update, before any body",
      Object.assign(new UpdateRequiredError("x"), { body: { error: "UNAUTHORIZED" } }),
      "Обновите приложение, чтобы продолжить",
    ],
    [
      "the server's message for a code without a text",
      answered({ error: "NEW", message: "Нельзя" }),
      "Нельзя",
    ],
    ["that message even when it is empty", answered({ error: "NEW", message: "" }), ""],
    ["the fallback for a message that is no text", answered({ message: { ru: "Нельзя" } }), "fallback"],
    ["the fallback for a hub error", hubError, "fallback"],
    [
      "what to do when the database has failed",
      new PlatformError("SQLITE_IOERR", "disk I/O error"),
      STORAGE_FAILED,
    ],
    ["the same when a file found no room", new PlatformError("ENOSPC", "the disk is full"), STORAGE_FAILED],
    [
      "the way to a new database when it is damaged",
      new PlatformError("SQLITE_CORRUPT", "database disk image is malformed"),
      "Чаты на этом устройстве повреждены. Выберите в профиле «Выйти и удалить данные», войдите снова и восстановите чаты из резервной копии.",
    ],
  ])("is %s", (_, error, text) => {
    expect(extractApiError(error, "fallback")).toBe(text);
  });
});

describe("reading an HTTP error", () => {
  // "<html>" is not nullish, so `??` never reaches `body`, and as it is no record, there is no
  // body at all. The status is likewise taken from `response`: 502, not 401.
  it("lets a text answer hide a top-level body, and keeps its status", () => {
    const error = Object.assign(answered("<html>", 502), { body: { error: "UNAUTHORIZED" }, status: 401 });
    expect([getErrorCode(error), getErrorParams(error), getStatus(error)]).toEqual([undefined, {}, 502]);
  });

  it("takes a top-level status only as a number", () => {
    expect([getStatus({ status: 503 }), getStatus({ status: "503" })]).toEqual([503, undefined]);
  });

  // "5" and undefined fail the type check and leave the default of 0, which is refused like -1 and
  // NaN because only a value above 0 counts.
  it.each([
    [5, 5],
    [0, 60],
    [-1, 60],
    ["5", 60],
    [Number.NaN, 60],
    [undefined, 60],
  ])("given retryAfter %o waits %i seconds", (retryAfter, seconds) => {
    expect(getRetryAfter(answered({ retryAfter }), 60)).toBe(seconds);
  });

  // `limit` has a check and fails it; `novel` has none, and a field without a check is kept.
  it("leaves out known fields of the wrong type and keeps unknown ones", () => {
    const body = { error: "X", limit: "3", novel: [1] };
    expect(getErrorParams(answered(body))).toEqual({ error: "X", novel: [1] });
  });

  it.each([null, undefined, "text", 7, new Error("offline")])("finds nothing in %o", (error) => {
    expect([errorCodeOf(error), getStatus(error), extractApiError(error)]).toEqual([
      undefined,
      undefined,
      undefined,
    ]);
    expect(errorDetailsOf(error)).toBeNull();
  });
});

describe("reading a hub error", () => {
  it("finds its code and details, which the readers of HTTP answers do not", () => {
    expect(parseHubError(hubError)).toEqual({ error: hubBody.error, message: "", details: hubBody });
    expect([errorCodeOf(hubError), getErrorCode(hubError)]).toEqual([hubBody.error, undefined]);
  });

  // The two readers ask in opposite orders: `errorCodeOf` tries the HTTP body first,
  // `errorDetailsOf` the hub message.
  it("prefers the HTTP code but the hub's details when an error has both", () => {
    const both = Object.assign(new Error(hubError.message), { body: { error: "UNAUTHORIZED" } });
    expect([errorCodeOf(both), errorDetailsOf(both)]).toEqual(["UNAUTHORIZED", hubBody]);
  });

  // The first has words after the JSON, the second a code that is no text, the third no brace to
  // start from.
  it.each(['{"error":"X"} and more', '{"error":5}', "no JSON"])("refuses %s", (text) => {
    expect(parseHubError(text)).toBeNull();
  });
});
