import { expect, it } from "vitest";
import { backendPerTest, befriend, signUp } from "../../tests/support/wireClient";

const backend = backendPerTest();

it("pages through the log with the cards of those it names, the same after a restart", async () => {
  const [alice, boris] = await Promise.all([signUp(backend, "alice"), signUp(backend, "boris")]);
  const hub = await alice.connect();
  const { state } = await hub.invoke("Subscribe", null, 100);
  await befriend(boris, alice);
  expect((await hub.heard()).nudges).toBe(2);

  const read = (pts: string) => alice.call("updates.getDifference", { pts, limit: 1 });
  const first = await read(state.pts);
  const second = await read(first.state.pts);
  expect([first, second, await read(second.state.pts)]).toMatchObject([
    { updates: [{ action: { type: "requested" } }], users: [{ id: boris.userId }], hasMore: true },
    { updates: [{ action: { type: "accepted" } }], hasMore: false },
    { type: "updates.differenceEmpty", state: second.state },
  ]);

  await hub.invoke("Ack", second.state.pts);
  await backend.restart();
  expect(await read(state.pts)).toEqual(first);
});

it.each(["0", "999", "1.5", "soon"])("asks for a resync from the unknown position %s", async (pts) => {
  const alice = await signUp(backend, "alice");
  expect(await alice.call("updates.getDifference", { pts, limit: 100 })).toEqual({
    type: "updates.differenceTooLong",
    state: await alice.call("updates.getState"),
  });
});
