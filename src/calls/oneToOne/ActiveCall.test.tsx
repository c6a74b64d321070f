/*
 * Drives the one-to-one call screen through reports to the signalling runner and changes of a test
 * conference, with the server API mocked. The tests check what is on the screen, which sounds play
 * and which actions reach the conference. Time is fake and moves just when a test passes it, so
 * delays can be checked to the millisecond.
 */
import { act, cleanup, fireEvent, screen } from "@testing-library/react";
import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import { renderThemed } from "../../../tests/support/renderThemed";
import { callSubscription } from "../../engine/realtime/subscriptions";
import { useDiagSettingsStore } from "../../foundation/diagnostics/diagSettingsStore";
import type { ConferenceState, TrackEntry } from "../../platform/conference";
import { SafeAreaProvider } from "../../platform/safeArea";
import { testPlatform } from "../../platform/testing";
import { DISCARD_HANGUP, phoneApi } from "../api/phoneApi";
import { leaveAccountCalls, readCallHistory, reportCall } from "../signalling/runner";
import { historyEntryOf } from "../state/callHistoryStore";
import { useCallStore } from "../state/callStore";
import { ActiveCall } from "./ActiveCall";
import { useCallReactionsStore } from "./reactions/reactionsStore";

vi.mock("../api/phoneApi");

const { conference, sounds, ongoingCall } = testPlatform;
const discardCall = vi.mocked(phoneApi.discardCall);
const calls = useCallStore.getState;

const READY = { available: true, unmuteBlocked: false, gumPending: 2 };
const REMOTE_VIDEO: TrackEntry = {
  jitsiTrack: { getStreamURL: () => null, on() {}, off() {} },
  local: false,
  mediaType: "video",
  muted: false,
  participantId: "p",
};

/**
 * act applies the React updates that the timers cause before the next check. The async variant
 * also lets promise callbacks run in between.
 */
const pass = (ms: number) => act(() => vi.advanceTimersByTimeAsync(ms));
/**
 * Gives null for a missing button, so absence can be checked. press throws instead.
 */
const control = (name: string) => screen.queryByRole("button", { name });
const press = (name: string) => fireEvent.click(screen.getByRole("button", { name }));
/**
 * Empties the log while reading it, so each check sees just the actions since the previous one.
 */
const dispatched = () => conference.dispatched.splice(0);
/**
 * Without ids the conference is running but nobody else is in it.
 */
const peers = (...ids: string[]): ConferenceState => ({
  "features/base/connection": { timeEstablished: 1 },
  "features/base/conference": { conferenceTimestamp: 1 },
  "features/base/participants": { remote: new Map(ids.map((id) => [id, { id }])) },
});

/** This phone has placed a voice call, and is alone in the room. */
beforeEach(async () => {
  // The fake clock has to be in place before the call is set up, or its timers would run on the
  // real one. Resetting the mocks drops their answers, so discardCall gets its default afterwards.
  vi.useFakeTimers();
  vi.resetAllMocks();
  discardCall.mockResolvedValue({ type: "phoneCallDiscarded", id: "c", reason: DISCARD_HANGUP });
  testPlatform.reset();
  await leaveAccountCalls({ keepDisk: false });
  await readCallHistory();
  const room = { roomId: "room", jitsiJwt: "token", jitsiServerUrl: "https://rooms.test" };
  const call = { type: "phoneCallWaiting", id: "c", participantId: "boris", video: false, ...room } as const;
  // The dialling entry goes in first, because the report below refers to it by the id "d".
  useCallStore.setState({ dialling: { id: "d", userId: "boris", name: "Boris", video: false } });
  reportCall({ type: "placed", diallingId: "d", call, peerName: "Boris" });
  conference.set({
    ...peers(),
    "features/base/media": { audio: { ...READY, muted: false }, video: { ...READY, muted: 1 } },
    "features/base/audio-only": { enabled: true },
  });
  // Rendered after the call is reported, since ActiveCall draws nothing without an active call.
  renderThemed(
    <SafeAreaProvider>
      <ActiveCall />
    </SafeAreaProvider>,
  );
  await pass(0);
});

// Unmounting comes before the return to real timers, so that the screen's cleanup still meets the
// clock its timers were set on. The diagnostics store outlives a test, and one test below switches
// it on.
afterEach(() => {
  cleanup();
  useDiagSettingsStore.setState({ enabled: false });
  vi.useRealTimers();
});

/**
 * Two separate signals: the server says that the call is taken, and then the peer appears in the
 * room, under the same id as REMOTE_VIDEO.
 */
