/*
 * Checks that waiting password hashes leave threads free for file reads, and that a late sign-in
 * overtakes those queued before it.
 */
import { readFile } from "node:fs/promises";
import { expect, it } from "vitest";
import { DEFAULT_GUARDS } from "../settings";
import { slowHash } from "./secrets";

it("pages and photos need not wait for the passwords of many who sign in at once", async () => {
  let done = 0;
  const hashes = Array.from({ length: 12 }, async () => {
    await slowHash("wrong horse", DEFAULT_GUARDS.hashCost);
    done++;
  });
  await readFile("package.json");
  // Two of the twelve run at once, so few are through yet.
  expect(done).toBeLessThan(6);
  // Nor need whoever signs in after them.
  await slowHash("correct horse", DEFAULT_GUARDS.hashCost);
  expect(done).toBeLessThan(10);
  await Promise.all(hashes);
  expect(done).toBe(12);
});
