import { expect, it, vi } from "vitest";
import { later } from "../../../tests/support/scriptedPhone";
import type { GroupCallState } from "../../wire/phone";
import { createGroupCallSnapshot, type GroupCallSnapshotState } from "./groupCallSnapshot";

const running = (id: string, conversationId = "team"): GroupCallState => ({
  type: "groupCall",
  id,
  conversationId,
  participants: [{ userId: "boris" }],
  invited: [],
  ringUsed: 0,
  ringMax: 8,
  selfInCall: false,
});
const ended = (id: string, conversationId = "team"): GroupCallState => ({
  type: "groupCallDiscarded",
  id,
  conversationId,
  duration: 45,
  participantsCount: 3,
});
const NONE: GroupCallState = { type: "groupCallNone", conversationId: "team" };
const ENDED = { kind: "ended", durationSec: 45, participantsCount: 3 };
const turn = () => new Promise((resolve) => setTimeout(resolve));

function setUp(stored?: object) {
  const state: GroupCallSnapshotState = { live: {}, summaries: {}, hydrated: false };
  let text = stored && JSON.stringify(stored);
  const read = vi.fn(async () => text);
  const api = { getByConversation: vi.fn(async () => NONE), getById: vi.fn(async (id: string) => ended(id)) };
  const calls = createGroupCallSnapshot({
    state: { get: () => state, set: (change) => Object.assign(state, change) },
    kv: () => ({ get: read, set: async (_, written) => (text = written) }),
    api,
    isNotFound: (error) => error === 404,
    warn: vi.fn(),
  });
  return { state, api, calls, read, disk: () => turn().then(() => JSON.parse(text ?? "")) };
}

it.each<[string, (given: ReturnType<typeof setUp>) => unknown, string | undefined]>([
  ["the conversation has no call any more", ({ calls }) => calls.refresh("team"), undefined],
  ["a new call has replaced it", ({ calls }) => calls.applyState(running("new")), "new"],
  [
    "the hub says so",
    ({ calls }) =>
      calls.applyParticipants({ conversationId: "team", callId: "old", participants: [], ended: true }),
    undefined,
  ],
])("learns how a call ended when %s", async (_, happen, liveId) => {
  const given = setUp();
  given.calls.applyState(running("old"));
  happen(given);
  await turn();
  expect(given.state.summaries.old).toEqual(ENDED);
  expect(given.state.live.team?.callId).toBe(liveId);
});

it("takes the hub's participants for the running call, and asks the server about any other", () => {
  const { state, api, calls } = setUp();
  calls.applyState(running("a"));
  calls.applyParticipants({ conversationId: "team", callId: "a", participants: [{ userId: "vera" }] });
  for (const callId of ["b", "c"])
    calls.applyParticipants({ conversationId: "team", callId, participants: [] });
  expect(state.live.team).toEqual({ callId: "a", participants: ["vera"] });
  expect(state.summaries).toEqual({ a: { kind: "active", participants: ["vera"] } });
  expect(api.getByConversation).toHaveBeenCalledOnce();
});

it("ignores a call of another conversation, and asks only once for one that does not exist", async () => {
  const { state, api, calls } = setUp();
  await calls.ensureSummary("foreign", "family");
  api.getById.mockRejectedValueOnce("offline").mockRejectedValue(404);
  for (let round = 0; round < 3; round++) await calls.ensureSummary("ghost", "team");
  expect(state.summaries).toEqual({});
  expect(api.getById).toHaveBeenCalledTimes(3);
});

it("keeps what is stored when it writes before its first read, except what it has removed", async () => {
  const live = { team: { callId: "a", participants: [] }, family: { callId: "b", participants: [] } };
  const { state, calls, read, disk } = setUp({ live, summaries: { c: ENDED } });
  read.mockRejectedValueOnce("disk I/O error");
  await calls.hydrate();
  calls.applyState(NONE);
  await calls.hydrate();
  expect(state.live).toEqual({ family: live.family });
  expect(await disk()).toEqual({ live: { family: live.family }, summaries: { c: ENDED } });
});

it.each([
  [true, { old: ENDED }],
  [false, {}],
])("lets neither a late answer nor a late read undo clear(%s)", async (keepEnded, summaries) => {
  const { state, api, calls, disk } = setUp({ live: { family: { callId: "b", participants: [] } } });
  const answer = later<GroupCallState>();
  api.getByConversation.mockReturnValue(answer.promise);
  calls.applyState(ended("old"));
  calls.applyState(running("a"));
  const pending = [calls.refresh("team"), calls.hydrate()];

  calls.clear(keepEnded);
  answer.resolve(running("late"));
  await Promise.all(pending);
  expect(state).toEqual({ live: {}, summaries, hydrated: true });
  expect(await disk()).toEqual({ live: {}, summaries });
});
