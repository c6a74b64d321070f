import { expect, it, vi } from "vitest";
import { shouldSendMapAuth } from "./origins";
import { createResourceTokens, REFRESH_BEFORE_MS } from "./resourceTokens";

const NAME = "resourceToken:tiles";

function tokensWith(expiresAt: number) {
  const disk = new Map([[NAME, JSON.stringify({ token: "old", expiresAt })]]);
  const renew = vi.fn(async () => ({ token: "new", expiresAt: "2030-01-01T00:00:00Z" }));
  const tokens = createResourceTokens({
    api: { getResourceToken: renew },
    storage: {
      get: async (name) => disk.get(name) ?? null,
      set: async (name, text) => void disk.set(name, text),
      remove: async () => disk.clear(),
    },
    now: () => 0,
    hasSession: () => true,
  });
  return { ...tokens, disk, renew, get: () => tokens.getResourceToken("tiles") };
}

it.each([
  [REFRESH_BEFORE_MS + 1, "old", 0],
  [REFRESH_BEFORE_MS, "new", 1],
])("with %i ms left two callers get the %s token for %i calls", async (left, token, calls) => {
  const { get, renew, disk } = tokensWith(left);
  expect(await Promise.all([get(), get()])).toEqual([token, token]);
  expect(renew).toHaveBeenCalledTimes(calls);
  expect(disk.get(NAME)).toContain(token);
});

it.each([
  [1, "old"],
  [0, null],
])("a failed renewal with %i ms left gives %s", async (left, token) => {
  const { get, renew } = tokensWith(left);
  renew.mockRejectedValue(new Error("offline"));
  expect(await get()).toBe(token);
});

it("drops a renewal that a sign-out has overtaken", async () => {
  const { get, renew, disk, clearResourceTokens, subscribeResourceToken } = tokensWith(1);
  const heard: unknown[] = [];
  subscribeResourceToken("tiles", (token) => heard.push(token));
  renew.mockImplementation(() =>
    clearResourceTokens().then(() => ({ token: "new", expiresAt: "2030-01-01" })),
  );
  expect([await get(), disk.size, heard]).toEqual([null, 0, ["old", null]]);
});

it.each([
  [["HTTPS://API.example:443/light?x#y", ""], true],
  [["", ""], false],
  [["https://api.example/light", "https://maps.example/dark"], false],
  [["https://api.example:0443/light"], false],
  [["https://api.example@evil.example/"], false],
  [["https://api.example:443@evil.example/"], false],
  [["http://api.example/"], false],
])("with the styles %j the token is sent: %s", (styles, isSent) => {
  expect(shouldSendMapAuth("https://api.example", styles)).toBe(isSent);
});
