import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import { setItem } from "../../platform/keyValueStore";
import { testPlatform as t } from "../../platform/testing";
import { apiTransport } from "../../session/transport/apiTransport";
import { AVATAR_PROVIDERS_STORAGE_KEY, useAvatarProvidersStore as store } from "./providersStore";

const providers = { a: "https://a.test" };
const restart = () => store.setState(store.getInitialState());

beforeEach(async () => {
  await t.reset();
  restart();
  vi.spyOn(console, "warn").mockImplementation(() => {});
});
afterEach(() => void vi.restoreAllMocks());

describe("the avatar providers", () => {
  it("are there after a restart without the server", async () => {
    vi.spyOn(apiTransport, "get")
      .mockResolvedValueOnce({ status: 200, headers: {}, data: { providers } })
      .mockRejectedValue(new Error("offline"));
    await store.getState().load();
    restart();
    await store.getState().hydrate();
    await expect(store.getState().load()).rejects.toThrow("offline");
    expect(store.getState()).toMatchObject({ providers, loaded: true });
  });

  it("keep the server's map when the stored one arrives later", async () => {
    await setItem(AVATAR_PROVIDERS_STORAGE_KEY, '{"old":"https://old.test"}');
    const hydration = store.getState().hydrate();
    store.setState({ providers, loaded: true });
    await hydration;
    expect(store.getState().providers).toEqual(providers);
  });

  it.each(["", "[]", "{", '{"a":1}'])("take no stored %j", async (text) => {
    await setItem(AVATAR_PROVIDERS_STORAGE_KEY, text);
    await store.getState().hydrate();
    expect(store.getState().loaded).toBe(false);
  });
});
