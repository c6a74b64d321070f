/*
 * Tests the main settings screen: where its rows lead, and which rows appear under which
 * configuration. Native modules, device and build flags come from the test platform, and the app's
 * configuration is set in its real store. Rows are found by the start of their accessible name,
 * since a subtitle may follow the title.
 */
import { fireEvent, screen } from "@testing-library/react";
import { beforeEach, expect, it, vi } from "vitest";
import { renderScreen } from "../../../../tests/support/renderScreen";
import { resetShell, setSession, settle, user } from "../../../../tests/support/shellState";
import { testPlatform } from "../../../platform/testing";
import { moodPhotoApi } from "../../../profile/moods/moodPhotoApi";
import { premiumView } from "../../../profile/payments/premiumView";
import * as premiumHook from "../../../profile/payments/usePremium";
import type { RouteName } from "../../../routes/routes";
import type { AppConfig } from "../../../session/config/appConfig";
import { appConfig, useAppConfigStore } from "../../../session/config/appConfigStore";
import { SettingsScreen } from "./SettingsScreen";

/**
 * One pair for each way out of the screen; the profile appears twice, because both the row and its
 * edit button lead there.
 */
const DESTINATIONS: [RegExp, RouteName][] = [
  [/^anna/, "Profile"],
  [/^Редактировать профиль/, "Profile"],
  [/^Zuna Premium/, "SettingsPremium"],
  [/^Внешний вид/, "SettingsAppearance"],
  [/^Чаты и медиа/, "SettingsChats"],
  [/^Безопасность/, "SettingsSecurity"],
  [/^Конфиденциальность/, "SettingsPrivacy"],
  [/^Звонки в фоне/, "VendorPermissions"],
  [/^Диагностика/, "SettingsDiagnostics"],
];

beforeEach(async () => {
  resetShell();
  // The profile row draws nothing without a user, so every test needs a session.
  await setSession({ user: user() });
});

const row = (name: RegExp) => screen.queryByRole("button", { name });
const press = (name: RegExp) => settle(() => screen.getByRole("button", { name }).click());
/**
 * Lays the patch over the current configuration at the top level only; a nested object such as
 * features has to be passed whole.
 */
const configure = (patch: Partial<AppConfig>) =>
  settle(() => useAppConfigStore.setState({ config: { ...appConfig(), ...patch } }));

async function open() {
  // Registers every destination as an empty route; the two entries for the profile fall together
  // into one.
  const routes = Object.fromEntries(DESTINATIONS.map(([, route]) => [route, null]));
  const view = renderScreen(SettingsScreen, { name: "Settings", routes });
  await settle();
  return view;
}

it("leads to every page, and asks for the ways to pay only while it is in front", async () => {
  const premium = { view: premiumView(undefined, { kind: "cabinet" }), busy: false, openCabinet: vi.fn() };
  const usePremium = vi.spyOn(premiumHook, "usePremium").mockReturnValue(premium);
  // These three lines bring out the rows that depend on the device or the build: the first two for
  // calls in the background, the third for the diagnostics.
  testPlatform.native.set("VendorPermissions", {});
  testPlatform.device.set({ manufacturer: "Xiaomi" });
  testPlatform.build.set("DIAGNOSTICS_MENU", "1");
  const { route, navigation } = await open();

  for (const [name, destination] of DESTINATIONS) {
    // The hook's argument follows the focus: true while the settings are in front, false once
    // another page covers them.
    expect(usePremium).toHaveBeenLastCalledWith(true);
    await press(name);
    expect(route().name).toBe(destination);
    expect(usePremium).toHaveBeenLastCalledWith(false);
    await settle(navigation.goBack);
  }
  usePremium.mockRestore();
  expect(row(/^Выйти/)).toBeNull();
});

// Spaces around the flag are ignored, but what remains must be exactly "1".
it.each([
  [" 1 ", true],
  ["true", false],
  ["01", false],
])("with the build flag %j, shows the diagnostics: %s", async (flag, isShown) => {
  testPlatform.build.set("DIAGNOSTICS_MENU", flag);
  await open();
  expect(row(/^Диагностика/) !== null).toBe(isShown);
});

it("offers an update that may wait, and says when the store does not open", async () => {
  const openStorePage = vi.fn().mockRejectedValue(new Error("no store"));
  testPlatform.native.set("StoreBridge", { openStorePage });
  await open();
  // No build reaches this minimum, so the update is a required one and the row must not offer it.
  await configure({ update: { minBuild: 1e9, recommendedBuild: 1e9, storeUrl: "" } });
  expect(row(/^Обновить/)).toBeNull();

  // With the minimum at 0 the same update is merely recommended, and the row appears.
  await configure({ update: { minBuild: 0, recommendedBuild: 1e9, storeUrl: "" } });
  await press(/^Обновить/);
  expect(openStorePage.mock.calls[0]?.[0] ?? null).toBeNull();
  expect(testPlatform.alerts.shown).toMatchObject([{ title: expect.stringContaining("магазин") }]);
});

// The address changes after the screen has opened, so one remembered from the first render would
// fail here.
it("shares the address that holds at the moment of the press", async () => {
  await open();
  await configure({ shareUrl: "https://get.zuna.test" });
  await press(/^Поделиться/);
  expect(testPlatform.shared).toEqual([{ message: expect.stringMatching(/ https:\/\/get\.zuna\.test$/) }]);
});

it("opens the moods by a long press only while they are on", async () => {
  vi.spyOn(moodPhotoApi, "list").mockResolvedValue({
    photos: [],
    activeMoodId: null,
    activeUntil: null,
    maxSlots: 5,
  });
  // In the test's DOM a long press arrives as a contextmenu event; it is fired on the user name
  // inside the row.
  const longPress = () => settle(() => fireEvent.contextMenu(screen.getByText("@anna")));
  await open();
  await longPress();
  await configure({ features: { ...appConfig().features, moodPhotos: true } });
  // Turning the moods on must not open the sheet by itself, nor make up for the long press made
  // while they were off.
  expect(screen.queryByText("Настроение")).toBeNull();
  await longPress();
  expect(screen.queryByText("Настроение")).not.toBeNull();
});
