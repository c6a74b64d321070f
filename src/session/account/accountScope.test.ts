/*
 * Checks that a sign-in which ends during the first read of the stored account is not overwritten
 * by that read.
 */
import { expect, it, vi } from "vitest";
import { later } from "../../../tests/support/scriptedPhone";
import * as keyValueStore from "../../platform/keyValueStore";
import { ensureAccountScope, getActiveAccount, setActiveAccount } from "./accountScope";

it("keeps the account that signed in during a slow first read", async () => {
  const stored = later<string>();
  vi.spyOn(keyValueStore, "getItem").mockReturnValueOnce(stored.promise);
  const firstRead = ensureAccountScope();
  await setActiveAccount("boris");
  // The old value arrives last, and both results must still be boris.
  stored.resolve("anna");
  expect([await firstRead, getActiveAccount()]).toEqual(["boris", "boris"]);
});
