/*
 * Checks that a failing cloud store neither costs the user their cloud key nor gets a new one
 * written over what it holds. The tests swap the `CloudKey` module between calls, while the
 * phone's credentials carry over from step to step.
 */
import { beforeEach, expect, it, vi } from "vitest";
import { testPlatform } from "../../../platform/testing";
import { ensureCloudKey, readCloudKey } from "./keyStorage";

const broken = () => Promise.reject(new Error("no answer"));
const localKey = () => testPlatform.credentials.dump()["com.dozezer.backup.ck.anna"]?.password;

/**
 * `faults` go into the copy that is registered, but `write` still changes `cloud`, so a test can
 * read from the returned object what was stored.
 */
function cloudHolding(key: string | null, faults: object = {}) {
  const cloud = {
    key,
    isAvailable: async () => true,
    isEndToEndEncrypted: async () => true,
    read: async () => cloud.key,
    async write(_: string, written: string) {
      cloud.key = written;
    },
  };
  testPlatform.native.set("CloudKey", { ...cloud, ...faults });
  return cloud;
}

beforeEach(() => {
  testPlatform.reset();
  vi.spyOn(console, "warn").mockReturnValue();
});

it.each([
  ["is not available", { isAvailable: broken }, "unavailable"],
  ["cannot be written", { write: broken }, "synced"],
])("keeps the key on the phone while the cloud %s, and moves it there later", async (_, faults, status) => {
  cloudHolding(null, faults);
  const { key, ...where } = await ensureCloudKey("anna");
  expect(where).toEqual({ synced: false, status });
  expect(await readCloudKey("anna")).toBe(key);

  // This store is empty, so the key has to come from the phone. Without end-to-end encryption it
  // is still moved, and only `synced` stays false.
  const cloud = cloudHolding(null, { isEndToEndEncrypted: async () => false });
  expect(await ensureCloudKey("anna")).toEqual({ key, synced: false, status: "noScreenLock" });
  expect([cloud.key, localKey()]).toEqual([key, undefined]);
});

it("neither writes over a key that it has failed to read, nor says that there is none", async () => {
  const cloud = cloudHolding("the key of all backups", { read: broken });
  await expect(readCloudKey("anna")).rejects.toThrow("no answer");
  await expect(ensureCloudKey("anna")).rejects.toThrow("no answer");

  // Without a module a key is made on the phone, which then bridges the failing read. Once the
  // store answers, its own key wins.
  testPlatform.native.set("CloudKey", null);
  const { key } = await ensureCloudKey("anna");
  testPlatform.native.set("CloudKey", { ...cloud, read: broken });
  expect(await ensureCloudKey("anna")).toEqual({ key, synced: false, status: "synced" });

  testPlatform.native.set("CloudKey", cloud);
  expect(await ensureCloudKey("anna")).toMatchObject({ key: "the key of all backups", synced: true });
});
