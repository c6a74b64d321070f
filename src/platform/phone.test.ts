/*
 * Treats each freshly imported copy of the platform modules as one running phone, named by its
 * profile, so that several phones and restarts fit in one test process. Calling `start` again with
 * the same name stands for a restart, which must find what the earlier copy stored. A copy can
 * also be killed or have its credentials locked.
 */
import { verify } from "node:crypto";
import { afterEach, expect, it, onTestFinished, vi } from "vitest";
import { toProfileName } from "./internal/profile";

async function start(name: string) {
  // Without the reset, the imports below would return the modules of the phone started before,
  // state included. The name is set first, so that it is in place when the new copies load.
  vi.resetModules();
  vi.stubEnv("PLATFORM_PROFILE", name);
  return {
    ...(await import("./clock")),
    ...(await import("./keyValueStore")),
    ...(await import("./credentialStore")),
    ...(await import("./sessionKey")),
    ...(await import("./device")),
    ...(await import("./testing")),
  };
}

afterEach(() => vi.unstubAllEnvs());

it("keeps a phone's storage over a restart, and from every other phone", async () => {
  const anna = await start("anna");
  const boris = await start("boris");
  await anna.multiSet([["theme", "dark"]]);
  await anna.setCredential("session", "user", "secret");
  // Both calls are under way before either has answered, and still have to agree on one id.
  const [id, sameId] = await Promise.all([anna.uniqueId(), anna.uniqueId()]);

  const again = await start("anna");
  expect(await again.multiGet(["theme", "none"])).toEqual([
    ["theme", "dark"],
    ["none", null],
  ]);
  expect(await again.getCredential("session")).toEqual({ username: "user", password: "secret" });
  expect([sameId, await again.uniqueId()]).toEqual([id, id]);
  expect([await boris.getAllKeys(), await boris.getCredential("session")]).toEqual([[], null]);
  expect(await boris.uniqueId()).not.toBe(id);
});

it("lets an app that was killed write nothing more", async () => {
  const dead = await start("clara");
  dead.testPlatform.kill();
  const settled = vi.fn();
  // One listener takes both outcomes, since a dead app's write may neither resolve nor reject. It
  // is checked only after the restarted phone has been read.
  dead.setItem("late", "x").then(settled, settled);
  expect(await (await start("clara")).getItem("late")).toBeNull();
  expect(settled).not.toHaveBeenCalled();
});

it("leaves no timer of a killed app among those of the next test", async () => {
  const { testPlatform, wait } = await start("fyodor");
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  testPlatform.kill();
  void wait(1000);
  expect(vi.getTimerCount()).toBe(0);
});

it("never answers 'no entry' for a credential that it cannot read now", async () => {
  const phone = await start("dmitri");
  phone.testPlatform.credentials.locked = true;
  // Null already means that there is no entry, so a locked store has to reject for callers to tell
  // the two apart.
  await expect(phone.getCredential("session")).rejects.toMatchObject({ code: "LOCKED" });
});

it("signs with the session key so that a server can check it, until the key is removed", async () => {
  const key = (await start("elena")).SessionKey.get()!;
  await key.create();
  const spki = Buffer.from((await key.publicKey())!, "base64");
  const signature = Buffer.from((await key.sign("привет"))!, "base64");
  // Web Crypto gives an ECDSA signature as r and s end to end, while Node expects DER unless told
  // otherwise.
  const publicKey = { key: spki, format: "der", type: "spki", dsaEncoding: "ieee-p1363" } as const;
  expect(verify("sha256", Buffer.from("привет"), publicKey, signature)).toBe(true);
  await key.remove();
  expect([await key.publicKey(), await key.sign("x")]).toEqual([null, null]);
});

it("makes a distinct and harmless folder name of every profile", () => {
  const names = ["..", "a/b", "a~002fb", "a&vfs=x", "Аня", "Оля"].map(toProfileName);
  expect(new Set(names).size).toBe(names.length);
  // Without the `u` flag `\w` covers ASCII only, so a dot, a slash or a Cyrillic letter left in
  // any name fails here.
  expect(names.join("")).toMatch(/^[\w~-]+$/);
});
