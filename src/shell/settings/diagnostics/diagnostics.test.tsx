/*
 * Checks the diagnostics page and its status line against a scripted native log module. The size
 * format is tested directly, the rest through the rendered screen.
 */
import { act, screen } from "@testing-library/react";
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { renderScreen } from "../../../../tests/support/renderScreen";
import { resetShell, settle } from "../../../../tests/support/shellState";
import { testPlatform } from "../../../platform/testing";
import { SettingsDiagnosticsScreen } from "./SettingsDiagnosticsScreen";
import { diagStatusLine } from "./statusLine";

beforeEach(resetShell);
afterEach(() => vi.useRealTimers());

// The cases sit on the edges of the units: 1536 / 1024 = 1.5 rounds to 2, and 1,048,575 is still
// below a megabyte, so it rounds to 1024 of the smaller unit.
it.each([
  [1023, "1023 Б"],
  [1024, "1 КБ"],
  [1536, "2 КБ"],
  [1_048_575, "1024 КБ"],
  [1_048_576, "1.0 МБ"],
])("writes %i bytes as %s", (todayBytes, size) => {
  expect(diagStatusLine({ todayBytes, files: ["a", "b"] })).toBe(`Сегодня записано: ${size} · файлов: 2`);
});

it("reads the status again a while after each change, and keeps it when the log does not answer", async () => {
  const getStatus = vi.fn().mockResolvedValue({ todayBytes: 0, files: [] });
  testPlatform.native.set("DiagLog", { getStatus });
  await settle(() => renderScreen(SettingsDiagnosticsScreen));
  // Fake timers start only after the first read has settled on real ones; from here the test moves
  // the clock itself.
  vi.useFakeTimers();
  const pass = (ms: number) => act(() => vi.advanceTimersByTimeAsync(ms));
  const flip = () => act(async () => screen.getByRole("switch").click());
  const status = () => screen.getByText(/^Сегодня/).textContent;

  getStatus.mockResolvedValue({ todayBytes: 70, files: ["today"] });
  await flip();
  // One millisecond short of the 1500 ms wait, the old status must still show.
  await pass(1499);
  expect(status()).toContain(": 0 Б");
  await pass(1);
  expect(status()).toContain(": 70 Б");

  // The log fails from now on, so the 70 bytes read before must stay on the page.
  getStatus.mockRejectedValue(new Error());
  await flip();
  await pass(1500);
  expect(status()).toContain(": 70 Б");
});

it("says so when there is nothing to share", async () => {
  testPlatform.native.set("DiagLog", null);
  await settle(() => renderScreen(SettingsDiagnosticsScreen));
  await settle(() => screen.getByRole("button", { name: "Поделиться логами" }).click());
  expect(testPlatform.alerts.shown).toMatchObject([{ title: "Пусто", message: "Логов пока нет" }]);
});
