/*
 * Checks the label given to an unknown value and the single warning for it. Reported pairs are
 * remembered for as long as the module lives, so a new test needs a place or label not used
 * before.
 */
import { expect, it, onTestFinished, vi } from "vitest";
import { unknownVariant, updateRequired, variantLabel } from "./unknownVariant";

it.each([
  [{ type: "x", kind: "y" }, "x"],
  [{ type: 5, kind: "y" }, "y"],
  [{ text: "private" }, "?"],
  ["a".repeat(100), "a".repeat(64)],
  [null, "null"],
])("labels %j as %s", (value, label) => {
  expect(variantLabel(value)).toBe(label);
});

it("warns once for each place and label", () => {
  const warn = vi.spyOn(console, "warn").mockReturnValue();
  onTestFinished(() => warn.mockRestore());

  expect(unknownVariant({ type: "a" }, "updates.update", "skipped")).toBe("skipped");
  unknownVariant({ type: "a", id: 2 }, "updates.update", null);
  unknownVariant({ type: "b" }, "updates.update", null);
  expect(updateRequired({ type: "a" }, "auth.authResult").context).toBe("auth.authResult");

  // Four calls leave three warnings: the second differs from the first only in `id`, which is not
  // part of the key.
  expect(warn.mock.calls.map(([text]) => text.split(" — ")[0])).toEqual([
    "[unknown] updates.update: неизвестный вариант «a»",
    "[unknown] updates.update: неизвестный вариант «b»",
    "[unknown] auth.authResult: неизвестный вариант «a»",
  ]);
});
