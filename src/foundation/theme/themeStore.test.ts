/*
 * Starts the theme store as a new run of the app would, over storage filled beforehand, and checks
 * the look that it arrives at.
 */
import { beforeEach, expect, it, vi } from "vitest";
import { multiSet } from "../../platform/keyValueStore";
import { testPlatform } from "../../platform/testing";

beforeEach(testPlatform.reset);

/**
 * After the reset the imports give new module instances, so the store begins with its defaults and
 * nothing read. It has to be imported before `readSettings` runs: only then are its three settings
 * in the batch that is awaited here.
 */
async function startApp(storageFault: Error | null = null) {
  vi.resetModules();
  const { testPlatform } = await import("../../platform/testing");
  const { useThemeStore } = await import("./themeStore");
  const { readSettings } = await import("../settings");
  testPlatform.kv.fail(storageFault);
  await readSettings();
  return { testPlatform, look: useThemeStore.getState };
}

// The stored "0" is read as the number 0 and turns the wallpaper off, while `false` is not 0 and
// leaves it on. An unknown mode or palette gives way to its default.
it.each([
  [{ themeMode: "dark", themePalette: "console", chatWallpaper: "0" }, ["dark", "console", false]],
  [{ themeMode: "dim", themePalette: "blue", chatWallpaper: "false" }, ["system", "zuna", true]],
])("reads the look from %j", async (stored, expected) => {
  await multiSet(Object.entries(stored));
  const { mode, palette, chatWallpaper } = (await startApp()).look();
  expect([mode, palette, chatWallpaper]).toEqual(expected);
});

it("keeps the chosen look over a restart, also when the storage fails at first", async () => {
  const { setMode, setPalette, setChatWallpaper } = (await startApp()).look();
  setMode("dark");
  setPalette("console");
  setChatWallpaper(false);
  await expect.poll(() => Object.keys(testPlatform.kv.dump())).toHaveLength(3);

  vi.spyOn(console, "warn").mockReturnValue();
  const restarted = await startApp(new Error("disk I/O error"));
  // The failed read does not make `readSettings` throw, and the defaults are shown meanwhile. Once
  // the storage works again, the stored look arrives without another call.
  expect(restarted.look().mode).toBe("system");
  restarted.testPlatform.kv.fail(null);
  await expect
    .poll(restarted.look, { timeout: 3000 })
    .toMatchObject({ mode: "dark", palette: "console", chatWallpaper: false });
});