function answer(): void {
  act(() => reportCall({ type: "taken", callId: "c" }));
  conference.set(peers("p"));
}

it("rings back until the peer first comes, and counts the talk from then on, absences included", async () => {
  expect(conference.props?.location).toMatchObject({
    room: "room",
    jwt: "token",
    config: { startAudioOnly: true },
  });
  // Before the peer comes the ringback plays and the reactions button is missing.
  expect([sounds.sounding(), control("Реакции")]).toEqual([["ringback"], null]);
  answer();
  await pass(5000);
  screen.getByText("00:05");
  conference.set(peers());
  // 5,000 + 3,595,000 ms make exactly one hour. The clock can show 1:00:00 below just because it
  // went on while the peer was away.
  await pass(3_595_000);
  screen.getByText("Ожидание…");
  // The ringback does not start again for a peer who dropped out.
  expect(sounds.sounding()).toEqual([]);
  conference.set(peers("p"));
  screen.getByText("1:00:00");
});

describe("the end", () => {
  const serverEnds = () => reportCall({ type: "ended", callId: "c", reason: "hangup" });

  it("comes once however many causes there are, and leaves nothing behind", async () => {
    answer();
    // Whole seconds are counted: 61,550 ms, and even 61,900 after the later wait, must be reported
    // as 61 and not rounded up to 62.
    await pass(61_550);
    // Three causes follow one another at once: the button, the closing of the room and the server.
    // The conference must still get a single pair of actions, and the server a single discard.
    press("Завершить звонок");
    conference.readyToClose();
    act(serverEnds);
    expect(dispatched()).toEqual([{ type: "END_CONFERENCE" }, { type: "NAVIGATE_TO_NO_ROOM" }]);
    expect(ongoingCall.shown).toBeUndefined();
    await pass(350);
    expect(discardCall).toHaveBeenCalledExactlyOnceWith("c", DISCARD_HANGUP, 61);
    expect(historyEntryOf("c")).toMatchObject({ status: "answered", durationSec: 61 });
    expect([calls().activeCall, callSubscription.current(), testPlatform.isKeptAwake()]).toEqual([
      null,
      undefined,
      false,
    ]);
  });

  it("is not told to the server that asked for it", async () => {
    act(serverEnds);
    await pass(350);
    expect(discardCall).not.toHaveBeenCalled();
    expect(calls().activeCall).toBeNull();
  });

  it("comes by itself when nobody answers and the server is out of reach", async () => {
    // The rejection shows that the local end does not depend on the server's answer.
    discardCall.mockRejectedValue(new Error("offline"));
    // The two waits bracket the limit: still ringing after 64 s, over by 66 s.
    await pass(64_000);
    expect(sounds.sounding()).toEqual(["ringback"]);
    await pass(2000);
    expect([calls().activeCall, sounds.sounding()]).toEqual([null, []]);
  });

  it.each([
    ["fails", () => Promise.reject(new Error("offline"))],
    ["never answers", () => new Promise<never>(() => {})],
  ])("is reached from the notification when the server %s", async (_, request) => {
    // The second request never settles, so waiting for it would keep the call open for good.
    discardCall.mockImplementation(request);
    testPlatform.emit("OngoingCallAction", { action: "hangup" });
    // The sound stops with the action itself, before any time has passed.
    expect(sounds.sounding()).toEqual([]);
    await pass(5000);
    // The duration is undefined because no talk ever began.
    expect(discardCall).toHaveBeenCalledExactlyOnceWith("c", DISCARD_HANGUP, undefined);
    expect([calls().activeCall, historyEntryOf("c")?.status]).toEqual([null, "cancelled"]);
  });
});

it("leaves audio-only mode for a picture at once, and returns to it only after a pause", async () => {
  answer();
  press("Камера");
  // The order matters here: audio-only mode is left first, and then the camera is unmuted.
  expect(dispatched()).toEqual([
    { type: "SET_AUDIO_ONLY", on: false },
    { type: "SET_VIDEO_MUTED", muted: false },
  ]);
  // The test conference is given the outcome of the action by hand. Both cameras count as off at
  // this point, so the wait for audio-only mode begins.
  conference.set({ "features/base/audio-only": { enabled: false } });
  await pass(500);
  // A remote picture after 500 ms cancels that wait. Once it is gone a new one starts from zero,
  // which is why nothing is sent at 599 ms and the action comes at 600.
  conference.set({ "features/base/tracks": [REMOTE_VIDEO] });
  await pass(500);
  conference.set({ "features/base/tracks": [] });
  await pass(599);
  expect(dispatched()).toEqual([]);
  await pass(1);
  expect(dispatched()).toEqual([{ type: "SET_AUDIO_ONLY", on: true }]);
});

