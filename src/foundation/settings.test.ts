/*
 * Checks the two ways in which a stored setting comes to be shown: in the batch that is read at
 * the app's start, and in a read of its own when `keepSetting` is called after that start.
 */
import { expect, it } from "vitest";
import { getItem, setItem } from "../platform/keyValueStore";
import { keepSetting, readSettings } from "./settings";

/**
 * Before a read the setting holds no string, which is why `known` begins as "default" below.
 */
const parse = (stored: unknown) => (typeof stored === "string" ? stored : "default");

it("shows what is stored at the start, and of a setting whose code comes later as soon as it is there", async () => {
  await setItem("early", "plain text of an earlier version");
  await setItem("late", '"stored"');
  const shown: string[] = [];
  const show = (value: string) => shown.push(value);

  const early = keepSetting("early", parse, show);
  expect([early.known, shown]).toEqual(["default", []]);
  await readSettings();
  expect(shown).toEqual(["plain text of an earlier version"]);

  const late = keepSetting("late", parse, show);
  await expect.poll(() => late.known).toBe("stored");
  await early.change(() => "chosen");
  expect(await getItem("early")).toBe('"chosen"');
});
