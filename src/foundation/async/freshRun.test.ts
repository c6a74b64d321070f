/*
 * Checks that callers who arrive during a run share one later run, which sees what changed in
 * between.
 */
import { expect, it } from "vitest";
import { freshRun } from "./freshRun";

it("lets all who call during a run see what was there when they called", async () => {
  const shelf = ["one"];
  const look = freshRun(async () => {
    const seen = [...shelf];
    await Promise.resolve();
    return seen;
  });
  const early = look();
  // Lets the first run begin and copy the shelf before "two" is added.
  await Promise.resolve();
  shelf.push("two");
  const [first, second, third] = await Promise.all([early, look(), look()]);
  expect([first, second]).toEqual([["one"], ["one", "two"]]);
  expect(third).toBe(second);
});
