/*
 * Checks `formatBytes` at its edges; rounding follows the choice of unit, so 1023.6 reads "1024
 * B".
 */
import { expect, it } from "vitest";
import { formatBytes } from "./bytes";

it.each([
  [Number.NaN, "0 B"],
  [-1, "0 B"],
  [1023.6, "1024 B"],
  [1536, "1.5 KB"],
  [2 ** 20 - 1, "1024.0 KB"],
  [2 ** 30, "1.0 GB"],
  [2 ** 51, "2048.0 TB"],
])("%d bytes read %s", (bytes, text) => {
  expect(formatBytes(bytes)).toBe(text);
});
