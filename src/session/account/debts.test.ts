/*
 * Runs the debts against the test platform's storage, with a `tell` that fails on demand. A second
 * `createDebts` under the same key plays the next start of the app, as it knows only what was
 * noted. What counts is which ids are told again and what the storage still holds.
 */
import { beforeEach, expect, it, vi } from "vitest";
import { announceConnection } from "../../foundation/onReturn";
import { testPlatform } from "../../platform/testing";
import { setActiveAccount } from "./accountScope";
import { createDebts } from "./debts";
import { beginStay, endStay } from "./stay";

const offline = new Error("offline");
const refusal = { response: { status: 404 } };

async function signIn(accountId: string): Promise<void> {
  endStay();
  await setActiveAccount(accountId);
  beginStay(accountId);
}

/**
 * Each test gets an account id of its own, so its storage key differs from those of earlier tests.
 */
let accounts = 0;
beforeEach(async () => {
  testPlatform.reset();
  vi.spyOn(console, "warn").mockImplementation(() => undefined);
  await signIn(`account${++accounts}`);
});

it("tells at the next start what the server has not heard, and nothing twice", async () => {
  const tell = vi.fn(async (id: string) => {
    // The 404 settles "refused" just as an answer settles "heard"; only "unheard" stays owed.
    if (id !== "heard") throw id === "refused" ? refusal : offline;
  });
  await createDebts("owedLiveStops", tell).owe(["heard", "refused", "unheard"]);
  expect(tell).toHaveBeenCalledTimes(3);

  const tellLater = vi.fn().mockRejectedValueOnce(offline).mockResolvedValue(undefined);
  const stop = createDebts("owedLiveStops", tellLater).start();
  await expect.poll(() => tellLater.mock.calls).toEqual([["unheard"]]);
  // The first attempt failed, and the returning connection brings the second without another
  // `start`.
  announceConnection();
  await expect.poll(() => tellLater.mock.calls).toEqual([["unheard"], ["unheard"]]);
  await expect.poll(() => testPlatform.kv.dump()[`owedLiveStops.account${accounts}`]).toBe("[]");
  stop();
});

it("notes what is owed before it is told, since the app may be closed meanwhile", async () => {
  let noted: unknown;
  const debts = createDebts("owedLiveStops", async () => {
    // Reads the storage from inside `tell`, when the note must already be there.
    noted = testPlatform.kv.dump()[`owedLiveStops.account${accounts}`];
  });
  await debts.owe(["share"]);
  expect(noted).toBe('["share"]');
});

it("keeps each account's own, and what was taken back is not told", async () => {
  const tell = vi.fn().mockRejectedValue(offline);
  const debts = createDebts("owedLiveStops", tell);
  await debts.owe(["first", "second"]);
  await debts.reconsider((takeBack) => takeBack("first"));
  await signIn("another");
  await debts.owe(["third"]);
  expect(tell.mock.calls.flat()).toEqual(["first", "second", "third"]);

  await signIn(`account${accounts}`);
  tell.mockClear();
  // Owing nothing new still tells everything noted for the account, here just "second".
  await debts.owe([]);
  expect(tell.mock.calls.flat()).toEqual(["second"]);
});

it("keeps what an earlier run has left when the storage fails for a moment, and asks for it again", async () => {
  const noted = () => testPlatform.kv.dump()[`owedLiveStops.account${accounts}`];
  const tell = vi.fn().mockRejectedValue(offline);
  await createDebts("owedLiveStops", tell).owe(["left"]);

  const debts = createDebts("owedLiveStops", tell);
  testPlatform.kv.fail(new Error("I/O error"));
  const stop = debts.start();
  // The read fails, so "meanwhile" is held in memory only and must not overwrite the stored
  // "left".
  await debts.owe(["meanwhile"]);
  testPlatform.kv.fail(null);
  expect(noted()).toBe('["left"]');

  tell.mockClear();
  announceConnection();
  // With the storage back, the earlier ids are read and put before the newer one.
  await expect.poll(() => tell.mock.calls.flat()).toEqual(["left", "meanwhile"]);
  expect(noted()).toBe('["left","meanwhile"]');
  stop();
});
