/*
 * Checks when the directory answers from memory, from storage or from the server. The tests share
 * one directory and one storage, so both are reset after each of them; `getDevices` plays the
 * server, and its calls show whether it was asked.
 */
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { testPlatform } from "../../platform/testing";
import { createDeviceDirectory } from "./deviceDirectory";
import { keyValueStorageFor } from "./store/storage";

const DEVICES = [{ deviceId: "phone", identityKey: "key" }];
const storage = keyValueStorageFor("me");
const getDevices = vi.fn();
const directory = createDeviceDirectory({ storage: async () => ({ scope: "me", storage }), getDevices });

beforeEach(() => {
  getDevices.mockReset().mockResolvedValue({ data: { devices: DEVICES } });
});
afterEach(() => {
  testPlatform.reset();
  directory.reset();
});

it("serves even an empty list from storage until a forced fetch succeeds", async () => {
  getDevices.mockResolvedValueOnce({ data: { devices: [] } }).mockRejectedValueOnce(new Error("offline"));
  await directory.devicesOf("anna");
  await expect(directory.devicesOf("anna", { force: true })).rejects.toThrow("offline");
  // With the memory empty, only the storage can give the empty list; the server would now return
  // `DEVICES`.
  directory.reset();
  expect(await directory.devicesOf("anna")).toEqual([]);
  expect(await directory.devicesOf("anna", { force: true })).toEqual(DEVICES);
});

it.each(["{broken", "{}", "null", '"text"', "[null]"])("counts a stored %s as not cached", async (text) => {
  await storage.set("devices.anna", text);
  expect(await directory.cachedDevicesOf("anna")).toBeNull();
  expect(getDevices).not.toHaveBeenCalled();
  expect(await directory.devicesOf("anna")).toEqual(DEVICES);
});

it("works from memory while the storage fails", async () => {
  vi.spyOn(console, "warn").mockImplementation(() => undefined);
  testPlatform.kv.fail(new Error("disk"));
  expect(await directory.devicesOf("anna")).toEqual(DEVICES);
  expect(await directory.cachedDevicesOf("anna")).toEqual(DEVICES);
});

it("does not let a slow read of the storage undo a fetch", async () => {
  // The fetch runs to its end inside the read, which then returns the older, empty list. That list
  // must not replace the fetched one in memory.
  vi.spyOn(storage, "get").mockImplementationOnce(async () => {
    await directory.devicesOf("anna", { force: true });
    return "[]";
  });
  expect(await directory.cachedDevicesOf("anna")).toEqual(DEVICES);
});
