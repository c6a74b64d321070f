/*
 * Checks the reading of locales, the choice of calls that carry the fingerprint, its retry after a
 * failure, and the filter for store links. The tests share one fake platform, so each must leave
 * it reset for the next.
 */
import { afterEach, expect, it, vi } from "vitest";
import { testPlatform } from "../../platform/testing";
import { parseLocale } from "./deviceLocale";
import { getHardwareId, needsHardwareId } from "./hardwareId";
import { isSafeStoreUrl, openStorePage } from "./storePage";

afterEach(() => testPlatform.reset());

// A second piece counts as a country only if it has two letters, so "Hans" and "419" are left out.
// `toStrictEqual` also rules out keys that are present but undefined.
it.each([
  ["ru_ru", { lang: "ru", country: "RU" }],
  ["EN-US@calendar=buddhist", { lang: "en", country: "US" }],
  ["zh-Hans-CN", { lang: "zh" }],
  ["es-419", { lang: "es" }],
  ["", {}],
])("the locale %j is read", (identifier, locale) => {
  expect(parseLocale(identifier)).toStrictEqual(locale);
});

// The slash inside the query shows that the query must be cut off before the last path segment is
// taken.
it.each([
  ["/api/auth.signIn?from=a/b", true],
  ["/api/auth.importLoginToken", true],
  ["/api/auth.signInLater", false],
  ["", false],
])("%j needs the fingerprint: %s", (path, isNeeded) => {
  expect(needsHardwareId(path)).toBe(isNeeded);
});

it("a fingerprint that could not be read is tried again", async () => {
  testPlatform.device.set({ uniqueId: new Error("busy") });
  expect(await getHardwareId()).toBeNull();
  // The failure must not have been remembered, or this value would never be read.
  testPlatform.device.set({ uniqueId: "abc" });
  expect(await getHardwareId()).toBe("26822e6f6ed06c28c41a0df0e42788d3f5dee68c628214e72fc5211a1313b577");
});

// Case and leading spaces do not matter, but the scheme must come first: "https:" further inside a
// link does not count.
it.each([
  [" HTTPS://store.test", "android", true],
  ["itms-apps://store.test", "ios", true],
  ["itms-apps://store.test", "android", false],
  ["http://store.test", "ios", false],
  ["javascript:alert('https:')", "android", false],
] as const)("the store link %j is safe on %s: %s", (url, os, isSafe) => {
  expect(isSafeStoreUrl(url, os)).toBe(isSafe);
});

it("an unsafe store link counts as none", async () => {
  // With no bridge and no usable link there is nothing to open. With a bridge, the call goes ahead
  // and gets null in place of the link.
  await expect(openStorePage("intent://evil")).rejects.toThrow("STORE_UNAVAILABLE");
  const bridge = { store: "rustore", openStorePage: vi.fn() };
  testPlatform.native.set("StoreBridge", bridge);
  await openStorePage("intent://evil");
  expect(bridge.openStorePage).toHaveBeenCalledWith(null);
});
