/*
 * Checks how a device catches up with the update log, first over the wire and then on the log
 * functions directly. The first tests page through a short log and ask from positions it does not
 * have. The last one overfills a log until it is trimmed and looks at what survives.
 */
import { expect, it } from "vitest";
import { backendPerTest, befriend, signUp } from "../../tests/support/wireClient";
import type { Caller } from "../backend";
import { emptyState } from "../state/state";
import { appendUpdate, emptyLog, trimLog } from "./log";
import { readPage } from "./pages";

const backend = backendPerTest();

it("pages through the log with the cards of those it names, the same after a restart", async () => {
  const [alice, boris] = await Promise.all([signUp(backend, "alice"), signUp(backend, "boris")]);
  const hub = await alice.connect();
  const { state } = await hub.invoke("Subscribe", null, 100);
  await befriend(boris, alice);
  // One nudge for the request and one for its acceptance.
  expect((await hub.heard()).nudges).toBe(2);

  const read = (pts: string) => alice.call("updates.getDifference", { pts, limit: 1 });
  const first = await read(state.pts);
  const second = await read(first.state.pts);
  expect([first, second, await read(second.state.pts)]).toMatchObject([
    { updates: [{ action: { type: "requested" } }], users: [{ id: boris.userId }], hasMore: true },
    { updates: [{ action: { type: "accepted" } }], hasMore: false },
    { type: "updates.differenceEmpty", state: second.state },
  ]);

  // Neither the acknowledgement nor the restart may take anything from the log: the old position
  // still gives the same page.
  await hub.invoke("Ack", second.state.pts);
  await backend.restart();
  expect(await read(state.pts)).toEqual(first);
});

// A new log starts at 1, so 0 lies before it and 999 behind its end; the other two are no whole
// numbers.
it.each(["0", "999", "1.5", "soon"])("asks for a resync from the unknown position %s", async (pts) => {
  const alice = await signUp(backend, "alice");
  expect(await alice.call("updates.getDifference", { pts, limit: 100 })).toEqual({
    type: "updates.differenceTooLong",
    state: await alice.call("updates.getState"),
  });
});

it("tells a device that was away of takeovers and of a chat's last deletion, however much a contact has put behind them", () => {
  // With no devices in the map, appending has nobody to nudge and never looks for the connections
  // this backend lacks.
  const account = { id: "alice", devices: new Map(), log: emptyLog() };
  const device = { id: "phone" };
  const caller = { account, device, session: {}, backend: { state: emptyState() } } as unknown as Caller;
  const tell = (update: Parameters<typeof appendUpdate>[2]) =>
    appendUpdate(caller.backend, caller.account, update);
  const warning = {
    type: "updatePeerSecurity",
    userId: "carol",
    event: "accountCompromised",
    level: "compromised",
    at: "2026-01-01T00:00:00.000Z",
  } as const;

  // Each round appends 11,002 entries, enough for a trim to the latest 10,000, which pushes out
  // the warning and the deletion at its head. Both warnings survive, but of the two deletions of
  // chat "c" only the later, which the `date` tells apart.
  for (const update of [warning, { ...warning, userId: "boris" }]) {
    tell(update);
    tell({ type: "updateChatDeleted", conversationId: "c", date: update.userId });
    for (let n = 0; n < 11_000; n++)
      tell({ type: "updateChatStreakStyle", conversationId: "c", style: `${n}` });
    trimLog(caller.account);
  }
  const first = readPage(caller, "1", 100);
  expect(first).toMatchObject({ updates: [warning, { userId: "boris" }, { date: "boris" }], hasMore: true });
  expect(readPage(caller, first.state.pts, 100).type).toBe("updates.differenceTooLong");
});
