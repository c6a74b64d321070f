/*
 * Exercises the backup calls as a client would, from the upload of an archive to the PIN that
 * guards its wrapped keys. Alice signs up anew before each test. The helpers follow the order the
 * server demands: ask for an upload URL, put the bytes there, then save the version under the same
 * id and size. Refusals are compared by their error codes, and the clock is shifted where a time
 * limit matters.
 */
import { beforeEach, expect, it } from "vitest";
import { addTablet, backendPerTest, type Person, signUp } from "../../tests/support/wireClient";
import { DAY_MS } from "../core/time";

const backend = backendPerTest();
const WRAPS = { iv: "i", sha256: "s", wrappedByCloud: "c", wrappedByRecovery: "r", wrappedRecoveryKey: "k" };
let alice: Person;

beforeEach(async () => {
  alice = await signUp(backend, "alice");
});

/**
 * Turns a refusal into its code and a success into "ok", so that several calls can be awaited
 * together without the first refusal hiding the rest.
 */
const refusalOf = (call: Promise<unknown>) => call.then(() => "ok").catch(({ error }) => error);
/**
 * The size must equal the number of bytes uploaded. The default of 3 fits "abc", which is why the
 * bodies in these tests are three characters long.
 */
const save = (who: Person, backupId: string, size = 3) =>
  who.call("backup.saveBackup", { backupId, size, formatVersion: 1, ...WRAPS });

async function upload(body = "abc"): Promise<string> {
  const { backupId, uploadUrl } = await alice.call("backup.getUploadUrl", { size: body.length });
  await fetch(uploadUrl, { method: "PUT", body, headers: { connection: "close" } });
  return backupId;
}

async function backUp(body?: string): Promise<string> {
  const backupId = await upload(body);
  await save(alice, backupId);
  return backupId;
}

/**
 * Rewraps this one version only, so it succeeds just while the account holds no other.
 */
function protect(backupId: string, currentPin?: string) {
  const versions = [{ backupId, wrappedByCloud: "new" }];
  const backup = { proof: "right", secret: "half", versions, wrappedRecoveryKey: "new" };
  return alice.call("account.setPin", { pin: "1234", currentPin, backup });
}

it("keeps the three newest versions through a restart and the passing of a day", async () => {
  // Four saves meet room for three, so "one" falls out and `kept` holds "two", "3rd" and "4th",
  // oldest first.
  const [dropped, ...kept] = [
    await backUp("one"),
    await backUp("two"),
    await backUp("3rd"),
    await backUp("4th"),
  ];
  // A repeated save finds the version already there, and must neither list it twice nor push out
  // an older one.
  await save(alice, kept[2]!);
  // An upload that was never saved lives for one day. Two days show that saving has lifted that
  // limit.
  await backend.shiftClock(2 * DAY_MS);
  await backend.shiftClock(0);
  await backend.restart();

  // This deletes "4th", the newest, and answers with the two that remain, newest first.
  const left = await alice.call("backup.deleteBackup");
  expect(left).toMatchObject({ versions: [{ backupId: kept[1] }, { backupId: kept[0] }] });
  const { downloadUrl } = await alice.call("backup.getDownloadUrl", { backupId: kept[0]! });
  expect(await (await fetch(downloadUrl)).text()).toBe("two");
  expect(await refusalOf(alice.call("backup.getDownloadUrl", { backupId: dropped }))).toBe(
    "BACKUP_NOT_FOUND",
  );
});

it("refuses another account's archive, one that has not arrived, and a linked device", async () => {
  const [mallory, tablet] = [await signUp(backend, "mallory"), await addTablet(backend, alice)];
  // The order matters: a new upload drops the unsaved one before it, so the one that stays unsaved
  // comes last.
  const [backupId, unsaved] = [await backUp(), await upload()];
  const calls = [
    mallory.call("backup.getDownloadUrl", { backupId }),
    save(mallory, unsaved),
    save(alice, unsaved, 4),
    tablet.call("backup.getUploadUrl", { size: 1 }),
    tablet.call("backup.deleteBackup"),
    tablet.call("account.setPin", { pin: "1234" }),
  ];
  expect(await Promise.all(calls.map(refusalOf))).toEqual([
    ...Array(3).fill("BACKUP_NOT_FOUND"),
    ...Array(2).fill("BACKUP_PRIMARY_ONLY"),
    "DEVICE_NOT_PRIMARY",
  ]);
});

it("changes neither PIN nor wraps when the wraps leave a version out", async () => {
  // Two versions exist, but the wraps name only the first.
  const first = await backUp();
  await backUp();
  const before = await alice.call("backup.getBackup");
  expect(await refusalOf(protect(first))).toBe("BACKUP_NOT_FOUND");
  expect(await alice.call("backup.getBackup")).toEqual(before);
  expect(await alice.call("account.getPin")).toEqual({ type: "accountPinNone" });
});

it("counts wrong proofs that come at once, and then gives the secret to nobody until the PIN is set anew", async () => {
  const backupId = await backUp();
  await protect(backupId);
  const unlock = (proof: string) => alice.call("backup.unlock", { proof });
  // Five attempts are allowed: the first four wrong proofs are told how many are left, the fifth
  // locks, and the other seven find the lock.
  const refusals = await Promise.all(Array.from({ length: 12 }, (_, n) => refusalOf(unlock(`guess ${n}`))));
  expect(refusals.filter((code) => code === "BACKUP_PIN_INVALID")).toHaveLength(4);
  expect(await refusalOf(unlock("right"))).toBe("BACKUP_PIN_LOCKED");

  await protect(backupId, "1234");
  expect(await unlock("right")).toEqual({ secret: "half" });
});

it("forgets the secret when a reset of the PIN comes due", async () => {
  await protect(await backUp());
  const { authHash } = await alice.call("account.requestPinReset");
  await alice.call("account.confirmPinReset", {
    authHash,
    code: await backend.latestCode("alice@example.com"),
  });
  // Nobody asks while the clock is ahead, so only the timer can have done it.
  await backend.shiftClock(7 * DAY_MS + 1000);
  // Asking for the backups applies a due reset too, so the clock goes back first and the answer
  // can show only what has already happened.
  await backend.shiftClock(0);
  expect(await alice.call("backup.getBackup")).toMatchObject({ pin: { type: "backupPinLocked" } });
  expect(await alice.call("account.getPin")).toEqual({ type: "accountPinNone" });
});
