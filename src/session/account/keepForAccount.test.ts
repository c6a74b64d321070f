/*
 * Checks that a value kept per account stays with that account and ends with its stay. The first
 * test runs on the storage of the test platform, the second on hand-made places whose read is held
 * back and whose write fails. Both move between accounts through signIn and signOut, which change
 * the account scope and the stay together.
 */
import { beforeEach, expect, it, vi } from "vitest";
import { later } from "../../../tests/support/scriptedPhone";
import { testPlatform } from "../../platform/testing";
import { clearActiveAccount, setActiveAccount } from "./accountScope";
import { accountItem, keepForAccount } from "./keepForAccount";
import { beginStay, endStay } from "./stay";

const parseList = (stored: unknown): string[] => (Array.isArray(stored) ? stored : []);
const add = (item: string) => (list: string[]) => [...list, item];
const onDisk = () => testPlatform.kv.dump();

async function signIn(accountId: string) {
  await setActiveAccount(accountId);
  beginStay(accountId);
}

async function signOut() {
  endStay();
  await clearActiveAccount();
}

beforeEach(async () => {
  testPlatform.reset();
  await signOut();
  vi.spyOn(console, "warn").mockImplementation(() => {});
});

it("gives each account its own value, and neither stores nor shows one while nobody is signed in", async () => {
  const show = vi.fn();
  const list = keepForAccount(accountItem("callHistory"), parseList, show);
  for (const accountId of ["anna", "boris", "anna"]) {
    await signIn(accountId);
    await list().change(add(accountId));
    await signOut();
    await expect(list().change(add("nobody"))).rejects.toThrow();
  }
  // Anna's second stay starts from what her first one stored, hence her name twice. The rejected
  // changes have left no item behind.
  expect(onDisk()).toEqual({ "callHistory.anna": '["anna","anna"]', "callHistory.boris": '["boris"]' });
  expect(show.mock.calls.flat(2)).not.toContain("nobody");
});

it("neither shows a late read to the next account, nor repeats a failed write after the sign-out", async () => {
  vi.useFakeTimers();
  const text = later<string>();
  const write = vi.fn(async () => Promise.reject(new Error("disk full")));
  const show = vi.fn();
  const slow = keepForAccount({ name: "slow", read: () => text.promise, write }, parseList, show);
  const full = keepForAccount({ name: "full", read: async () => null, write }, parseList, vi.fn());

  await signIn("anna");
  const read = slow().read();
  await expect(full().change(add("secret"))).rejects.toThrow("disk full");
  await signOut();
  await signIn("boris");
  // Anna's read gets its text only now, with boris signed in, so it must fail instead of reaching
  // show.
  text.resolve('["secret"]');
  await expect(read).rejects.toThrow();
  // Gives a retry of the failed write 100 seconds of fake time to appear.
  await vi.advanceTimersByTimeAsync(100_000);
  expect(show).not.toHaveBeenCalled();
  expect(write).toHaveBeenCalledOnce();
  vi.useRealTimers();
});
