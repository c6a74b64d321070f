/*
 * Checks that a sealed store already in use makes and saves a new key once the old one has
 * vanished, by opening a second store over the same maps.
 */
import { expect, it } from "vitest";
import { memoryStore } from "./recordStore";
import { sealedStore } from "./sealedStore";

it("can read after a restart what it stored after the user had cleared the site's data", async () => {
  const stores = new Map<string, Map<string, never>>();
  function openStore<T>(name: string) {
    return memoryStore<T>(() => stores.get(name) ?? stores.set(name, new Map<string, never>()).get(name)!);
  }
  const running = sealedStore<string>("secrets", openStore);
  await running.set([["token", "old"]]);
  await running.get(["token"]);

  // This drops the map of keys along with the map of values.
  stores.clear();
  await running.set([["token", "new"]]);

  expect(await running.get(["token"])).toEqual(["new"]);
  expect(await sealedStore<string>("secrets", openStore).get(["token"])).toEqual(["new"]);
});
