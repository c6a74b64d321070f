/*
 * Checks the mute line under a chat's title, from the end of the mute to the finished text, at
 * both edges: a mute that ends now, and the moment from which it reads as forever.
 */
import { expect, it } from "vitest";
import { muteUntilFor, withMuteLine } from "./mute";

/**
 * Months count from zero, so 4 is May, and two days later is the expected 12 мая.
 */
const NOON = new Date(2026, 4, 10, 12, 0).getTime();

it.each([
  ["no mute", undefined, /^в сети$/],
  ["a mute that ends just now", NOON, /^в сети$/],
  ["an hour", muteUntilFor("hour", NOON), /^в сети · Без звука до 13:00$/],
  ["eight hours", muteUntilFor("eightHours", NOON), /до 20:00$/],
  ["two days", muteUntilFor("twoDays", NOON), /до 12 мая/],
  ["the first moment that reads as forever", Date.UTC(2099, 0, 1), /· Без звука навсегда$/],
  ["the second before it", Date.UTC(2099, 0, 1) - 1000, /· Без звука до /],
])("a subtitle tells of %s", (_, until, line) => {
  expect(withMuteLine("в сети", until, NOON)).toMatch(line);
});
