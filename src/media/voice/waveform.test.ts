/*
 * Fixes the waveform arithmetic with worked numbers, from averaging and scaling to the substitute
 * bars.
 */
import { expect, it } from "vitest";
import { meteringToWave, normalizeWave, pseudoWaveform, resampleWave } from "./waveform";

// Five values in two bars are cut at floor(5 / 2) = 2, which averages 1, 2 and then 3, 4, 5.
it.each([
  ["more values than bars", [1, 2, 3, 4, 5], 2, [1.5, 4]],
  ["fewer values than bars", [1, 2, 3], 5, [1, 1, 2, 2, 3]],
  ["no values", [], 3, []],
  ["no bars", [1], -1, []],
])("resamples %s", (_, values, bars, expected) => {
  expect(resampleWave(values, bars)).toEqual(expected);
});

it("makes the loudest bar 1, but leaves silence flat", () => {
  expect(normalizeWave([-1, 2, 1])).toEqual([0, 1, 0.5]);
  // The level 10 is capped to amplitude 1. The bars average to 0.1, 0.505 and about 0.7506, and
  // are then divided by the last.
  expect(meteringToWave([-20, -40, 0, -6, 10], 3).map((bar) => bar.toFixed(4))).toEqual([
    "0.1332",
    "0.6728",
    "1.0000",
  ]);
  expect(meteringToWave([-160, -160], 2)).toEqual([0, 0]);
});

it("draws the substitute bars that every other client draws", () => {
  expect(pseudoWaveform("abc", 4)).toEqual([
    0.6329573658248409, 0.5567420130223035, 0.5003599416092037, 0.7334855641098692,
  ]);
});
