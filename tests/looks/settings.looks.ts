/*
 * Goes through the settings screens in two scenes, one with the common rows and one with rows that
 * depend on the phone and its permissions. Both sign up first, then change the test platform from
 * inside the app, and open the settings tab only after that. From there a screen is opened, shot
 * and left again before the next.
 */
import { scenes } from "./stage/scenes";

scenes("settings", async ({ page, app, signUp, press, shoot }) => {
  await signUp();
  await app.evaluate(({ testPlatform }) => {
    testPlatform.build.set("DIAGNOSTICS_MENU", "1");
    // Fills PRIVACY_URL, TERMS_URL and CONSENT_URL, all with the same address on a test domain.
    for (const name of ["PRIVACY", "TERMS", "CONSENT"])
      testPlatform.build.set(`${name}_URL`, "https://zuna.test");
  });
  await press("tabs.settings");
  await shoot("tab", "settings.share.title");

  await press("settings.appearance.title");
  await shoot("appearance", "settings.wallpaper.subtitle");
  await press("settings.language.title");
  await shoot("language", "settings.language.prompt");

  // The first press closes the language window, the second leaves the appearance screen, and only
  // then is the privacy row within reach.
  await press("common.cancel", "common.back", "settings.privacy.title");
  await shoot("privacy", "settings.lastSeen.contacts");
  await press("settings.lastSeen.title");
  await shoot("lastSeen", page.getByRole("alertdialog"));

  await press("common.cancel", "common.back", "settings.diag.title");
  await shoot("diagnostics", "settings.diag.todayBytes");
});

// These rows show only on some phones, or after a permission was given.
scenes("allSettings", async ({ app, signUp, press, shoot }) => {
  await signUp();
  await app.evaluate(({ testPlatform }) => {
    testPlatform.native.set("VendorPermissions", { isIgnoringBatteryOptimizations: async () => true });
    testPlatform.device.set({ manufacturer: "Xiaomi" });
    // The row for syncing contacts, shot last, depends on this permission.
    testPlatform.permissions.set("READ_CONTACTS", "granted");
  });
  await press("tabs.settings");
  await shoot("tab", "settings.backgroundCalls.title");
  await press("settings.backgroundCalls.title");
  await shoot("backgroundCalls", "pushTest.hint");
  await press("common.back", "premium.title");
  await shoot("premium", "premium.cabinetHint");
  await press("common.back", "settings.chats.title");
  await shoot("chats", "backup.none");
  await press("common.back", "settings.privacy.title");
  await shoot("privacy", "settings.sync.title");
});
