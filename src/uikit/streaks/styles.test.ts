/*
 * Pins down how style codes become something the app can draw, and who may change a style. The
 * helpers are pure, so the cases pass literals straight in and compare the answers.
 */
import { describe, expect, it } from "vitest";
import { DRAWABLE_STYLES } from "../../wire/constants";
import { canEditStreakStyle, groupStyles, resolveStyle, selectableStyles } from "./styles";

describe("streak styles", () => {
  // `pet_owl_m` has the form of a pet's code, yet only membership in `DRAWABLE_STYLES` counts, so
  // it falls back like the empty and the absent code.
  it("shows the ring for what it cannot draw", () => {
    expect(["fire", "pet_owl_m", "", undefined].map(resolveStyle)).toEqual(["fire", "ring", "ring", "ring"]);
  });

  it("offers what it can draw, in the server's order", () => {
    expect(selectableStyles(["orbit", "comet", "ring", "fire"])).toEqual(["orbit", "ring", "fire"]);
  });

  it("sorts the pets into their rows, and one that fits neither into none", () => {
    // Fifteen codes go in and fourteen come out: `pet_owl` has the pet prefix, so it is not plain,
    // but ends in neither `_m` nor `_f`.
    const { plain, male, female } = groupStyles([...DRAWABLE_STYLES, "pet_owl"]);
    expect([plain.length, male.length, female]).toEqual([7, 4, ["pet_cat_f", "pet_bunny_f", "pet_fox_f"]]);
  });

  const members = [
    { userId: "anna", displayName: "Anna", role: "admin" as const },
    { userId: "boris", displayName: "Boris", role: "member" as const },
  ];
  it.each([
    ["anybody in a direct chat", { type: "direct" }, "boris", true],
    ["a group's admin", { type: "group", members }, "anna", true],
    ["a group's member", { type: "group", members }, "boris", false],
    ["a group whose members are not known", { type: "group" }, "anna", false],
    ["no conversation", undefined, "anna", false],
  ] as const)("decides who may change the style: %s", (_, conversation, userId, may) => {
    expect(canEditStreakStyle(conversation, userId)).toBe(may);
  });
});
