import { expect, it, vi } from "vitest";
import { later } from "../../../tests/support/scriptedPhone";
import { keepValue } from "../../foundation/keepValue";
import type { GroupCallState } from "../../wire/phone";
import { createGroupCallSnapshot, parseKnownCalls } from "./groupCallSnapshot";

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
  let text = stored ? JSON.stringify(stored) : null;
  const place = { name: "groupCalls", read: async () => text, write: async (next: string) => (text = next) };
  const kept = keepValue(place, parseKnownCalls);
  const api = { getByConversation: vi.fn(async () => NONE), getById: vi.fn(async (id: string) => ended(id)) };
  const isNotFound = (error: unknown) => error === 404;
  const calls = createGroupCallSnapshot({ calls: () => kept, api, isNotFound, warn: vi.fn() });
  return { kept, api, calls, disk: () => turn().then(() => JSON.parse(text ?? "")) };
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
  expect(given.kept.known.summaries.old).toEqual(ENDED);
  expect(given.kept.known.live.team?.callId).toBe(liveId);
});

it("takes the hub's participants for the running call, and asks the server about any other", () => {
  const { kept, api, calls } = setUp();
  calls.applyState(running("a"));
  calls.applyParticipants({ conversationId: "team", callId: "a", participants: [{ userId: "vera" }] });
  for (const callId of ["b", "c"])
    calls.applyParticipants({ conversationId: "team", callId, participants: [] });
  expect(kept.known.live.team).toEqual({ callId: "a", participants: ["vera"] });
  expect(kept.known.summaries).toEqual({ a: { kind: "active", participants: ["vera"] } });
  expect(api.getByConversation).toHaveBeenCalledOnce();
});

it("ignores a call of another conversation, and asks only once for one that does not exist", async () => {
  const { kept, api, calls } = setUp();
  await calls.ensureSummary("foreign", "family");
  api.getById.mockRejectedValueOnce("offline").mockRejectedValue(404);
  for (let round = 0; round < 3; round++) await calls.ensureSummary("ghost", "team");
  expect(kept.known.summaries).toEqual({});
  expect(api.getById).toHaveBeenCalledTimes(3);
});

it("removes an ended call from the stored ones, though it hears of the end before it has read them", async () => {
  const live = { team: { callId: "a", participants: [] }, family: { callId: "b", participants: [] } };
  const { calls, disk } = setUp({ live, summaries: { c: ENDED } });
  calls.applyState(ended("a"));
  expect(await disk()).toEqual({ live: { family: live.family }, summaries: { a: ENDED, c: ENDED } });
});

it.each([
  [true, { old: ENDED }],
  [false, {}],
])("lets neither a late answer nor a late read undo clear(%s)", async (keepEnded, summaries) => {
  const { kept, api, calls, disk } = setUp({ live: { family: { callId: "b", participants: [] } } });
  const answer = later<GroupCallState>();
  api.getByConversation.mockReturnValue(answer.promise);
  calls.applyState(ended("old"));
  calls.applyState(running("a"));
  const pending = [calls.refresh("team"), calls.hydrate()];

  calls.clear(keepEnded);
  answer.resolve(running("late"));
  await Promise.all(pending);
  expect(kept.known).toEqual({ live: {}, summaries });
  expect(await disk()).toEqual({ live: {}, summaries });
});
