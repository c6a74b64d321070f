/*
 * Runs group calls through the rendered overlay, from the request to start or join up to the end,
 * with the call API mocked and time faked. `ActiveCall` mounts the overlay as soon as the store
 * holds a group call, so the tests act through the store, buttons, the simulated room and the
 * API's answers. What they check is what comes out: the active call, requests sent, toasts, alerts
 * and tones. The setup must script the default answers before it renders.
 */
import { act, fireEvent, screen } from "@testing-library/react";
import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import { renderThemed } from "../../../../tests/support/renderThemed";
import { later } from "../../../../tests/support/scriptedPhone";
import * as engine from "../../../engine/chatEngine";
import { Permissions } from "../../../platform/permissions";
import { SafeAreaProvider } from "../../../platform/safeArea";
import { testPlatform } from "../../../platform/testing";
import type { GroupCallJoinResult, GroupCallState, RunningGroupCall } from "../../../wire/phone";
import { groupCallApi } from "../../api/groupCallApi";
import { takeBackCall } from "../../oneToOne/startOutgoingCall";
import { type CallState, useCallStore } from "../../state/callStore";
import { joinGroupCall, startGroupCall } from "../groupCallActions";
import { useGroupCallStore } from "../groupCallStore";
import { GroupActiveCall } from "./GroupActiveCall";

vi.mock("../../api/groupCallApi");

const api = vi.mocked(groupCallApi);
/**
 * Taken once for the whole file, so the checks rely on `testPlatform.reset` keeping these same
 * objects.
 */
const { conference, toasts, alerts, sounds } = testPlatform;
/**
 * The getter itself and not a snapshot, so that each `calls()` reads the state of that moment.
 */
const calls = useCallStore.getState;

/**
 * Also the default answer of both lookups, so a doubt about whether the call still exists is
 * settled in its favour unless a test says otherwise.
 */
const RUNNING: RunningGroupCall = {
  type: "groupCall",
  id: "g",
  conversationId: "team",
  participants: [],
  invited: [],
  ringUsed: 0,
  ringMax: 8,
  selfInCall: true,
};
const OVER: GroupCallState = {
  type: "groupCallDiscarded",
  id: "g",
  conversationId: "team",
  duration: 1,
  participantsCount: 1,
};
/**
 * The answer to both joining and creating. Its `type` tells whether the request created the call
 * or found one already running.
 */
const joined = (changes: Partial<GroupCallJoinResult> = {}): GroupCallJoinResult => ({
  type: "phone.groupCallJoined",
  call: RUNNING,
  roomId: "room",
  jitsiJwt: "token",
  jitsiServerUrl: "https://rooms.test",
  isModerator: false,
  ...changes,
});
const HIKERS = { conversationId: "team", name: "Hikers" };
/**
 * The shape of an axios error with the server's code in its body. A plain `Error`, used elsewhere
 * here, stands for a failure without any answer.
 */
const refusal = (error: string) => ({ isAxiosError: true, response: { status: 400, data: { error } } });

/**
 * Advances timers and lets the promises between them settle, inside `act` so that React has
 * rendered before the next check.
 */
const pass = (ms: number) => act(() => vi.advanceTimersByTimeAsync(ms));
const press = (name: string) => fireEvent.click(screen.getByRole("button", { name }));
/**
 * A conference timestamp in the room's state is what takes the overlay out of "connecting".
 */
const connect = () => conference.set({ "features/base/conference": { conferenceTimestamp: 1 } });

/**
 * Mounts the overlay as the app would for the stored call. The key gives a call with another id a
 * new overlay, with no state left from the last.
 */
function ActiveCall() {
  const call = useCallStore((state) => state.activeCall);
  return call?.type === "groupCall" && <GroupActiveCall key={call.id} call={call} />;
}

/**
 * Brings the test to a running call "g". The answer has to be scripted before the join asks for
 * it.
 */
async function join(changes?: Partial<GroupCallJoinResult>): Promise<void> {
  api.join.mockResolvedValue(joined(changes));
  await act(() => joinGroupCall("g", HIKERS));
}

// The order matters: resetting the mocks wipes their answers, so the defaults come after it, and
// rendering comes last so that the overlay's timers are fake and the store is empty at mount.
beforeEach(() => {
  vi.useFakeTimers();
  vi.resetAllMocks();
  testPlatform.reset();
  useCallStore.setState(useCallStore.getInitialState());
  api.ping.mockResolvedValue();
  api.getById.mockResolvedValue(RUNNING);
  api.getByConversation.mockResolvedValue(RUNNING);
  renderThemed(
    <SafeAreaProvider>
      <ActiveCall />
    </SafeAreaProvider>,
  );
});

