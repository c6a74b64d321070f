/*
 * Pins the colour helpers to exact results, with hex strings in upper case and hues in whole
 * degrees.
 */
import { expect, it } from "vitest";
import { contrastColor, HUE_STOPS, hexToHue, hueToHex, mixHex } from "./colors";

it("walks the colour wheel, and wraps around its ends", () => {
  expect(HUE_STOPS).toEqual(["#FF0000", "#FFFF00", "#00FF00", "#00FFFF", "#0000FF", "#FF00FF", "#FF0000"]);
  expect([-60, 30, 390].map(hueToHex)).toEqual(["#FF00FF", "#FF8000", "#FF8000"]);
  for (let hue = 0; hue < 360; hue++) expect(hexToHue(hueToHex(hue))).toBe(hue);
});

// #FF0001 lies at about 359.76 degrees, which rounds to 360 and has to wrap to 0.
it.each([
  ["#ff453a", 3],
  ["#808080", 0],
  ["#FF0001", 0],
  ["red", 0],
])("finds the hue of %s at %i", (hex, hue) => {
  expect(hexToHue(hex)).toBe(hue);
});

it("mixes two colours, and stays a colour beyond them", () => {
  expect(mixHex("#FF453A", "#FFFFFF", 0.7)).toBe("#FFC7C4");
  // With t at 3 the channels come to 509, -256 and 128, and are clamped to FF, 00 and 80.
  expect(mixHex("#808080", "#FF0080", 3)).toBe("#FF0080");
});

it.each([
  ["#30D5C8", "#000000"],
  ["#0A84FF", "#FFFFFF"],
  ["#00F", "#000000"],
])("writes on %s in %s", (hex, contrast) => {
  expect(contrastColor(hex)).toBe(contrast);
});
