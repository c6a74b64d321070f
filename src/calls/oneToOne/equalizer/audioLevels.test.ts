import { expect, it } from "vitest";
import { energyTotals, levelBetween } from "./audioLevels";

it.each([
  ["no new samples", 2, 10, null],
  ["counters that went back", 0.5, 11, null],
  ["silence", 1, 11, 0],
  ["−40 dB", 1.0001, 11, 0.263],
  ["−20 dB", 1.01, 11, 0.789],
  ["a shout", 2, 11, 1],
])("reads %s", (_, energy, duration, expected) => {
  const level = levelBetween({ energy: 1, duration: 10 }, { energy, duration });
  expect(level && Number(level.toFixed(3))).toBe(expected);
});

it("sums the voices that it hears, and skips what is no sound", () => {
  const heard = { type: "inbound-rtp", kind: "audio" };
  const totals = energyTotals([
    { ...heard, totalAudioEnergy: 1, totalSamplesDuration: 12 },
    { ...heard, totalAudioEnergy: 0.5, totalSamplesDuration: 10 },
    { ...heard, totalAudioEnergy: 9 },
    { type: "media-source", kind: "video", totalAudioEnergy: 9, totalSamplesDuration: 9 },
  ]);
  expect(totals).toEqual({ remote: { energy: 1.5, duration: 12 }, local: null });
});