afterEach(() => void vi.useRealTimers());

describe("starting", () => {
  // A message goes to the chat only when the request created the call, and the tone also needs the
  // user to have rung everyone. A start that is answered with a join finds a call that is already
  // running, so it gives neither.
  it.each([
    ["phone.groupCallCreated", "ringAll", 1, 1],
    ["phone.groupCallCreated", "ringNone", 1, 0],
    ["phone.groupCallJoined", "ringAll", 0, 0],
  ] as const)(
    "answered with %s after %s sends %i message and plays %i tone, for the ring time",
    async (type, ring, messages, tones) => {
      const announce = vi.spyOn(engine, "sendGroupCallStart").mockResolvedValue();
      api.create.mockResolvedValue(joined({ type }));
      await act(() => startGroupCall("team", "Hikers", { type: ring }));
      // The tone still sounds after 59 seconds and has stopped at 60.
      await pass(59_000);
      expect([announce.mock.calls.length, sounds.sounding().length]).toEqual([messages, tones]);
      await pass(1000);
      expect(sounds.sounding()).toEqual([]);
    },
  );

  // The microphone is checked before the request, so no call is created that the user could not
  // speak in.
  it("asks the server nothing without a microphone", async () => {
    testPlatform.permissions.answer("RECORD_AUDIO", "blocked");
    await act(() => startGroupCall("team", "Hikers", { type: "ringAll" }));
    expect([alerts.shown[0]?.title, api.create.mock.calls]).toEqual(["Нет доступа", []]);
  });

  it("tells the user also when the browser cannot say whether there is a microphone", async () => {
    // A check that throws is treated like missing access: the join gives false, one alert appears
    // and no request is sent.
    vi.spyOn(Permissions, "check").mockRejectedValueOnce(new TypeError("no such permission"));
    const hasJoined = await act(() => joinGroupCall("g", HIKERS));
    expect([hasJoined, alerts.shown.length, api.join.mock.calls]).toEqual([false, 1, []]);
  });
});

describe("a call that is asked for", () => {
  it("is there at once, and stays one however often it is asked for", async () => {
    // Holding the answer back keeps the join pending, so that the state in between can be checked.
    const answer = later<GroupCallJoinResult>();
    api.join.mockReturnValue(answer.promise);
    const presses = [joinGroupCall("g", HIKERS), joinGroupCall("g", HIKERS)];
    expect(calls().joining).toEqual(HIKERS);
    await act(async () => answer.resolve(joined()));
    // Both presses end in the same call and both report success. No leave is sent, which would
    // throw the user out of it.
    expect(await Promise.all(presses)).toEqual([true, true]);
    expect([calls().joining, calls().activeCall?.id, api.leave.mock.calls]).toEqual([null, "g", []]);
  });

  // The last column lists the expected leave requests. After a successful answer the server counts
  // the user as in the call, so it has to be left again; after a failure there is nothing to
  // leave, and no alert for a call no longer wanted.
  it.each<[string, () => Promise<GroupCallJoinResult>, string[][]]>([
    ["leaves it again", async () => joined(), [["g"]]],
    ["says nothing of a failure", async () => Promise.reject(refusal("GROUP_CALL_ENDED")), []],
  ])("and taken back %s", async (_, answer, left) => {
    // Taking the call back inside the mock places it exactly between the request and its answer.
    api.join.mockImplementation(() => {
      takeBackCall();
      return answer();
    });
    await act(() => joinGroupCall("g", HIKERS));
    expect([calls().activeCall, calls().joining, alerts.shown]).toEqual([null, null, []]);
    expect(api.leave.mock.calls).toEqual(left);
  });
});

