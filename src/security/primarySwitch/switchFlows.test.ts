/*
 * Runs the flows of a primary switch on a scripted phone, with the server's answers queued per
 * call and the archive builder replaced. Each test signs a user in, drives the flows or the
 * refresh, and then checks the calls made, the stored marker or the stores. Where timing matters,
 * a test holds an answer or the archive back by a promise, changes the user or ends the stay, and
 * only then lets it go.
 */
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { later, ok, refusal, scriptedPhone } from "../../../tests/support/scriptedPhone";
import type { ScriptedAnswer } from "../../platform/testing";
import type { PrimarySwitchPending } from "../../wire/account";

/**
 * Vitest lifts vi.mock above the imports, so the object its factory uses has to be hoisted as
 * well. The factory reads built at each call, which lets a test put in a promise of its own.
 */
const archive = vi.hoisted(() => ({ built: Promise.resolve() }));
vi.mock("../backup/archive/encryptedArchive", () => ({
  buildEncryptedArchive: () => archive.built.then(() => ({ size: 7, keyB64: "a2V5" })),
  discardArchive: async () => undefined,
}));

beforeEach(() => void vi.spyOn(console, "warn").mockReturnValue());
afterEach(() => void vi.restoreAllMocks());

async function load() {
  (await import("../../engine/e2ee/olm/olmBuild")).configureOlm(
    (await import("../../platform/olm")).olmBuild,
  );
  return {
    ...(await import("../devices/devicesStore")),
    ...(await import("../transfer/transferKeys")),
    ...(await import("./primarySwitchStore")),
    ...(await import("./refreshPrimarySwitch")),
    ...(await import("./switchFlows")),
  };
}

const NONE = ok({ type: "primarySwitchNone" });
const waiting = (transferKey: string | null = null) =>
  ({ type: "primarySwitchPending", switchId: "s", isNewDevice: true, transferKey }) as PrimarySwitchPending;

async function annasPhone() {
  const app = await scriptedPhone({ load });
  await app.signIn();
  return app;
}

// The private key is stored before the call, so the refused first attempt leaves it behind and the
// second derives the same public key from it. "lost" differs from that key and is registered over;
// the third record carries the key itself, and the count stays at 2.
it("registers one key for a switch, also after an answer was lost, and not once the server has it", async () => {
  const app = await annasPhone();
  app.server.on("account.setPrimarySwitchKey", refusal(400, "INTERNAL"), ok(waiting()));
  await expect(app.prepareAsNewDevice(waiting())).rejects.toThrow("400");
  await app.prepareAsNewDevice(waiting("lost"));
  const [first, second] = app.server.calls("account.setPrimarySwitchKey").map(({ data }) => data);
  expect(second).toEqual(first);
  await app.prepareAsNewDevice(waiting((first as { publicKey: string }).publicKey));
  expect(app.server.calls("account.setPrimarySwitchKey")).toHaveLength(2);
});

// Only a 404 means that no history is waiting, so the marker goes and the result is null. The
// other two answers make the run throw, and the marker "s" stays for another attempt.
it.each([
  ["a 404", refusal(404, "NOT_FOUND"), undefined],
  ["a failed call", refusal(400, "INTERNAL"), "s"],
  ["a key that does not open", ok({ wrappedKey: "{}" }), "s"],
])("after %s, the transfer's marker is %s", async (_, answer, marker) => {
  const app = await annasPhone();
  await app.prepareAsNewDevice(waiting());
  app.server.on("account.getTransferDownloadUrl", answer);
  expect(await app.takeTransferIfAny().catch(() => "failed")).toBe(marker ? "failed" : null);
  expect(app.testPlatform.kv.dump()[app.pendingSwitchKey("anna")]).toBe(marker);
});

// The last column counts the requests for a role. In the second row two records say none, yet one
// request is made, although its answer still says "pending".
it.each([
  ["its first record is none", [NONE], 1],
  ["its switch has gone", [ok(waiting()), NONE, NONE], 1],
  ["it still waits, or the read fails", [ok(waiting()), refusal(400, "INTERNAL")], 0],
])("a pending phone asks for its new role as often as needed when %s", async (_, records, refreshes) => {
  const app = await annasPhone();
  app.auth().applyDeviceRole("pending");
  app.server.on("auth.refreshAuthorization", ok({ tokens: { accessToken: "a" }, deviceRole: "pending" }));
  app.server.on("account.getPrimarySwitch", ...records);
  // Each read is awaited before the next, since reads under way at the same time are shared and
  // would use up one record between them.
  for (const _record of records) await app.refreshPrimarySwitch();
  expect(app.server.calls("auth.refreshAuthorization")).toHaveLength(refreshes);
});

it("does not approve in the name of the next user", async () => {
  const app = await annasPhone();
  const build = later();
  archive.built = build.promise;
  // The run stops at the archive, which is held back until the second user has signed in. The
  // approval then goes through the guard of the first stay and fails before it reaches the server.
  const run = app.approveWithTransfer(waiting((await app.createTransferKeyPair()).publicKey));
  await app.signIn("boris");
  build.resolve();
  await expect(run).rejects.toMatchObject({ code: "STAY_OVER" });
  expect(app.server.calls("account.approvePrimarySwitch")).toEqual([]);
});

it("shares the reads of the switch and of the devices, and drops those from before a sign-out", async () => {
  const app = await annasPhone();
  const [record, devices] = [later<ScriptedAnswer>(), later<ScriptedAnswer>()];
  app.server.on("account.getPrimarySwitch", record.promise);
  app.server.on("account.getAuthorizations", devices.promise);
  const reads = [app.refreshPrimarySwitch(), app.refreshPrimarySwitch()];
  // The stay ends while both answers are still out, so that they arrive for a user who has left
  // and must not fill the stores.
  app.endStay();
  record.resolve(ok(waiting()));
  devices.resolve(ok([{ deviceId: "d" }]));
  await Promise.all(reads);

  expect(app.server.calls("account.getPrimarySwitch")).toHaveLength(1);
  expect(app.server.calls("account.getAuthorizations")).toHaveLength(1);
  expect(app.usePrimarySwitchStore.getState().state).toBeNull();
  expect(app.useDevicesStore.getState()).toMatchObject({ items: [], loaded: false });
});
