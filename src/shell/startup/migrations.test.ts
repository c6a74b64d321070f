/*
 * Checks the ledger of applied migrations against the in-memory key-value store: what is run, what
 * is skipped, and what is written back.
 */
import { beforeEach, expect, it, vi } from "vitest";
import { setItem } from "../../platform/keyValueStore";
import { testPlatform } from "../../platform/testing";
import { runMigrations } from "./migrations";

beforeEach(() => testPlatform.reset());

const migration = (id: string) => ({ id, run: vi.fn(async () => {}) });

it("applies each migration once, goes on after a failed one, and tries that one again", async () => {
  const [first, second] = [migration("first"), migration("second")];
  first.run.mockRejectedValueOnce(new Error("disk full"));

  // At the first start "first" fails and "second" is recorded. At the second start "first"
  // succeeds and is appended, hence its later place. The third start runs neither.
  for (let start = 0; start < 3; start++) await runMigrations([first, second]);

  expect(first.run).toHaveBeenCalledTimes(2);
  expect(second.run).toHaveBeenCalledOnce();
  expect(testPlatform.kv.dump().localMigrations).toBe('["second","first"]');
});

// Broken JSON, a string instead of an array, and an array with a number in it.
it.each(['["first"', '"first"', '["first", 2]'])("takes the ledger %s for an empty one", async (ledger) => {
  const first = migration("first");
  await setItem("localMigrations", ledger);
  await runMigrations([first]);
  expect(first.run).toHaveBeenCalledOnce();
});

it("runs nothing when the ledger cannot be read", async () => {
  const first = migration("first");
  testPlatform.kv.fail(new Error("storage is gone"));
  // An unreadable ledger must reject rather than count as empty, or applied migrations would run
  // again.
  await expect(runMigrations([first])).rejects.toThrow("storage is gone");
  expect(first.run).not.toHaveBeenCalled();
});
