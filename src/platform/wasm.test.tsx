import { expect, it } from "vitest";
import { openDatabase } from "./database";
import { olmBuild } from "./olm";

// Both libraries guess their surroundings, and a component test shows them a window inside Node.

it("opens a database beside a page", async () => {
  const db = await openDatabase({ name: "a.db", key: "0".repeat(64) });
  expect((await db.execute("SELECT 1 AS one")).rows).toEqual([{ one: 1 }]);
});

it("starts olm beside a page, and leaves the process's error handling alone", async () => {
  const handlers = process.listeners("unhandledRejection");
  await olmBuild.init();
  const account = new olmBuild.Account();
  account.create();
  expect(JSON.parse(account.identity_keys())).toHaveProperty("ed25519");
  expect(process.listeners("unhandledRejection")).toEqual(handlers);
});