describe("an answer that comes when the user has turned to another call", () => {
  const friend = { callId: "c", callerId: "boris", callerName: "Boris", video: false };
  const room = { roomId: "c", jitsiJwt: "token", jitsiServerUrl: "https://rooms.test" };
  const talk = {
    type: "phoneCall",
    id: "c",
    adminId: "boris",
    peerUserId: "boris",
    peerName: "Boris",
    video: false,
    ...room,
  } as const;

  // Three ways of being busy with a friend, each put into the store while the group call is being
  // created.
  it.each<[string, Partial<CallState>]>([
    ["runs", { activeCall: talk }],
    ["is being answered", { incomingCall: { ...friend, isBeingAnswered: true } }],
    ["is being placed", { dialling: { id: "d", userId: "boris", name: "Boris", video: false } }],
  ])("leaves the group's call, and the one that %s goes on", async (_, other) => {
    const announce = vi.spyOn(engine, "sendGroupCallStart").mockResolvedValue();
    api.create.mockImplementation(async () => {
      useCallStore.setState(other);
      return joined({ type: "phone.groupCallCreated" });
    });
    await act(() => startGroupCall("team", "Hikers", { type: "ringAll" }));
    expect(calls()).toMatchObject({ activeCall: null, ...other });
    // The created call is left at once and the chat gets no message about it.
    expect([api.leave.mock.calls, announce.mock.calls, alerts.shown]).toEqual([[["g"]], [], []]);
  });

  // The store passes through the listed states before the answer arrives. In the first row no call
  // is active by then, yet the group must not take over, so looking only at the present state
  // would not do. A ring that was declined leaves the join valid.
  it.each<[string, Partial<CallState>[], string | undefined]>([
    [
      "does not put the user into the group when the friend has hung up",
      [{ activeCall: talk }, { activeCall: null }],
      undefined,
    ],
    ["leaves the screen to a friend who rings", [{ incomingCall: friend }], undefined],
    ["puts the user in after a declined ring", [{ incomingCall: friend }, { incomingCall: null }], "g"],
  ])("%s", async (_, meanwhile, runs) => {
    api.join.mockImplementation(async () => {
      for (const change of meanwhile) useCallStore.setState(change);
      return joined();
    });
    await act(() => joinGroupCall("g", HIKERS));
    expect(calls().activeCall?.id).toBe(runs);
    expect(api.leave.mock.calls).toEqual(runs ? [] : [["g"]]);
  });
});

describe("the end", () => {
  // Sets the answer for later pings only, so the cause takes effect when the next ping goes out.
  const pingAnswers = (error: string) => api.ping.mockRejectedValue(refusal(error));
  // The chat reports that it has no call. That alone does not end the overlay: the outcome depends
  // on what `getById` then says.
  const vanish = () =>
    useGroupCallStore.getState().applyState({ type: "groupCallNone", conversationId: "team" });
  const ENDED = ["Звонок завершён"];

  // The columns after the name are the cause, the number of leave requests and the toasts. A leave
  // is sent when the user hangs up or the room closes, but not when the end comes from the server.
  // For a closed room, the ping's refusal supplies the reason that the user is told.
  it.each<[string, () => unknown, number, string[]]>([
    ["hanging up", () => press("Завершить звонок"), 1, []],
    ["the room's closing", () => conference.readyToClose(), 1, []],
    [
      "the room's closing for another device",
      () => [pingAnswers("GROUP_CALL_DEVICE_REPLACED"), conference.readyToClose()],
      1,
      ["Звонок продолжен на другом устройстве"],
    ],
    [
      "removal from the group, which closes the room",
      () => [pingAnswers("CHAT_NOT_PARTICIPANT"), conference.readyToClose()],
      1,
      ["Вы больше не в этой группе"],
    ],
    ["the server's push", () => calls().notifyGroupCallEnded("g"), 0, ENDED],
    ["a ping of an ended call", () => pingAnswers("GROUP_CALL_ENDED"), 0, ENDED],
    [
      "another device",
      () => pingAnswers("GROUP_CALL_DEVICE_REPLACED"),
      0,
      ["Звонок продолжен на другом устройстве"],
    ],
    [
      "a refused rejoin",
      () => [pingAnswers("GROUP_CALL_NOT_JOINED"), api.join.mockRejectedValue(refusal("GROUP_CALL_ENDED"))],
      0,
      ENDED,
    ],
    ["the call's vanishing from the chat", () => [api.getById.mockResolvedValue(OVER), vanish()], 0, ENDED],
  ])("by %s", async (_, cause, leaves, told) => {
    await join();
    // `void` drops the cause's return value, so that `act` has nothing to wait for.
    act(() => void cause());
    // Long enough for a ping to have gone out and been answered.
    await pass(61_000);
    expect([calls().activeCall, api.leave.mock.calls.length, toasts]).toEqual([null, leaves, told]);
  });

  it("does not wait for a request that hangs", async () => {
    await join();
    // A promise that never settles: the overlay has to give up waiting within the four seconds
    // below.
    api.leave.mockReturnValue(new Promise(() => {}));
    press("Завершить звонок");
    await pass(4000);
    expect(calls().activeCall).toBeNull();
  });

  // The push, the room's closing and the chat's news all arrive for the same call. One toast and
  // no leave request show that the first cause wins.
  it("comes once, however many causes meet", async () => {
    await join();
    act(() => calls().notifyGroupCallEnded("g"));
    conference.readyToClose();
    api.getById.mockResolvedValue(OVER);
    act(vanish);
    await pass(1000);
    expect([calls().activeCall, api.leave.mock.calls.length, toasts]).toEqual([null, 0, ENDED]);
  });

  // In the row of the lagging chat, `getById` still gives the default running call, which
  // outweighs the chat's news. A rejoin succeeds with the answer that `join` has scripted.
  it.each<[string, () => unknown]>([
    ["a ping lost in the network", () => api.ping.mockRejectedValue(new Error("offline"))],
    ["a rejoin that works", () => pingAnswers("GROUP_CALL_NOT_JOINED")],
    ["a chat that lags behind the server", vanish],
    ["the back button", testPlatform.back],
  ])("is not brought on by %s", async (_, event) => {
    await join();
    act(() => void event());
    await pass(61_000);
    expect(calls().activeCall?.id).toBe("g");
  });

  // Ending for all goes through `discard`, so no leave is sent even when that request fails. The
  // user gets a toast about the failure but is not kept in the call.
  it("for all is a moderator's choice, and closes the call here even when it fails", async () => {
    await join({ isModerator: true });
    api.discard.mockRejectedValue(new Error("offline"));
    press("Завершить звонок");
    alerts.press("Завершить для всех");
    await pass(1000);
    expect([calls().activeCall, api.leave.mock.calls, toasts]).toEqual([
      null,
      [],
      ["Не удалось завершить звонок для всех"],
    ]);
  });
});

