/*
 * Covers how the providers store fills its map from the server and from the device, including
 * restarts, a late stored copy and unusable text. Every test calls start() for freshly evaluated
 * modules, while the stored text outlives that reset, so it is blanked before each test.
 */
import { beforeEach, describe, expect, it, vi } from "vitest";
import { AVATAR_PROVIDERS_STORAGE_KEY } from "./providersStore";

const providers = { a: "https://a.test" };

/** A freshly started app, over what the device holds. */
async function start() {
  // Has to run before the imports below: they then evaluate the modules anew, and the store begins
  // with its empty map as it would after a restart.
  vi.resetModules();
  const { setItem } = await import("../../platform/keyValueStore");
  const { apiTransport } = await import("../../session/transport/apiTransport");
  const { useAvatarProvidersStore } = await import("./providersStore");
  // Offline unless a test overrides it, so the restarted app in the first test can have its map
  // only from the device.
  const get = vi.spyOn(apiTransport, "get").mockRejectedValue(new Error("offline"));
  const put = (text: string) => setItem(AVATAR_PROVIDERS_STORAGE_KEY, text);
  return { store: useAvatarProvidersStore.getState, get, put };
}

beforeEach(async () => {
  vi.spyOn(console, "warn").mockImplementation(() => {});
  await (await start()).put("");
});

describe("the avatar providers", () => {
  const answer = { status: 200, headers: {}, data: { providers } };

  it("are there after a restart without the server", async () => {
    const before = await start();
    before.get.mockResolvedValue(answer);
    await before.store().load();
    await before.store().hydrate();
    const { store } = await start();
    await store().hydrate();
    await expect(store().load()).rejects.toThrow("offline");
    expect(store().providers).toEqual(providers);
  });

  it("keep the server's map when the stored one arrives later", async () => {
    const { store, get, put } = await start();
    await put('{"old":"https://old.test"}');
    get.mockResolvedValue(answer);
    await Promise.all([store().hydrate(), store().load()]);
    expect(store().providers).toEqual(providers);
  });

  // The last text parses to a record but fails on its value, since 1 is not a string.
  it.each(["", "[]", "{", '{"a":1}'])("take no stored %j", async (text) => {
    const { store, put } = await start();
    await put(text);
    await store().hydrate();
    expect(store().providers).toEqual({});
  });
});
