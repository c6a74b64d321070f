/*
 * Checks the live location rules, the distance and wording helpers and the plain form of a
 * position against fixed values. The clock is passed in as a number, so no timers are faked. Most
 * tables sit on both sides of a limit, and changing a constant in the rules means changing the
 * rows here.
 */
import { describe, expect, it } from "vitest";
import { setLanguage } from "../../foundation/i18n/translate";
import { distanceMeters, formatDistance } from "../geoPoint";
import type { LiveSessionShare } from "./liveSession";
import { applyPointDecision, keyRequestTarget, liveUserIds, shouldSendLiveFix, splitMarkers } from "./rules";
import { decodeSnapshotPlain, encodeSnapshotPlain } from "./snapshots";
import { barText, liveNamesText } from "./wording";

// The expected texts below are English, so the language is set before any test runs.
setLanguage("en");

function share(userId: string, rest: Partial<LiveSessionShare> = {}): LiveSessionShare {
  return { userId, deviceId: `${userId}-phone`, until: 61_000, updatedAt: null, snapshot: null, ...rest };
}
const at = (lat: number) => ({ lat, lon: 0, accuracy: 1, ts: 0 });

it("measures across the date line and writes a comma in English too", () => {
  // One degree along the equator is about 111 km; a plain difference of the longitudes would give
  // 359 degrees instead.
  expect(distanceMeters({ lat: 0, lon: 179.5 }, { lat: 0, lon: -179.5 })).toBeCloseTo(111_195, 0);
  expect([999, 1000, 9960, 12_400].map(formatDistance)).toEqual(["999 m", "1,0 km", "10,0 km", "12 km"]);
});

// At the equator 0.0002° is about 22 m and 0.0003° about 33 m, on either side of the 25 m minimum.
// The first row moves over a kilometre but comes too early, and the last has not moved but reaches
// the keepalive.
it.each([
  [10_000, 0.01, false],
  [15_000, 0.0002, false],
  [15_000, 0.0003, true],
  [119_999, 0, false],
  [120_000, 0, true],
])("a fix %i ms and %f° after the last is posted: %s", (ts, lat, isPosted) => {
  expect(shouldSendLiveFix({ point: at(0), ts: 0 }, { point: at(lat), ts })).toBe(isPosted);
});

// Each change is laid over a valid point for b. The third row matches no share either, so it
// proves that the own device is checked first. An equal time is stale, and so is NaN, even against
// a share that has no time yet.
it.each([
  [{}, { kind: "apply", shareIndex: 1 }],
  [{ sessionId: "old" }, { reason: "otherSession" }],
  [{ userId: "nobody", deviceId: "here" }, { reason: "mine" }],
  [{ deviceId: "b-tablet" }, { reason: "unknownShare" }],
  [{ updatedAt: 1000 }, { reason: "stale" }],
  [{ userId: "a", deviceId: "a-phone", updatedAt: Number.NaN }, { reason: "stale" }],
])("decides on the point %j", (change, decision) => {
  const session = {
    sessionId: "s",
    keyMissing: false,
    shares: [share("a"), share("b", { updatedAt: 1000 })],
  };
  const point = {
    sessionId: "s",
    userId: "b",
    deviceId: "b-phone",
    updatedAt: 2000,
    ...change,
  };
  expect(applyPointDecision(session, point, "here")).toMatchObject(decision);
});

it("asks the other user who posted last for the key, and names the user last", () => {
  // The user's own 9 is the newest but is left out. The tie between b and c at 5 goes to b, which
  // comes first in the list.
  const shares = [
    share("me", { updatedAt: 9 }),
    share("a"),
    share("b", { updatedAt: 5 }),
    share("c", { updatedAt: 5 }),
  ];
  expect(keyRequestTarget(shares, "me")?.userId).toBe("b");
  expect(liveUserIds(shares, "me")).toEqual(["a", "b", "c", "me"]);
  expect(liveNamesText(["a", "b", "c"], (id) => id)).toBe("a, b and 1 more");
});

it("gives the avatars to the own shares and the nearest others", () => {
  const shares = [
    share("far", { snapshot: at(9) }),
    share("me", { snapshot: at(0) }),
    share("near", { snapshot: at(1) }),
    share("unplaced"),
  ];
  // With a limit of 2, the own share leaves room for one other, the near one. The share without a
  // snapshot appears in neither list.
  expect(splitMarkers(shares, { userId: "me" }, 2)).toEqual({
    avatars: [shares[2], shares[1]],
    clustered: [shares[0]],
  });
  // The given point takes precedence over the own share at 0: from 8, far is one degree away and
  // near is seven, so near is clustered.
  expect(splitMarkers(shares, { userId: "me", point: at(8) }, 2).clustered).toEqual([shares[2]]);
});

const tablet = share("me", { deviceId: "tablet" });

// At time 0 the default end of 61 seconds reads as 2 minutes, so a started minute counts as whole.
// The tablet belongs to the same user but is another device, so no stop is offered for it here.
it.each([
  [[share("me")], "You are sharing your location · 2 min left", "stop"],
  [[share("a"), share("me")], "You and 1 more", "stop"],
  [[tablet], "You’re sharing from another device", "none"],
  [[share("a", { until: 0 })], "", "hidden"],
  [[share("a")], "a is sharing location", "join"],
  [[share("a"), tablet, share("b")], "a and 1 more", "none"],
])("words the bar (%#)", (shares, text, action) => {
  expect(barText(shares, { userId: "me", deviceId: "me-phone" }, (id) => id, 0)).toMatchObject({
    text,
    action,
  });
});

describe("a position's plain form", () => {
  it("is rounded, and keeps a heading of 0", () => {
    const text = encodeSnapshotPlain({ lat: 55.7558261, lon: 1, accuracy: 12.5, heading: 0, ts: 7 });
    expect(text).toBe('{"lat":55.755826,"lon":1,"accuracy":13,"heading":0,"ts":7}');
    expect(decodeSnapshotPlain(text)?.heading).toBe(0);
  });

  // In order: a latitude beyond 90, a missing time, valid JSON that is no object, and broken JSON.
  // All give null instead of throwing.
  it.each(['{"lat":91,"lon":0,"accuracy":1,"ts":1}', '{"lat":1,"lon":0,"accuracy":1}', "null", "{"])(
    "is not %s",
    (text) => {
      expect(decodeSnapshotPlain(text)).toBeNull();
    },
  );
});
