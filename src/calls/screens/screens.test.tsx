/*
 * Tests the ringing screens and the Calls tab through what the user sees and presses. The stores
 * and the signalling runner are real, while the phone API, joining a group and placing a call are
 * mocked. Time is fake, so rings run out and midnights pass when a test says so. The stores are
 * read directly where the screen alone cannot show the result.
 */
import { act, fireEvent, screen } from "@testing-library/react";
import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import { renderScreen } from "../../../tests/support/renderScreen";
import { coverScreens } from "../../foundation/inSight";
import { testPlatform } from "../../platform/testing";
import { phoneApi } from "../api/phoneApi";
import { joinGroupCall } from "../group/groupCallActions";
import { startOutgoingCall } from "../oneToOne/startOutgoingCall";
import { leaveAccountCalls, readCallHistory, reportCall } from "../signalling/runner";
import { useCallHistoryStore } from "../state/callHistoryStore";
import { useCallStore } from "../state/callStore";
import { type CallHistoryEntry, countUnseenMissed } from "../state/historyEntries";
import { CallsScreen } from "./CallsScreen";
import { IncomingCallScreen } from "./IncomingCallScreen";
import { IncomingGroupCallScreen } from "./IncomingGroupCallScreen";

// Vitest lifts these calls above the imports, so the screens get the mocks too.
vi.mock("../api/phoneApi");
vi.mock("../group/groupCallActions");
vi.mock("../oneToOne/startOutgoingCall");

/**
 * In seconds, as an invite's expiresAt is. The fake clock takes milliseconds, hence the factor of
 * 1000 below.
 */
const NOW_S = 1_800_000_000;
const calls = useCallStore.getState;
/**
 * Runs the timers due within the time and lets promises settle, inside act so that React renders
 * the result. Even pass(0) is useful: it lets work that is already under way finish.
 */
const pass = (ms: number) => act(() => vi.advanceTimersByTimeAsync(ms));
const press = (name: string | RegExp) => fireEvent.click(screen.getByRole("button", { name }));

// Resetting the mocks also drops their return values, so a test must set those it needs. The call
// store goes back to its initial state because it outlives a rendered screen.
beforeEach(() => {
  vi.useFakeTimers({ now: NOW_S * 1000 });
  vi.resetAllMocks();
  testPlatform.reset();
  useCallStore.setState(useCallStore.getInitialState());
});
afterEach(() => void vi.useRealTimers());

// The refusal comes from answerCall, which reports "notEntered" and leaves the call ringing. The
// second press can work only if the accept button has let go of the decision.
it("can be decided anew after a refused permission", async () => {
  testPlatform.permissions.set("RECORD_AUDIO", "blocked");
  await leaveAccountCalls({ keepDisk: false });
  await readCallHistory();
  const call = { callId: "c", callerId: "boris", callerName: "Boris", video: false };
  reportCall({ type: "rang", call, by: "update" });
  renderScreen(IncomingCallScreen);
  press("Принять");
  screen.getByText("Подключение…");
  await pass(0);
  press("Отклонить");
  screen.getByText("Отклоняем…");
  // The store is empty at once, yet the text above is still on the screen: useLastRing holds the
  // ring and the screen remembers the decline.
  expect(calls().incomingCall).toBeNull();
  await pass(0);
  expect(phoneApi.discardCall).toHaveBeenCalledOnce();
});

// No button is pressed here: autoJoin alone starts the join. The empty title and the unknown group
// make the name fall back to "Группа".
it("joins a group's call from its notification, and rings to the end of its time when that fails", async () => {
  vi.mocked(joinGroupCall).mockResolvedValue(false);
  const params = {
    callId: "g",
    conversationId: "t",
    inviterId: "b",
    title: "",
    expiresAt: NOW_S + 90,
    autoJoin: true,
  };
  calls().setIncomingGroupCall(params);
  renderScreen(IncomingGroupCallScreen);
  await pass(0);
  // The invite has 90 seconds. After 89 it must still be there, although the join failed, and one
  // second more must take it away. The single call in between shows that the failure did not set
  // off a second automatic join.
  await pass(89_000);
  expect(joinGroupCall).toHaveBeenCalledExactlyOnceWith("g", { conversationId: "t", name: "Группа" });
  expect(calls().incomingGroupCall).not.toBeNull();
  await pass(1000);
  expect(calls().incomingGroupCall).toBeNull();
});

describe("the Calls tab", () => {
  const history = useCallHistoryStore.getState;
  // By default a missed incoming call of this moment, with one string as call id, peer id and
  // name. It has no video mark, which CallRow takes for a video call.
  const entry = (callId: string, changes: Partial<CallHistoryEntry>): CallHistoryEntry => ({
    callId,
    peerUserId: callId,
    peerDisplayName: callId,
    direction: "incoming",
    status: "missed",
    startedAt: Date.now(),
    ...changes,
  });

  it("lists the calls, calls back in the same way, and clears them after a question", async () => {
    const entries = [
      entry("Boris", { status: "answered", durationSec: 75, video: false }),
      entry("Vera", {}),
    ];
    useCallHistoryStore.setState({ entries });
    const { route } = renderScreen(CallsScreen, { routes: { UserCard: null } });
    screen.getByText("Входящий · 1 мин");
    press("Звонок");
    press("Видеозвонок");
    expect(vi.mocked(startOutgoingCall).mock.calls).toEqual([
      ["Boris", "Boris", false],
      ["Vera", "Vera", true],
    ]);
    // The button lies inside a row that opens the user's card, so its press must not reach the
    // row.
    expect(route().name).toBe("Main");

    press("Очистить");
    await act(async () => testPlatform.alerts.press("Очистить"));
    screen.getByText("Звонков пока нет");
    expect(screen.queryByRole("button", { name: "Очистить" })).toBeNull();
  });

  it("says that a call was yesterday's when the page stayed open over midnight", async () => {
    useCallHistoryStore.setState({ entries: [entry("Boris", {})] });
    renderScreen(CallsScreen);
    expect(screen.queryByText(/^Вчера/)).toBeNull();
    // A full day holds a midnight whatever the hour at the start, so the test does not depend on
    // the time zone.
    await pass(24 * 3_600_000);
    screen.getByText(/^Вчера/);
  });

  it("counts a missed call as seen only while the app is in sight, and no call hides it", async () => {
    const unseen = () => countUnseenMissed(history().entries, history().seenAt);
    // A second passes first, so the new call starts later than the last time the history was seen.
    // Each call replaces the list, which keeps the count at 0 or 1.
    async function miss(callId: string): Promise<void> {
      await pass(1000);
      act(() => useCallHistoryStore.setState({ entries: [entry(callId, {})] }));
    }
    renderScreen(CallsScreen);
    await miss("Boris");
    expect(unseen()).toBe(0);
    testPlatform.appState.set("background");
    await miss("Vera");
    expect(unseen()).toBe(1);
    testPlatform.appState.set("active");
    expect(unseen()).toBe(0);
    // Covers the screens as a call does, until the returned function is called. The list stays
    // mounted and focused, so only sight changes.
    const endCall = coverScreens();
    await miss("Gleb");
    expect(unseen()).toBe(1);
    endCall();
    expect(unseen()).toBe(0);
  });
});
