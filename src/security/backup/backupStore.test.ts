import { expect, it } from "vitest";
import { setItem } from "../../platform/keyValueStore";
import { testPlatform } from "../../platform/testing";
import { backupSettingsKeyFor } from "../../session/account/accountScope";
import { beginStay, currentStay } from "../../session/account/stay";
import { backupStoreOf } from "./backupStore";

it("forgets no setting when the storage fails for a moment", async () => {
  const key = backupSettingsKeyFor("anna");
  await setItem(key, JSON.stringify({ autoEnabled: false, freshStartAt: 5 }));
  beginStay("anna");

  testPlatform.kv.fail(new Error("I/O error"));
  await backupStoreOf(currentStay()).catch(() => undefined);
  testPlatform.kv.fail(null);
  const store = await backupStoreOf(currentStay());
  await store()?.update({ lastSuccessAt: 9 });
  expect(JSON.parse(testPlatform.kv.dump()[key] ?? "")).toMatchObject({
    autoEnabled: false,
    freshStartAt: 5,
  });
});
