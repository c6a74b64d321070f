/*
 * Drives the voice recorder and player through the test platform, with fake timers, and checks
 * what remains in the files, which alerts appear and which bubble hears which report. The
 * recorder, the player and the video note store keep their state in modules, so what one test
 * leaves behind would reach the next. Many expectations compare one list of everything heard,
 * which fixes the order of the reports as well as their content.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import { removeMediaFile } from "../../chatdata/files/mediaDirectory";
import { bindChatDataPorts } from "../../chatdata/ports";
import { cacheDir, exists } from "../../platform/files";
import { testPlatform as t } from "../../platform/testing";
import { useMediaSettingsStore } from "../mediaSettingsStore";
import { useVideoNotePlaybackStore } from "../videoNote/playbackStore";
import { requestVideoNotePermissions } from "../videoNote/videoNotePermissions";
import { currentPlaybackKey, endPlaybackFrom, stopPlayback } from "./currentPlayback";
import { pausePlayback, play, seekTo, setPlaybackRate } from "./voicePlayer";
import { cancelRecording, startRecording, stopRecording, subscribeRecordProgress } from "./voiceRecorder";

/**
 * Searches the whole file tree as text, so a leftover counts wherever it lies. `match` gives null
 * when nothing is found, hence the empty list.
 */
const recordings = () => JSON.stringify(t.files.tree()).match(/voice-/g) ?? [];

// Removing a media file ends its playback through this port, on which the last test here depends.
bindChatDataPorts({ endPlaybackFrom });
beforeEach(() => void vi.useFakeTimers());
afterEach(() => {
  // Comes before the platform is reset, because the playback module would otherwise still hold a
  // message of the finished test.
  stopPlayback();
  vi.useRealTimers();
  t.reset();
});

describe("recording", () => {
  async function record(durationMs: number, levels: number[] = []) {
    t.audio.recording({ durationMs, levels });
    await startRecording();
    await vi.advanceTimersByTimeAsync(durationMs + 100);
  }

  it.each([
    ["no waveform from three usable levels", [-10, Number.NaN, -20, -30], undefined],
    ["thirty bars from four", [-10, -20, -30, -40], 30],
  ])("keeps a second of sound, with %s", async (_, levels, bars) => {
    // The recorder drops levels that are not finite, so the first row has four levels but only
    // three that count, one short of a waveform. A length of 1000 ms is the shortest that is kept.
    await record(1000, levels);
    const recording = await stopRecording();
    expect([recording?.durationMs, recording?.waveform?.length]).toEqual([1000, bars]);
    expect(await exists(recording!.path)).toBe(true);
  });

  it.each([
    ["is too short", 999, stopRecording],
    ["is cancelled", 5000, cancelRecording],
  ])("leaves nothing of a recording that %s", async (_, durationMs, end) => {
    await record(durationMs);
    // Accepts both outcomes: stopping a recording that is too short gives null, and cancelling
    // gives undefined.
    expect(await end()).toBeFalsy();
    expect([t.audio.isRecording, recordings()]).toEqual([false, []]);
  });

  it("keeps the newer listener when an older one leaves", async () => {
    const heard: number[] = [];
    const leave = subscribeRecordProgress(() => {});
    subscribeRecordProgress((positionMs) => heard.push(positionMs));
    leave();
    await record(200);
    await cancelRecording();
    // The third report falls into the extra 100 ms that `record` waits, when the position no
    // longer grows. Cancelling adds none, since it drops the recorder's listener before it stops
    // the recorder.
    expect(heard).toEqual([100, 200, 200]);
  });

  it("does not start without the microphone", async () => {
    // Only the status "denied" leads to a request for the microphone. "blocked" goes straight to
    // the error.
    t.permissions.answer("RECORD_AUDIO", "blocked");
    await expect(startRecording()).rejects.toThrow("MICROPHONE_PERMISSION_DENIED");
    expect(t.audio.isRecording).toBe(false);
  });

  it("does not ask for the microphone when the camera of a video note is refused", async () => {
    t.permissions.answer("CAMERA", "blocked");
    expect(await requestVideoNotePermissions()).toBe(false);
    expect(t.permissions.asked).toEqual(["CAMERA"]);
  });
});

