/*
 * Checks when the setup prompt is due and what the setup screen shows, with a fake native module
 * and a chosen manufacturer. The screen is rendered for real, and its headings and hints are
 * compared with the Russian texts.
 */
import { fireEvent, screen } from "@testing-library/react";
import { beforeEach, expect, it, vi } from "vitest";
import { renderScreen } from "../../../tests/support/renderScreen";
import { settle } from "../../../tests/support/shellState";
import { handlePushTest } from "../../notifications/push/pushTest";
import { testPlatform } from "../../platform/testing";
import { VendorPermissionsScreen } from "./VendorPermissionsScreen";
import { markVendorPromptShown, PROMPT_SNOOZE_MS, shouldPromptVendorSetup } from "./vendorSetup";

/**
 * Neither opener answers "vendor", so pressing a button has to bring up a hint: "list" the one
 * about the battery list, "appDetails" the fallback.
 */
const native = {
  isIgnoringBatteryOptimizations: vi.fn(async () => false),
  requestIgnoreBatteryOptimizations: async () => "list",
  openVendorBackgroundSettings: async () => "appDetails",
};

function bePhoneOf(manufacturer: string): void {
  testPlatform.native.set("VendorPermissions", native);
  testPlatform.device.set({ manufacturer });
}

const open = (params?: object) =>
  settle(() => renderScreen(VendorPermissionsScreen, { name: "VendorPermissions", params }));
const press = (name: string) => settle(() => fireEvent.click(screen.getByRole("button", { name })));
const titles = () => screen.getAllByRole("heading").map(({ textContent }) => textContent);

beforeEach(() => testPlatform.reset());

// Spaces and letter case in the maker's name do not matter. One millisecond short of the snooze
// keeps the prompt back, and exactly the snooze lets it through. "Google" is not prompted even
// though it never was before.
it.each([
  [" Xiaomi ", undefined, true],
  ["HONOR", PROMPT_SNOOZE_MS - 1, false],
  ["iQOO", PROMPT_SNOOZE_MS, true],
  ["Google", undefined, false],
])("on a phone of %j, prompted %s ms ago, prompts: %s", async (maker, agoMs, isDue) => {
  const now = 1_800_000_000_000;
  bePhoneOf(maker);
  if (agoMs) await markVendorPromptShown(now - agoMs);
  expect(await shouldPromptVendorSetup(now)).toBe(isDue);
});

it("numbers the maker's steps, and says where to look when their screens did not open", async () => {
  bePhoneOf("samsung");
  await open({ missedFrom: "boris" });
  expect(titles()).toEqual([
    "Пропущен звонок от Участник",
    "1. Спящие приложения",
    "2. Батарея без ограничений",
    "Проверить входящие звонки",
  ]);
  await press("Разрешить");
  // The battery button answered "list", which must not bring up the fallback hint.
  expect(screen.queryByText(/^Не удалось открыть/)).toBeNull();
  await press("Открыть настройку");
  // Two matches, since the hint from the first press stays when the second one adds its own.
  expect(screen.getAllByText(/^(Открылся список|Не удалось открыть экран батареи Samsung)/)).toHaveLength(2);
});

it("ticks off what has happened while the app was away", async () => {
  bePhoneOf("poco");
  await open();
  testPlatform.appState.set("background");
  // Set only after the screen has opened, so the mount's read still gets `false` and the tick can
  // come only from the read on return.
  native.isIgnoringBatteryOptimizations.mockResolvedValueOnce(true);
  await handlePushTest(true);
  await settle(() => testPlatform.appState.set("active"));
  // Skips the maker's two steps, which never get a tick.
  expect(titles().slice(2)).toEqual(["3. Батарея без ограничений ✓", "Проверить входящие звонки ✓"]);
});
