/*
 * Checks the moods' plain rules without rendering anything: the lookup of kinds, the satellite's
 * size, and the two state machines behind the swap and the playback. Each machine is tested by
 * folding a list of events over its initial state.
 */
import { describe, expect, it } from "vitest";
import { moodBadgeLayout } from "./badgeLayout";
import { moodActivateHours, moodKindOf } from "./kinds";
import { MOOD_PLAYBACK_INITIAL, type MoodPlaybackEvent, nextMoodPlayback } from "./playback";
import { MOOD_SWAP_INITIAL, type MoodSwapEvent, nextMoodSwap } from "./swap";

describe("moods", () => {
  it("have an illustration, except the user's own pose", () => {
    // An unknown code and null both find no kind, so there is no sticker value to read.
    const stickers = ["wink", "custom", "smug", null].map((code) => moodKindOf(code)?.sticker);
    expect(stickers).toEqual([true, false, undefined, undefined]);
  });

  it("last no longer than the server allows", () => {
    expect([24, 10, 3].map(moodActivateHours)).toEqual([[4, 8, 24], [4, 8], []]);
  });

  // An avatar of 35 is just under the minimum and gets no layout. For 36, 16.56 rounds to 17 and
  // 2.88 to 3. For 96, 44.16 rounds to 44 and 7.68 to 8.
  it.each([
    [35, undefined],
    [36, { size: 17, left: -3, bottom: -3 }],
    [96, { size: 44, left: -8, bottom: -8 }],
  ])("size their satellite for an avatar of %d", (width, satellite) => {
    expect(moodBadgeLayout(width)?.satellite).toEqual(satellite);
  });
});

describe("the swap", () => {
  const stateAfter = (events: MoodSwapEvent[]) => events.reduce(nextMoodSwap, MOOD_SWAP_INITIAL);

  it("is sent back by a tap, and counts its runs", () => {
    expect(stateAfter(["trigger", "grown", "trigger", "returned"])).toEqual({ phase: "rest", run: 1 });
  });

  it.each<[MoodSwapEvent[], MoodSwapEvent]>([
    [[], "returned"],
    [["trigger"], "trigger"],
    [["trigger", "grown", "playbackDone"], "trigger"],
  ])("after %j ignores %s", (events, ignored) => {
    const state = stateAfter(events);
    // Compares by identity, because an ignored event must give back the very same state object.
    // The last case is a tap while the window is already returning.
    expect(nextMoodSwap(state, ignored)).toBe(state);
  });
});

describe("the playback", () => {
  const stateAfter = (events: MoodPlaybackEvent[]) => events.reduce(nextMoodPlayback, MOOD_PLAYBACK_INITIAL);

  // The last two cases differ in what is remembered. A stop keeps the video ready, so the next
  // start fades in straight after the hold, while a lost video has to be waited for again.
  it.each<[MoodPlaybackEvent[], string]>([
    [["start", "videoReady"], "holding"],
    [["start", "videoReady", "holdElapsed"], "fadingIn"],
    [["start", "holdElapsed"], "waiting"],
    [["start", "holdElapsed", "videoReady", "fadeInDone"], "playing"],
    [["start", "holdElapsed", "videoReady", "ended"], "fadingOut"],
    [["videoReady", "start", "stop", "start", "holdElapsed"], "fadingIn"],
    [["videoReady", "start", "videoLost", "start", "holdElapsed"], "waiting"],
  ])("after %j is %s", (events, phase) => {
    expect(stateAfter(events).phase).toBe(phase);
  });

  // Timers and player events can arrive after the play is over. They must give the same object,
  // since a new one would start timers again.
  it.each<MoodPlaybackEvent>(["stop", "videoLost", "holdElapsed", "fadeInDone", "ended", "fadeOutDone"])(
    "ignores a late %s when idle",
    (event) => expect(stateAfter([event])).toBe(MOOD_PLAYBACK_INITIAL),
  );
});
