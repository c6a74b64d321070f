/*
 * Runs the chat protocol on a test device against a mocked server and checks how it takes in
 * conversations, queued messages and the encryption status. Many of the tests are about order:
 * they hold one call with `holdNextCall`, change something meanwhile, and let the call proceed to
 * see whether the late result is still accepted. Others make a call fail once and check that the
 * work is repeated.
 */
import { describe, expect, it, vi } from "vitest";
import { refusal } from "../../../tests/support/keyServer";
import {
  annaAndBoris,
  answerOf,
  type Device,
  GROUP,
  holdNextCall,
  hubRefusal,
  until,
  withStoppedClock,
} from "../../../tests/support/protocolWorld";
import { StayOverError } from "../../foundation/errors/stayOverError";
import { beginStay, endStay } from "../../session/account/stay";
import type { ListedConversation } from "../../wire/chat";

withStoppedClock();

/**
 * Carries no members, so the three members that tests later find in the store must have been
 * fetched separately.
 */
const listedGroup = {
  id: GROUP,
  conversationType: "group",
  createdAt: "2020-01-01T00:00:00Z",
} as ListedConversation;

/** Anna's device does not have the group yet, and the server lists it. */
async function setUp() {
  const { anna } = await annaAndBoris();
  await anna.writer.removeConversation(GROUP);
  anna.api.getConversations.mockResolvedValue(answerOf({ conversations: [listedGroup], users: [] }));
  return anna;
}

describe("a connect", () => {
  it("merges the server's list, fetches the members of new groups and sends what was queued", async () => {
    const anna = await setUp();
    // One send is refused, so the message stays queued; the connect has to send it again for its
    // status to become "sent".
    anna.channel.send.mockRejectedValueOnce(hubRefusal("E2EE_PEER_NOT_ENABLED"));
    await anna.write("hello");
    await anna.protocol.onConnected();
    expect(anna.store.conversations[GROUP]?.members).toHaveLength(3);
    await until(async () => expect(await anna.statuses()).toEqual(["sent"]));
  });

  it.each([
    ["removes it when the user is out of it", true],
    ["keeps it when it is only newer than the list", false],
  ])("asks about a group that the list lacks, and %s", async (_, isOut) => {
    // Does not use `setUp`, because here the device must hold the group while the list lacks it.
    const { anna } = await annaAndBoris();
    if (isOut) anna.api.getConversation.mockRejectedValue(refusal("CHAT_NOT_PARTICIPANT"));
    await anna.protocol.onConnected();
    // The store is read after the writer has finished, or a removal could still be on its way.
    await anna.writer.idle();
    expect(GROUP in anna.store.conversations).toBe(!isOut);
  });

  // A list fetched just before a connect serves for that connect and no more: the count stays at 1
  // after the first connect and reaches 2 after the second.
  it("skips the list once when it has just been fetched", async () => {
    const { protocol, api } = await setUp();
    await protocol.fetchConversations();
    await protocol.onConnected();
    expect(api.getConversations).toHaveBeenCalledTimes(1);
    await protocol.onConnected();
    expect(api.getConversations).toHaveBeenCalledTimes(2);
  });
});

it("a list that the server refused is asked for again, and only then counts as taken in", async () => {
  const { protocol, api, sink, store } = await setUp();
  api.getConversations.mockRejectedValueOnce(refusal("INTERNAL"));
  await protocol.fetchConversations();
  // The refused attempt must not report the list as taken in; the report comes once, after the
  // repeated request has succeeded.
  expect(sink.conversationsListed).not.toHaveBeenCalled();
  await vi.advanceTimersByTimeAsync(1000);
  await until(() => expect(store.conversations[GROUP]?.members).toHaveLength(3));
  expect(sink.conversationsListed).toHaveBeenCalledOnce();
});

function holdNextWrite({ db }: Device) {
  // Taken before the spy replaces the method, so that the mock calls the real transaction and not
  // itself.
  const { inTransaction } = db;
  return holdNextCall(vi.spyOn(db, "inTransaction").mockImplementation((work) => inTransaction(work)));
}

// The same removal hits the message at two points, while it is written to the database and while
// it is on its way to the server.
it.each([
  ["stored", holdNextWrite],
  ["sent", ({ channel }: Device) => holdNextCall(channel.send)],
])(
  "a message that was just being %s when its author was out of the group for a moment stays",
  async (_, hold) => {
    const { anna } = await annaAndBoris();
    const step = hold(anna);
    const written = anna.write("typed meanwhile", GROUP);
    // Waits until the held step has really begun, so that the refusal below falls in the middle of
    // it.
    await step.called;
    // Refused once: the next request succeeds, which is how the group comes back with its three
    // members.
    anna.api.getConversation.mockRejectedValueOnce(refusal("CHAT_NOT_PARTICIPANT"));
    const asked = anna.protocol.fetchOrForget(GROUP);
    // Gives the refusal a turn of the event loop to take effect before the held step goes on.
    await new Promise(setImmediate);
    step.proceed();
    await Promise.all([written, asked]);
    await anna.writer.idle();
    expect([await anna.bodies(GROUP), await anna.statuses(GROUP)]).toEqual([["typed meanwhile"], ["sent"]]);
    expect(anna.store.conversations[GROUP]?.members).toHaveLength(3);
  },
);