it("hides its controls only over a picture, and not while they are in use", async () => {
  answer();
  // Longer than the hiding delay, but without a picture the controls stay, as the press further
  // down proves.
  await pass(9000);
  conference.set({ "features/base/tracks": [REMOTE_VIDEO] });
  // Twice 4 s exceed the delay of 5 s. The microphone button can still be pressed after the first
  // wait and the sound button after the second, because the press between them restarts the count.
  await pass(4000);
  press("Микрофон");
  await pass(4000);
  press("Звук");
  // The open sound sheet holds the controls, however long it stays.
  await pass(9000);
  screen.getByText("Устройства не найдены");
  // The back key closes the sheet, and a full 5 s count from there: visible at 4,999 ms, hidden 1
  // ms later.
  expect(testPlatform.back()).toBe(true);
  await pass(4999);
  expect(control("Микрофон")).not.toBeNull();
  await pass(1);
  expect(control("Микрофон")).toBeNull();
  press("Показать управление звонком");
  expect(control("Микрофон")).not.toBeNull();
  press("Скрыть управление звонком");
  // The controls were hidden by hand just before. Losing the picture brings them back, and they
  // stay.
  conference.set({ "features/base/tracks": [] });
  await pass(9000);
  expect(control("Завершить звонок")).not.toBeNull();
});

it("explains a button that cannot act, the last one pressed, for a while", async () => {
  const gone = { ...READY, available: false };
  conference.set({
    "features/base/media": { audio: { ...gone, muted: true }, video: { ...gone, muted: 1 } },
  });
  // Two presses in a row: just the second one's explanation is looked for below.
  press("Камера");
  press("Перевернуть камеру");
  await pass(2000);
  screen.getByRole("button", { name: "Включите камеру, чтобы её перевернуть" });
  // Pressed 2 s into the previous hint. The new one still lasts its own 3 s, so the time counts
  // from the last press.
  press("Микрофон");
  await pass(0);
  await pass(2999);
  screen.getByRole("button", { name: /Нет доступа к микрофону\s*Открыть настройки/ });
  await pass(1);
  expect(screen.queryByText("Открыть настройки")).toBeNull();
  // None of the three presses may reach the conference.
  expect(dispatched()).toEqual([]);
});

it("flies a reaction with its sound, and closes the palette that is left alone, or at the back key", async () => {
  answer();
  // The test environment lays nothing out, so the layer for the flights is given its size by hand.
  testPlatform.layout("flying-reactions", { x: 0, y: 0, width: 390, height: 844 });
  press("Реакции");
  await pass(0);
  await pass(2000);
  press("Огонь");
  expect(screen.getByTestId("flying-reactions").textContent).toBe("🔥");
  expect(sounds.played.at(-1)).toBe("reaction");
  // The palette is still open 2,999 ms after the reaction. Within another 400 ms both the palette
  // and the flight are gone.
  await pass(2999);
  expect(control("Огонь")).not.toBeNull();
  await pass(400);
  expect([control("Огонь"), useCallReactionsStore.getState().flights]).toEqual([null, []]);

  // Opened once more to try the other way of closing, which needs no waiting.
  press("Реакции");
  await pass(0);
  expect(control("Огонь")).not.toBeNull();
  testPlatform.back();
  expect(control("Огонь")).toBeNull();
});

it("calls a path for media failed when it has not come up in 18 s", async () => {
  // The setup passes no time, so this counts from the start of the call: still connecting at 17 s,
  // reported as trouble at 18 s.
  await pass(17_000);
  screen.getByRole("img", { name: "Соединение…" });
  await pass(1000);
  screen.getByRole("img", { name: "Проблемы со связью" });
  // The same state under a more technical label, which is shown with diagnostics on.
  act(() => useDiagSettingsStore.setState({ enabled: true }));
  screen.getByRole("img", { name: "Нет медиа-канала (ICE/UDP)" });
  // A connection that comes up late clears the failure. Nobody else is in the room, so the label
  // then speaks of waiting for the peer.
  conference.set({ "features/testing": { connectionState: "conference.connectionEstablished" } });
  screen.getByRole("img", { name: "Ожидание собеседника…" });
});

it("keeps the back button from the screens beneath it", () => {
  // true means that the key was handled here, and the call goes on.
  expect(testPlatform.back()).toBe(true);
  expect(calls().activeCall).not.toBeNull();
});
