/*
 * Checks that overlapping marks resolve to the more specific name, that a lone system stands
 * without a browser, and that unrecognised text is cut to 60 characters.
 */
import { expect, it } from "vitest";
import { shortUserAgent } from "./userAgent";

it.each([
  ["(iPhone; CPU iPhone OS 17_0 like Mac OS X) Safari/604.1", "Safari · iOS"],
  ["(Macintosh; Intel Mac OS X 10_15_7) Chrome/120 Safari/537.36", "Chrome · macOS"],
  ["(Windows NT 10.0) Chrome/120 Safari/537.36 Edg/120", "Edge · Windows"],
  ["(Linux; Android 14)", "Android"],
  ["x".repeat(100), "x".repeat(60)],
  ["", null],
])("shortens %s", (userAgent, short) => {
  expect(shortUserAgent(userAgent)).toBe(short);
});