it("obeys each of a moderator's mutes once, and not before it is connected", async () => {
  await join();
  // This mute arrives while the room is still connecting, so it has to wait and shows no toast
  // yet.
  act(() => calls().notifyGroupCallMute("g"));
  expect(toasts).toHaveLength(0);
  connect();
  // Another change of the room's state renders the overlay again. The toast count stays at one, so
  // the mute already obeyed is not repeated.
  conference.set({ "features/base/participants": { remote: new Map([["1", { id: "1", name: "boris" }]]) } });
  expect(toasts).toHaveLength(1);
  act(() => calls().notifyGroupCallMute("g"));
  // Two mutes were sent, so two muting actions are expected: the one that waited for the
  // connection and the one that came after it.
  expect(conference.dispatched.filter((action) => "muted" in action && action.muted)).toHaveLength(2);
});

describe("another group's invite", () => {
  // Without an end of its own, the invite still has to ring out, which the first test expects
  // after 60 seconds.
  const INVITE = { callId: "other", conversationId: "family", inviterId: "vera", title: "Family" };

  // Runs after the outer setup, so each test here starts in call "g" with the invite already
  // showing.
  beforeEach(async () => {
    await join();
    act(() => calls().setIncomingGroupCall(INVITE));
  });

  it("goes away when it has rung out", async () => {
    await pass(60_000);
    expect([calls().incomingGroupCall, calls().activeCall?.id]).toEqual([null, "g"]);
  });

  it("shows its call while the running one is still being left, and can be taken back until then", async () => {
    // The hanging leave keeps "g" active long enough to see both calls in the store: the old one
    // as `activeCall`, the new one as `joining`.
    api.leave.mockReturnValue(new Promise(() => {}));
    press("Перейти");
    await pass(1000);
    expect(calls()).toMatchObject({ activeCall: { id: "g" }, joining: { conversationId: "family" } });
    takeBackCall();
    await pass(5000);
    // The single join is the one from the setup. None was sent for the family's call, because it
    // was taken back before the old call had been left.
    expect([calls().activeCall, calls().incomingGroupCall, api.join.mock.calls.length]).toEqual([
      null,
      null,
      1,
    ]);
  });

  // The old call is gone by the time the join fails, so the invite is put back and the user can
  // try again.
  it("comes back when the call is left for it and the join fails", async () => {
    api.join.mockRejectedValue(new Error("offline"));
    press("Перейти");
    await pass(1000);
    expect([api.leave.mock.calls, calls().activeCall, calls().incomingGroupCall]).toEqual([
      [["g"]],
      null,
      INVITE,
    ]);
  });
});
