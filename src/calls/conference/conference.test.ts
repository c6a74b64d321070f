/*
 * Tests how the conference folder reads and drives the kit, without the kit itself. Plain state
 * objects go straight into the selectors, while `stubbornStore` stands in for the store where
 * subscribing or dispatching matters. That store records actions but never applies them, so code
 * that waits for its own change to show up is pushed to its limits.
 */
import { afterEach, describe, expect, it, vi } from "vitest";
import type {
  ConferenceAction,
  ConferenceState,
  ConferenceStore,
  TrackEntry,
} from "../../platform/conference";
import { dispatchSafely, STORE_POLL_MS, subscribeToStore } from "./kitStore";
import { flipCamera } from "./mediaControls";
import { createSnapshotCache, EMPTY_SNAPSHOT, selectLink, selectMic, selectSnapshot } from "./snapshot";
import { syncTrackStreamingStatus } from "./streamingStatus";

/**
 * A `gumPending` of 2 differs from `GUM_PENDING_UNMUTE`, so a device with these defaults does not
 * read as pending.
 */
const READY = { available: true, unmuteBlocked: false, gumPending: 2 };

/**
 * By default a remote, unmuted video whose track reports "active" while the entry holds no
 * `streamingStatus`, so the two start out of step.
 */
function track(changes: Partial<TrackEntry> = {}): TrackEntry {
  const jitsiTrack = {
    getStreamURL: () => null,
    getStreamingStatus: () => "active",
    getCameraFacingMode: () => "user" as const,
    on: vi.fn(),
    off: vi.fn(),
  };
  return { jitsiTrack, local: false, mediaType: "video", muted: false, participantId: "p", ...changes };
}

/** Like the kit, it tells its listeners from inside a dispatch. Unlike it, it never changes. */
function stubbornStore(state: ConferenceState) {
  const listeners = new Set<() => void>();
  const notify = () => listeners.forEach((listener) => listener());
  const dispatched: ConferenceAction[] = [];
  const store: ConferenceStore = {
    getState: () => state,
    // `push` returns the new length, which is at least 1, so `notify` runs after every recorded
    // action.
    dispatch: (action) => dispatched.push(action) && notify(),
    subscribe: (listener) => {
      listeners.add(listener);
      return () => listeners.delete(listener);
    },
  };
  return { store, dispatched, notify };
}

// Restores the clock even when a test that faked it fails halfway.
afterEach(() => void vi.useRealTimers());

describe("the snapshot", () => {
  it.each([
    [{ muted: true }, "off"],
    [{ muted: false, unmuteBlocked: true }, "on"],
    [{ muted: true, unmuteBlocked: true }, "unavailable"],
    [{ muted: false, available: false }, "unavailable"],
    [{ muted: false, available: false, gumPending: 1 }, "pending"],
  ])("reads a microphone of %j as %s", (audio, expected) => {
    // The kit's state has a boolean `muted` for audio and a number for video.
    const media = { audio: { ...READY, ...audio }, video: { ...READY, muted: 0 } };
    expect(selectMic({ "features/base/media": media })).toBe(expected);
  });

  it.each<[ConferenceState, object]>([
    [{ "features/base/connection": { timeEstablished: 1, error: "lost" } }, { server: "fail" }],
    [{ "features/base/conference": { error: "no" } }, { room: "fail" }],
    [{ "features/base/conference": { error: "no", conferenceTimestamp: 1 } }, { room: "ok" }],
    [{ "features/testing": { connectionState: "conference.connectionInterrupted" } }, { ice: "fail" }],
    [
      { "features/base/conference": { dataChannelOpen: false }, "features/base/tracks": [track()] },
      { ice: "ok" },
    ],
  ])("reads the link of %j", (state, stages) => {
    // Stages that a row doesn't name must stay "pending". The rows also fix which sign wins: an
    // error beats an established server, a joined room beats an error, and a remote track beats a
    // closed data channel.
    expect(selectLink(state)).toEqual({ ...EMPTY_SNAPSHOT.link, ...stages });
  });

  it("lists only outputs that it knows", () => {
    const devices = [
      { type: "HDMI", uid: "tv", selected: false },
      { type: "SPEAKER", selected: true },
    ];
    // The HDMI entry is dropped, and the speaker, which has no `uid`, takes its route as its id.
    expect(selectSnapshot({ "features/mobile/audio-mode": { devices } })).toMatchObject({
      audioRoute: "SPEAKER",
      audioDevices: [{ id: "SPEAKER" }],
    });
  });

  it("stays the same object until something in it changes, also by a change in place", () => {
    const remote = new Map<string, { id: string }>();
    const state = {
      "features/base/conference": { conferenceTimestamp: 1 },
      "features/base/participants": { remote },
    };
    const snapshotOf = createSnapshotCache();
    expect(snapshotOf({})).toBe(EMPTY_SNAPSHOT);
    expect(snapshotOf(state).status).toBe("waiting");
    remote.set("a", { id: "a" });
    const talking = snapshotOf(state);
    // The remote count goes from 1 to 2, but `hasRemote` was already true, so the snapshot must
    // remain the same object.
    remote.set("b", { id: "b" });
    expect(talking.status).toBe("talking");
    expect(snapshotOf({ ...state })).toBe(talking);
  });
});

it("waits for a store that comes late, and leaves no timer behind", () => {
  vi.useFakeTimers();
  const kit = stubbornStore({});
  let store: ConferenceStore | undefined;
  const listener = vi.fn();
  // Stops before any store exists, which must cancel the poll. Its listener calls would otherwise
  // be added to those counted below.
  subscribeToStore(() => store, listener)();
  const stop = subscribeToStore(() => store, listener);
  store = kit.store;
  vi.advanceTimersByTime(STORE_POLL_MS);
  kit.notify();
  stop();
  kit.notify();
  // One call comes from attaching and one from the first `notify`; the one after `stop` must not
  // count.
  expect([listener.mock.calls.length, vi.getTimerCount()]).toEqual([2, 0]);
});

it("survives a kit that throws", () => {
  const { store } = stubbornStore({});
  store.dispatch = () => {
    throw new Error("broken");
  };
  expect(() => dispatchSafely(() => store, { type: "END_CONFERENCE" })).not.toThrow();
});

it("listens once to each remote video, and gives up on a kit that never settles", () => {
  const video = track();
  const tracks = [video, track({ local: true }), track({ mediaType: "audio" })];
  const kit = stubbornStore({ "features/base/tracks": tracks });
  syncTrackStreamingStatus(() => kit.store);
  // Each pass finds the status still missing from the list and dispatches it, which asks for
  // another pass. `MAX_PASSES` ends this after five.
  expect(kit.dispatched).toHaveLength(5);
  expect(video.jitsiTrack.on).toHaveBeenCalledOnce();
  // The state holds this very array, so removing the entry here is a change in place that the next
  // pass sees.
  tracks.shift();
  kit.notify();
  expect(video.jitsiTrack.off).toHaveBeenCalledOnce();
});

it("stops mirroring when the front camera is flipped", () => {
  const kit = stubbornStore({ "features/base/tracks": [track({ local: true })] });
  flipCamera(() => kit.store);
  // The track faced "user" before the flip, so `mirror` becomes false.
  expect(kit.dispatched).toMatchObject([{ type: "TOGGLE_CAMERA_FACING_MODE" }, { track: { mirror: false } }]);
});
