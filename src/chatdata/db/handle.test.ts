/*
 * Runs the opening, closing and deletion of the account database against the test platform, with
 * keys in its credential store. The handle module keeps one pending open for the whole process, so
 * tests that need a fresh open close the database first, and a value written before and read after
 * shows whether file and key still match.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import { later } from "../../../tests/support/scriptedPhone";
import { setCredential } from "../../platform/credentialStore";
import * as database from "../../platform/database";
import { testPlatform } from "../../platform/testing";
import {
  clearActiveAccount,
  dbKeychainServiceFor,
  setActiveAccount,
} from "../../session/account/accountScope";
import { createWriteChain } from "../writer/writeChain";
import { getKv, setKv } from "./forwarded";
import { chatDbHandle, chatDbLazy, closeDb, deleteDbFor, isMessageSearchReady } from "./handle";
import * as schema from "./schema";

const keyOf = (accountId: string) => testPlatform.credentials.dump()[dbKeychainServiceFor(accountId)];

/**
 * Closing comes first because the handle does not compare accounts: a database left open would go
 * on serving the previous one.
 */
async function switchTo(accountId: string) {
  await closeDb();
  await setActiveAccount(accountId);
}

beforeEach(() => setActiveAccount("anna"));

afterEach(async () => {
  await closeDb();
  testPlatform.reset();
  vi.restoreAllMocks();
});

describe("the active account's database", () => {
  it("is opened once for all callers, with a new key and with search", async () => {
    expect(isMessageSearchReady()).toBe(false);
    const [first, second] = await Promise.all([chatDbHandle(), chatDbHandle()]);

    expect(first).toBe(second);
    expect(isMessageSearchReady()).toBe(true);
    expect(keyOf("anna")).toEqual({
      username: "chatDbKey",
      password: expect.stringMatching(/^[0-9a-f]{64}$/),
    });
  });

  it("belongs to that account alone", async () => {
    await chatDbLazy.inTransaction((db) => db.setKv("owner", "anna"));
    await switchTo("boris");
    expect(await getKv("owner")).toBeNull();
    await switchTo("anna");
    expect(await getKv("owner")).toBe("anna");

    // With the account cleared and the database closed, the next call has to open anew and fails
    // for want of an account.
    await clearActiveAccount();
    await closeDb();
    await expect(getKv("owner")).rejects.toThrow("accountScope: нет активного аккаунта");
  });

  it("is not written to by what had waited for its turn since another account was signed in", async () => {
    vi.spyOn(console, "warn").mockReturnValue();
    const { enqueue } = createWriteChain(chatDbHandle);
    const ahead = later();
    void enqueue("ahead", () => ahead.promise);
    const write = enqueue("late", (db) => db.setKv("owner", "anna"));

    await switchTo("boris");
    ahead.resolve();

    // The write was queued for anna, so it has to fail on her closed database instead of landing
    // in that of boris.
    await expect(write).rejects.toMatchObject({ code: "SQLITE_MISUSE" });
    expect(await getKv("owner")).toBeNull();
  });

  // `closeDb` forgets the pending open before it completes, so the late success must not set the
  // search flag again.
  it("can be closed while it opens", async () => {
    await Promise.all([chatDbHandle(), closeDb()]);
    expect(isMessageSearchReady()).toBe(false);
  });

  // The close lets `setKv` start a second open while the first may still be fetching its key. Were
  // two keys made, the reopening below could find one that does not fit the file.
  it("gets one key, even when two first opens overlap", async () => {
    await Promise.all([chatDbHandle(), closeDb(), setKv("note", "kept")]);
    await closeDb();
    expect(await getKv("note")).toBe("kept");
  });

  // Were the lock taken for a missing key, `getDbKey` would delete the file and the note with it.
  it("waits out a locked credential store without making a new key", async () => {
    await setKv("note", "kept");
    await closeDb();

    testPlatform.credentials.locked = true;
    await expect(getKv("note")).rejects.toMatchObject({ code: "LOCKED" });
    testPlatform.credentials.locked = false;
    expect(await getKv("note")).toBe("kept");
  });

  it("refuses a wrong key and stays intact", async () => {
    await setKv("note", "kept");
    await closeDb();
    const { username, password } = keyOf("anna")!;

    await setCredential(dbKeychainServiceFor("anna"), username, "0".repeat(64));
    await expect(getKv("note")).rejects.toMatchObject({ code: "SQLITE_NOTADB" });
    await setCredential(dbKeychainServiceFor("anna"), username, password);
    expect(await getKv("note")).toBe("kept");
  });

  // The failed open closes its connection and clears the pending promise; otherwise the second
  // call would get the same rejection again.
  it("opens again after a failed migration", async () => {
    vi.spyOn(schema, "migrateChatSchema").mockRejectedValueOnce(new Error("full"));
    await expect(getKv("note")).rejects.toThrow("full");
    expect(await getKv("note")).toBeNull();
  });

  it("is deleted with its key, but not even closed for an account that has none", async () => {
    await setKv("note", "kept");
    await deleteDbFor("boris");
    // `closeDb` would have cleared this flag, so true means that anna's database was left open.
    expect(isMessageSearchReady()).toBe(true);

    await deleteDbFor("anna");
    expect(keyOf("anna")).toBeUndefined();
    expect(await getKv("note")).toBeNull();
  });

  it("starts anew after a deletion that took the key and left the file", async () => {
    await setKv("note", "gone");
    vi.spyOn(console, "warn").mockImplementation(() => undefined);
    // Only the first deletion fails. The next open finds no key, deletes the leftover file and
    // then creates a new key, so the old note is gone.
    vi.spyOn(database, "deleteDatabase").mockRejectedValueOnce(new Error("busy"));

    await deleteDbFor("anna");

    expect(keyOf("anna")).toBeUndefined();
    expect(await getKv("note")).toBeNull();
  });
});
