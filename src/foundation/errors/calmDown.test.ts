/*
 * Checks which restriction counts as running and how it is explained, down to the built-in
 * sentence for a ban on sending.
 */
import { expect, it, onTestFinished } from "vitest";
import type { CalmDown } from "../../wire/records";
import { setOverrides } from "../i18n/translate";
import { activeCalmDown, calmDownText } from "./calmDown";

it("finds the first restriction of the kind that is still running", () => {
  const now = "2025-03-05T12:00:00Z";
  // The second entry ends exactly at `now`, and the comparison is strict. "forever" parses to NaN,
  // which is greater than nothing, so the fourth entry is found.
  const calmDowns: CalmDown[] = [
    { kind: "chatCreate", until: "2026-01-01T00:00:00Z" },
    { kind: "messageSend", until: now },
    { kind: "messageSend", until: "forever" },
    { kind: "messageSend", until: "2025-03-05T12:00:01Z" },
  ];
  expect(activeCalmDown(calmDowns, "messageSend", Date.parse(now))).toBe(calmDowns[3]);
  expect(activeCalmDown(null, "messageSend", 0)).toBeUndefined();
});

it("still explains a ban on sending when a language pack has emptied the texts", () => {
  setOverrides("ru", { "errors.CALMDOWN_ACTIVE": "", "errors.CALMDOWN_ACTIVE_MESSAGE_SEND": "" });
  onTestFinished(() => setOverrides("ru", {}));
  // "завтра" is no date, so it goes into the sentence unchanged.
  expect(calmDownText("messageSend", "завтра")).toBe("Отправка сообщений ограничена модератором до завтра");
  expect(calmDownText("chatCreate")).toBeUndefined();
});
