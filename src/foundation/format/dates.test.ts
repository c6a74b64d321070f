/*
 * Checks the date texts in a fixed zone, where clock changes show whether days are counted by the
 * calendar or by hours. A table runs the relative formatters against one `TODAY`; the tests after
 * it cover the clock changes, the Moscow date and the month names.
 */
import { afterAll, beforeAll, describe, expect, it, vi } from "vitest";
import {
  formatCallDate,
  formatDayTime,
  formatMonthName,
  formatMonthYear,
  formatMoscowDate,
  formatSeenAt,
  formatUntil,
  formatWhen,
  formatWhenShort,
} from "./dates";

// A zone whose clocks change: 30 March 2025 lasts 23 hours there, 26 October 25.
beforeAll(() => void vi.stubEnv("TZ", "Europe/Berlin"));
afterAll(() => void vi.unstubAllEnvs());

/**
 * Text without a zone is read as local time, so this must run inside a test, once `TZ` has been
 * set.
 */
const local = (text: string) => new Date(text.replace(" ", "T")).getTime();
/**
 * A minute past midnight: 23:59 on 9 May is only two minutes back, yet already yesterday.
 */
const TODAY = "2025-05-10 00:01";

// 11 April is 29 days back and no whole month, because the 10th comes before the 11th. For the
// same reason 20 May 2024 is 11 months back, while 10 May 2024 makes the full year.
describe.each([
  {
    format: formatCallDate,
    cases: [
      ["2025-05-10 23:59", "Сегодня"],
      ["2025-05-09 23:59", "Вчера"],
      ["2025-05-08 00:00", "Позавчера"],
      ["2025-05-07 12:00", "7 мая"],
      ["2025-05-11 12:00", "11 мая"],
      ["2024-12-31 12:00", "31 декабря 2024"],
    ],
  },
  {
    format: formatWhenShort,
    cases: [
      ["2025-05-11 07:05", "07:05"],
      ["2025-05-09 07:05", "Вчера, 07:05"],
      ["2025-04-11 07:05", "29 дней назад"],
      ["2024-05-20 07:05", "11 месяцев назад"],
      ["2024-05-10 07:05", "1 год назад"],
    ],
  },
  {
    format: formatWhen,
    cases: [
      ["2025-05-08 07:05", "Позавчера, 07:05"],
      ["2025-05-07 07:05", "3 дня назад, 7 мая, 07:05"],
      ["2025-03-15 07:05", "1 месяц назад, 15 марта, 07:05"],
    ],
  },
  {
    format: formatSeenAt,
    cases: [
      ["2025-05-10 00:00", "сегодня в 00:00"],
      ["2025-05-09 07:05", "вчера в 07:05"],
      ["2025-05-08 07:05", "8 мая"],
    ],
  },
  {
    format: formatUntil,
    cases: [
      ["2025-05-10 23:59", "23:59"],
      ["2025-05-11 07:05", "завтра, 07:05"],
      ["2026-01-01 07:05", "1 января 2026, 07:05"],
    ],
  },
] as const)(`$format.name at ${TODAY}`, ({ format, cases }) => {
  it.each<readonly [string, string]>(cases)("writes %s as %s", (time, text) => {
    expect(format(local(time), local(TODAY))).toBe(text);
  });
});

describe("calendar dates", () => {
  // 23 / 24 and 25 / 24 both round to 1; rounding down would make the short day 0, "today".
  it.each([
    ["2025-03-30 00:00", "2025-03-31 00:00", 23],
    ["2025-10-26 00:00", "2025-10-27 00:00", 25],
  ])("count %s to %s as one day, though it has %i hours", (from, to, hours) => {
    expect(local(to) - local(from)).toBe(hours * 3_600_000);
    expect(formatCallDate(local(from), local(to))).toBe("Вчера");
  });

  // 21:30 UTC is 00:30 on 1 January in Moscow but 22:30 on 31 December in Berlin.
  it("have turned to the new year in Moscow while the device's has not", () => {
    const time = Date.parse("2024-12-31T21:30:00Z");
    expect([formatMoscowDate(time), formatDayTime(time)]).toEqual(["1 января 2025", "31 декабря 22:30"]);
  });

  it("name a month that stands alone in the nominative", () => {
    expect([formatMonthYear(2025, 11), formatMonthName(12)]).toEqual(["Декабрь 2025", ""]);
  });
});
