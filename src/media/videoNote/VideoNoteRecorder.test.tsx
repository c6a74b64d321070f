/*
 * Runs the recorder against the test platform's camera and files and a fake clock, from the first
 * press to the end of the clip. `film` brings a recording to the point where its crop has begun;
 * the tests then move the clock and check which buttons are left, how many clips still lie on disk
 * and whether an alert was shown. Buttons are found by their Russian labels.
 */
import { act, fireEvent, screen } from "@testing-library/react";
import { useState } from "react";
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { renderThemed } from "../../../tests/support/renderThemed";
import { cacheDir, writeText } from "../../platform/files";
import { testPlatform as t } from "../../platform/testing";
import { giveWayToCall } from "../giveWay";
import { VideoNoteRecorder, type VideoNoteRecorderProps } from "./VideoNoteRecorder";

const FILMED = `${cacheDir}/videonote-rec/filmed.mp4`;

/**
 * Even 0 ms lets pending promises settle inside `act`, so state set after an await is rendered
 * before the next check.
 */
const pass = (ms = 0) => act(() => vi.advanceTimersByTimeAsync(ms));
const button = (name: string) => screen.queryByRole<HTMLButtonElement>("button", { name });
/**
 * Counts the raw recording and the cropped file alike, so 0 means that neither was left behind.
 */
const clips = () => JSON.stringify(t.files.tree()).match(/\.mp4/g)?.length ?? 0;

async function press(name: string) {
  fireEvent.click(button(name)!);
  await pass();
}

/**
 * Closes for real when asked, so a test can tell by the missing cancel button that the recorder
 * has gone. Props given by a test win over these.
 */
function Host(props: Partial<VideoNoteRecorderProps>) {
  const [visible, setVisible] = useState(true);
  return (
    <VideoNoteRecorder visible={visible} onClose={() => setVisible(false)} onSend={() => {}} {...props} />
  );
}

/** The crop takes a second, and finds the clip as long as the camera has said. */
async function deliver(durationMs: number, { fails = false } = {}) {
  async function crop(_: string, path: string, side: number) {
    await new Promise((resolve) => setTimeout(resolve, 1000));
    if (fails) throw new Error("no frames");
    await writeText(path, "cropped");
    return { path, side, durationMs, size: 7, elapsedMs: 1000 };
  }
  t.native.set("VideoNoteCrop", { crop, cropSquare: crop });
  await writeText(FILMED, "filmed");
  // The camera reports seconds: 3000 ms go in as 3 and are turned back by the session.
  t.camera.finish({ path: FILMED, duration: durationMs / 1000 });
}

async function film(
  durationMs: number,
  props: Partial<VideoNoteRecorderProps> = {},
  crop?: { fails: boolean },
) {
  renderThemed(<Host {...props} />);
  await press("Начать запись");
  await press("Остановить");
  await deliver(durationMs, crop);
}

beforeEach(() => void vi.useFakeTimers());
afterEach(() => {
  vi.useRealTimers();
  t.reset();
});

it("hands the cropped clip over, and leaves its file to the caller", async () => {
  const onSend = vi.fn();
  const onRecordingChange = vi.fn();
  await film(3000, { onSend, onRecordingChange });
  await pass(1000);
  await press("Отправить");
  expect(onSend.mock.calls).toEqual([
    [{ path: expect.stringContaining("/videonote-"), durationMs: 3000, side: 640 }],
  ]);
  // Told once at the start and once at the end; cropping, review and sending add no further calls.
  expect(onRecordingChange.mock.calls).toEqual([[true], [false]]);
  expect([button("Отмена"), clips()]).toEqual([null, 1]);
});

it.each([
  ["cancelled while it is cropped", 0, "Отмена"],
  ["cancelled in review", 1000, "Отмена"],
  ["not taken by the caller", 1000, "Отправить"],
])("deletes a clip that is %s", async (_, waitMs, label) => {
  await film(3000, { onSend: () => Promise.reject(new Error("no room")) });
  await pass(waitMs);
  await press(label);
  await pass(1000);
  expect([button("Отмена"), clips(), t.alerts.shown]).toEqual([null, 0, []]);
});

// 50 ms with a failing crop starts over without an alert, as the length explains the failure; 3000
// ms with the same failure shows one.
it.each([
  ["a note that is too short", "note", 800, false, 0],
  ["a mood that is too short", "mood", 1400, false, 0],
  ["a clip that is too short to have a frame", "note", 50, true, 0],
  ["a failed crop, with an alert", "note", 3000, true, 1],
] as const)("starts over after %s", async (_, mode, durationMs, fails, alerts) => {
  await film(durationMs, { mode }, { fails });
  await pass(1000);
  expect(button("Начать запись")).not.toBeNull();
  expect([clips(), t.alerts.shown.length]).toEqual([0, alerts]);
});

it.each([
  ["note", 60_000],
  ["mood", 5000],
] as const)("stops a %s by itself", async (mode, maxMs) => {
  renderThemed(<Host mode={mode} />);
  await press("Начать запись");
  // At 100 ms short of the limit, which is one tick of the session's timer, it still records; the
  // next tick ends it.
  await pass(maxMs - 100);
  expect(button("Остановить")).not.toBeNull();
  await pass(100);
  expect([button("Остановить"), screen.queryByTestId("camera")]).toEqual([null, null]);
});

it.each([
  ["in the background", () => t.appState.set("background")],
  ["when a call begins", giveWayToCall],
])("stops %s, and reviews without playing", async (_, interrupt) => {
  renderThemed(<Host />);
  await press("Начать запись");
  act(interrupt);
  expect(button("Остановить")).toBeNull();
  await deliver(3000);
  await pass(1000);
  expect(screen.queryByTestId("play-badge")).not.toBeNull();
});

it("leaves the camera to a call that begins before the filming", async () => {
  renderThemed(<Host />);
  act(giveWayToCall);
  await pass();
  expect(screen.queryByTestId("camera")).toBeNull();
});

it("rests after ten plays of the clip, and counts anew after a tap", async () => {
  await film(3000);
  await pass(1000);
  function playsUntilRest() {
    let plays = 0;
    // The clock stands still in this loop, so the count alone can end the plays; the bound of 20
    // keeps a clip that never rests from hanging the test.
    for (; plays < 20 && !screen.queryByTestId("play-badge"); plays++) t.video.fire("video", "onEnd");
    return plays;
  }
  expect(playsUntilRest()).toBe(10);
  await press("Смотреть");
  expect(playsUntilRest()).toBe(10);
});

it("cannot start before the camera has opened", () => {
  t.camera.isSlow = true;
  renderThemed(<Host />);
  expect(button("Начать запись")?.disabled).toBe(true);
});

it("cannot start without a camera", () => {
  t.camera.devices = [];
  renderThemed(<Host />);
  expect(screen.queryByText("Камера недоступна")).not.toBeNull();
  expect(button("Начать запись")?.disabled).toBe(true);
});
