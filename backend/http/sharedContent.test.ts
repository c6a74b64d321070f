/*
 * Checks sharedContent with a queue of one failing and one good read: a third read would reject,
 * so the two calls made together pass only by sharing one.
 */
import { expect, it } from "vitest";
import { sharedContent } from "./sharedContent";

it("reads again after a failure, and once for all who ask at the same time", async () => {
  const answers = [Promise.reject(new Error("too many open files")), Promise.resolve(Buffer.from("script"))];
  const ask = () => sharedContent("script", () => answers.shift() ?? Promise.reject(new Error("read twice")));
  await expect(ask()).rejects.toThrow("too many open files");
  const [one, other] = await Promise.all([ask(), ask()]);
  expect(one).toBe(other);
});
