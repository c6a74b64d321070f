/*
 * Runs the settings store against a key-value storage that fails first on reading and then on
 * writing, and checks that the stored choices survive both.
 */
import { expect, it, vi } from "vitest";
import { setItem } from "../../platform/keyValueStore";
import { testPlatform } from "../../platform/testing";
import { backupSettingsKeyFor, setActiveAccount } from "../../session/account/accountScope";
import { beginStay, currentStay } from "../../session/account/stay";
import { backupStoreOf } from "./backupStore";

it("forgets no setting when the storage fails for a moment", async () => {
  const key = backupSettingsKeyFor("anna");
  await setItem(key, JSON.stringify({ autoEnabled: false, freshStartAt: 5 }));
  await setActiveAccount("anna");
  beginStay("anna");
  vi.spyOn(console, "warn").mockReturnValue();

  testPlatform.kv.fail(new Error("I/O error"));
  // Defaults in place of this rejection would turn autoEnabled from false to true.
  await expect(backupStoreOf(currentStay())).rejects.toThrow();
  testPlatform.kv.fail(null);
  const store = await backupStoreOf(currentStay());
  expect(store()).toMatchObject({ autoEnabled: false, freshStartAt: 5 });

  testPlatform.kv.fail(new Error("disk full"));
  await store()?.update({ lastSuccessAt: 9 });
  testPlatform.kv.fail(null);
  // Nothing calls the store again, so the value 9 has to arrive by a later write of its own,
  // within three seconds.
  await expect
    .poll(() => JSON.parse(testPlatform.kv.dump()[key] ?? ""), { timeout: 3000 })
    .toMatchObject({ autoEnabled: false, freshStartAt: 5, lastSuccessAt: 9 });
});