describe("playback", () => {
  let heard: string[];
  beforeEach(() => {
    heard = [];
    useMediaSettingsStore.setState({ voiceRate: 1 });
  });

  // `key` stands for the message and its file, while `bubble` only labels the reports, so two
  // bubbles can show the same message.
  async function listen(key: string, bubble = key) {
    const path = `${cacheDir}/${key}.m4a`;
    await t.files.put(path, "sound");
    await play(
      key,
      path,
      (ms) => heard.push(`${bubble} at ${ms}`),
      () => heard.push(`${bubble} ended`),
    );
  }

  it("ends one message when the next begins, and reports only to that", async () => {
    await listen("a");
    await listen("b");
    // Message b is current by now, so this seek is ignored, and the position below is still 0.
    seekTo("a", 900);
    t.audio.reach(100, 2000);
    expect(t.audio.playing).toMatchObject({ path: `${cacheDir}/b.m4a`, positionMs: 0 });
    t.audio.finish();
    // "a ended" comes first because the old playback is ended before the new one is set up. At the
    // finish the last progress report, here with position 0, precedes the end.
    expect(heard).toEqual(["a ended", "b at 100", "b at 0", "b ended"]);
    expect([currentPlaybackKey(), t.audio.playing]).toEqual([null, undefined]);
  });

  it("reports to the bubble that has come in place of the one that started it", async () => {
    await listen("a", "gone");
    seekTo("a", 700);
    await listen("a", "back");
    // The position survives because the second call finds the message sounding and only exchanges
    // its callbacks. The first bubble hears nothing more, not even an end.
    expect(t.audio.playing?.positionMs).toBe(700);
    t.audio.finish();
    expect(heard).toEqual(["back at 0", "back ended"]);
  });

  it("plays at the chosen rate, also when it was chosen during a pause", async () => {
    const rates: unknown[] = [];
    await listen("a");
    for (const rate of [1.5, 1, 2] as const) {
      pausePlayback();
      // During a pause the rate is only stored, and `play` applies it on resuming. For the rate 1
      // it sends nothing, so that step relies on the player resuming at 1 by itself.
      setPlaybackRate(rate);
      await listen("a");
      rates.push(t.audio.playing?.rate);
    }
    setPlaybackRate(1);
    expect([...rates, t.audio.playing?.rate]).toEqual([1.5, 1, 2, 1]);
  });

  it("takes turns with video notes", async () => {
    await listen("a");
    useVideoNotePlaybackStore.getState().playWithSound("note");
    expect([heard, t.audio.playing]).toEqual([["a ended"], undefined]);
    await listen("a");
    expect(useVideoNotePlaybackStore.getState().soundKey).toBeNull();
  });

  it("ends when a recording begins, and whoever wants to play before that has ended is told why not", async () => {
    await listen("a");
    await startRecording();
    expect(t.alerts.shown).toEqual([]);
    await listen("b");
    expect(t.alerts.shown).toHaveLength(1);
    useVideoNotePlaybackStore.getState().playWithSound("note");
    // Message b left no trace in the list: the sound is refused before its callbacks are
    // registered, so it gets no end either.
    expect([heard, t.audio.playing]).toEqual([["a ended"], undefined]);
    expect(useVideoNotePlaybackStore.getState().soundKey).toBeNull();
    await cancelRecording();
    await listen("b");
    expect(t.audio.playing).toBeDefined();
  });

  // The second row cuts the path to "a.m4", a prefix of "a.m4a". It must not match, which is why
  // `endPlaybackFrom` compares with a slash after both paths.
  it.each([
    ["its file", removeMediaFile, true],
    ["a file with a similar name", (path: string) => removeMediaFile(path.slice(0, -1)), false],
  ])("of a deleted message ends with %s", async (_, remove, ends) => {
    await listen("a");
    await remove(`${cacheDir}/a.m4a`);
    expect(t.audio.playing === undefined).toBe(ends);
  });
});