it("a group that could not be stored is asked for again", async () => {
  const { protocol, writer, store } = await setUp();
  // The server's answer is fine and only storing it fails, once. The caller gets the error, and
  // the group is still asked for again a second later.
  vi.spyOn(writer, "upsertGroupConversation").mockRejectedValueOnce(new Error("disk full"));
  await expect(protocol.fetchOrForget(GROUP)).rejects.toThrow("disk full");
  await vi.advanceTimersByTimeAsync(1000);
  await until(() => expect(store.conversations[GROUP]?.members).toHaveLength(3));
});

it("an answer that the news of a removal has overtaken does not bring the group back", async () => {
  const { protocol, api, store } = await setUp();
  const answer = holdNextCall(api.getConversation);
  const hydrating = protocol.fetchOrForget(GROUP);
  // The news arrives while the first answer is held, so that answer is outdated by the time it
  // proceeds. The server refuses from then on, and the group must stay away.
  protocol.noteConversationUpdate(GROUP);
  api.getConversation.mockRejectedValue(refusal("CHAT_NOT_PARTICIPANT"));
  answer.proceed();
  await hydrating;
  expect(store.conversations[GROUP]).toBeUndefined();
});

it("the next user's encryption status is not that of the last, which was still on its way", async () => {
  const { protocol, e2ee } = await setUp();
  const fetchStatus = vi.fn(e2ee.fetchStatus);
  e2ee.fetchStatus = fetchStatus;
  const first = holdNextCall(fetchStatus);
  const syncs = [protocol.syncE2eeStatus()];
  await first.called;
  // Stopping ends the first user's run while its request is pending. The second sync must make a
  // request of its own and not join the old one, hence two calls.
  protocol.stop();
  syncs.push(protocol.syncE2eeStatus());
  first.proceed();
  await Promise.all(syncs);
  expect(fetchStatus).toHaveBeenCalledTimes(2);
});

it("the server's list takes back nothing that has changed since it was asked for", async () => {
  const { anna } = await annaAndBoris();
  const streak = { style: "fire", length: 2, best: 2 };
  const listed = { ...listedGroup, muteUntil: null, pinnedAt: null, streak } as ListedConversation;
  anna.api.getConversations.mockResolvedValue(answerOf({ conversations: [listed], users: [] }));
  const list = holdNextCall(anna.api.getConversations);
  const fetching = anna.protocol.fetchConversations();
  // The mute, the pin and the streak's style differ from what the list says, so a value taken back
  // by the list would show.
  const since = {
    muteUntil: 4_000_000_000_000,
    pinnedAt: 5,
    streak: { ...streak, style: "ice" },
    streakHidden: true,
  };
  // Changes the group after the list was asked for and before it arrives.
  await anna.writer.updateStoreColumns(GROUP, () => since);
  list.proceed();
  await fetching;
  expect(anna.store.conversations[GROUP]).toMatchObject(since);
});

describe("an answer for a user who has signed out", () => {
  it("is dropped when it is the list, and the next user's connect fetches their own", async () => {
    const { protocol, api, store } = await setUp();
    const list = holdNextCall(api.getConversations);
    const fetching = protocol.fetchConversations();
    endStay();
    beginStay("clara");
    // The list is released after the next user's stay has begun, so it reaches the protocol in the
    // wrong stay.
    list.proceed();
    await fetching;
    expect(store.conversations[GROUP]).toBeUndefined();
    await protocol.onConnected();
    // The second request proves that the dropped list did not count as just fetched; otherwise
    // this connect would have skipped its own.
    expect(api.getConversations).toHaveBeenCalledTimes(2);
  });

  it("is dropped when it is one conversation", async () => {
    const { protocol, store } = await setUp();
    const fetching = protocol.fetchConversation(GROUP);
    endStay();
    beginStay("clara");
    // A caller who asked for a single conversation gets the error, whereas `fetchConversations`
    // above completes quietly.
    await expect(fetching).rejects.toThrow(StayOverError);
    expect(store.conversations[GROUP]).toBeUndefined();
  });
});

it.each([
  ["activates a device that has no keys", undefined, "this-device"],
  ["waits for the switch on a device that is not the primary", refusal("E2EE_NOT_PRIMARY"), "pending-switch"],
  ["keeps its last state when the server cannot be reached", new Error("offline"), "unknown"],
])("the encryption status %s, once for all who ask", async (_, failure, state) => {
  const { protocol, e2ee, store } = await setUp();
  // Without keys on the server the device has to publish its own, which is the call that the rows
  // let succeed or fail.
  await e2ee.api.dropKeys();
  const publish = vi.spyOn(e2ee.api, "publishKeys");
  // In the first row there is no failure, and the spy passes the call through to the key server of
  // the test.
  if (failure) publish.mockRejectedValue(failure);
  // Both callers ask at the same time and must share one run, so the keys are published once even
  // when that fails.
  await Promise.all([protocol.syncE2eeStatus(), protocol.syncE2eeStatus()]);
  expect(store.e2eeState).toBe(state);
  expect(publish).toHaveBeenCalledOnce();
});
