/*
 * Cuts connections, drops answers, restarts the server and kills phones in the middle of sending
 * or receiving, then checks that both sides end with the same messages, once and in order. Faults
 * are injected by replacing methods of a running app or through its test platform, and relaunch
 * continues from what the killed phone had stored. The group that runs for direct chats and groups
 * alike gets new users for each test, while the backend is shared by the whole suite.
 */
import { describe, expect, it, vi } from "vitest";
import { draftConversationId } from "../../src/chatdata/conversations/draftConversation";
import { wait } from "../../src/platform/clock";
import {
  backendForMessengers,
  befriend,
  directChat,
  expectBodies,
  groupChat,
  type Messenger,
  newUser,
  relaunch,
  soon,
} from "../support/messengers";
import { seededRandom } from "../support/seededRandom";

const backend = backendForMessengers();

const numbered = (prefix: string, count: number) => Array.from({ length: count }, (_, n) => `${prefix} ${n}`);

/**
 * Each turn lets the callbacks that are already due run, without real time having to pass. A count
 * of 0 returns at once.
 */
async function letTurnsPass(count: number) {
  for (let turn = 0; turn < count; turn++) await new Promise(setImmediate);
}

/** The next messages and commands arrive, but their sender does not hear of it. */
function loseAnswers({ app }: Messenger, count: number) {
  let left = count;
  // The counter goes down only for this one call, as && stops at others. With a count of 1 the
  // first send sees 1 and loses its answer, and the next sees 0 and is left alone. Infinity stays
  // Infinity, so it never runs out.
  app.testPlatform.failCalls((call) => (call === "hub SendMessage" && left-- > 0 ? "unanswered" : undefined));
}

/** Each message that is left counts once, none waits to be decrypted, and its writer has heard of the last one's ACK. */
async function expectSettled(reader: Messenger, writer: Messenger, chat: string) {
  const received = (await reader.messages(chat)).filter(
    ({ senderId, deleted }) => senderId === writer.userId && !deleted,
  );
  await soon(() => {
    // The last received message must exist: if the writer has no undeleted message in the chat,
    // at(-1) is undefined and this throws. Call it only for a writer who has one left.
    expect(writer.conversation(chat)?.peerDeliveredUpTo).toBeGreaterThanOrEqual(received.at(-1)!.sentAt);
    expect(reader.app.useChatStore.getState().pendingIncoming).toEqual({});
  });
  // This holds only as long as the reader has not marked anything in the chat as read.
  expect(reader.conversation(chat)?.unreadCount).toBe(received.length);
  expect(await reader.app.chatDbLazy.countAllUndecryptable()).toBe(0);
}

describe.each([
  ["a direct chat", directChat],
  ["a group", groupChat],
])("in %s", (_, open) => {
  async function setUp() {
    const [anna, boris] = [await newUser(backend, "annushka"), await newUser(backend, "borislav")];
    return { anna, boris, chat: await open(anna, boris) };
  }

  it("connections that are cut at random lose, double, reorder and fail nothing", async () => {
    const { anna, boris, chat } = await setUp();
    const COUNT = 200;

    async function chatAway(writer: Messenger, seed: number) {
      // Fixed seeds make the choices of victims, delays and batch sizes the same in every run,
      // though the moment at which a cut strikes may still differ.
      const random = seededRandom(seed);
      const bodies = numbered(writer.userName, COUNT);
      while (bodies.length > 0) {
        const victim = random.pick([{ userId: anna.userId }, { userId: boris.userId }, {}]);
        // The cut runs beside the writes below, a few turns after they begin, so it can strike in
        // the middle of them. Without a cut this is false, and awaiting that does nothing.
        const cut = random.chance(0.4) && letTurnsPass(random.int(0, 8)).then(() => backend.cutHub(victim));
        // splice takes the next few bodies from the front and so brings the loop to its end. The
        // writes of one batch start together, yet their order must be kept.
        await Promise.all(bodies.splice(0, random.int(1, 6)).map((body) => writer.write(chat, body)));
        await cut;
      }
    }
    await Promise.all([chatAway(anna, 1), chatAway(boris, 2)]);

    for (const reader of [anna, boris]) {
      await soon(async () => {
        const bodies = await reader.bodies(chat);
        expect(bodies).toHaveLength(2 * COUNT);
        for (const { userName } of [anna, boris]) {
          // How the two writers' messages interleave is not fixed, so each writer's 200 are
          // checked on their own. That both phones show the same mixture is checked after the
          // loop.
          expect(bodies.filter((body) => body.startsWith(userName))).toEqual(numbered(userName, COUNT));
        }
      });
      await expectSettled(reader, reader === anna ? boris : anna, chat);
      await soon(async () => expect((await reader.app.getAllKeys()).join()).not.toContain("decryptJournal"));
    }
    expect(await anna.bodies(chat)).toEqual(await boris.bodies(chat));
    // console.log has to be a mock already, since vi.mocked changes only its type. If the wording
    // of that log line changes, this finds nothing and the test fails.
    const repeats = vi.mocked(console.log).mock.calls.filter(([line]) => String(line).includes("повторю"));
    // Without this the test would also pass if each cut had missed the sends.
    expect(repeats.length, "sends that a cut has hit").toBeGreaterThan(0);
  });

  it("an edit and a deletion whose answers were lost are made by both", async () => {
    const { anna, boris, chat } = await setUp();
    for (const body of ["typo", "regretted"]) await anna.write(chat, body);
    // Armed anew before each change, because the one loss is used up by the first send.
    loseAnswers(anna, 1);
    await anna.edit(chat, "typo", "fixed");
    loseAnswers(anna, 1);
    await anna.deleteForAll(chat, "regretted");
    await expectBodies(chat, ["fixed", ""], anna, boris);
  });

  it("a first message that is written offline goes out at the next connection", async () => {
    const { anna, boris, chat } = await setUp();
    await anna.goOffline();
    const sent = anna.write(chat, "Are you there?");
    // The message is in the writer's own thread before it is sent. The write itself is awaited
    // only after the connection is back.
    await anna.find(chat, "Are you there?");
    await letTurnsPass(50);
    anna.goOnline();
    await sent;
    await expectBodies(chat, ["Are you there?"], anna, boris);
  });

  it("a message from a short outage goes out although its sender has looked away", async () => {
    const { anna, boris, chat } = await setUp();
    await anna.goOffline();
    const sent = anna.write(chat, "on my way");
    anna.app.testPlatform.appState.set("background");
    await anna.find(chat, "on my way");
    anna.goOnline();
    await sent;
    await expectBodies(chat, ["on my way"], anna, boris);
  });

  it("a confirmed number, which signs in anew and closes the database, loses nothing that is under way", async () => {
    const { anna, boris, chat } = await setUp();
    const { apiTransport, auth } = boris.app;
    const phoneNumber = "+79161234567";
    const request = { phoneNumber, codeType: "sms", tier: "free" };
    const { authHash } = (await apiTransport.post("/api/account.sendConfirmPhoneCode", request)).data;
    const code = await backend.latestCode(phoneNumber);
    const bodies = numbered("message", 40);

    const sends = Promise.all(bodies.map((body) => anna.write(chat, body)));
    // Waits until delivery has begun, so that the new sign-in falls among the forty writes and not
    // before them.
    await boris.find(chat, "message 0");
    const { user, tokens } = (await apiTransport.post("/api/account.confirmPhone", { authHash, code })).data;
    await auth().setAuth(user, tokens.accessToken, tokens.refreshToken);
    await sends;
    await expectBodies(chat, bodies, boris);

    await boris.write(chat, "answer");
    await expectBodies(chat, [...bodies, "answer"], anna, boris);
  });

  it("a restart of the server keeps what waited there, and what was written meanwhile follows", async () => {
    const { anna, boris, chat } = await setUp();
    await boris.write(chat, "before");
    await anna.find(chat, "before");
    await boris.goOffline();
    await anna.write(chat, "waited");

    let meanwhile: Promise<unknown> | undefined;
    await backend.restart(async () => {
      // "meanwhile" has to be written after the phone has noticed the outage, not into a
      // connection that it still believes in.
      await soon(() => expect(anna.app.isConnected()).toBe(false));
      // The promise is kept for later and not awaited here, since the write needs a server that is
      // running again.
      meanwhile = anna.write(chat, "meanwhile");
      await anna.find(chat, "meanwhile");
    });
    await meanwhile;
    boris.goOnline();
    await boris.write(chat, "after");

    await expectBodies(chat, ["before", "waited", "meanwhile", "after"], anna, boris);
  });

  it("a phone that is killed again and again in mid-delivery ends with every message once", async () => {
    const { anna, boris: first, chat } = await setUp();
    // Killed before anything is written, so all 400 messages, the edit and the deletion are
    // waiting when it is first started again.
    first.kill();
    const bodies = numbered("message", 400);
    for (const body of bodies) await anna.write(chat, body);
    await anna.edit(chat, "message 7", "edited");
    await anna.deleteForAll(chat, "message 399");

    // After so many steps more: within a batch, at its commit, and between the commit and the ACK.
    let boris = first;
    for (const steps of [1, 2, 30, 51, 52, 100, 101]) {
      // Each round starts from what the round before had stored, and its steps are counted anew,
      // because dieAtStep wraps the methods of the newly started app.
      const doomed = await relaunch(backend, boris);
      // Completes when the phone is dead. If fewer steps came than were asked for, this would wait
      // until the test times out.
      await new Promise((died) => dieAtStep(doomed, steps, died));
      boris = doomed;
    }
    boris = await relaunch(backend, boris);

    // Numbering begins at 0, so "message 7" is at index 7 and "message 399" is the last. with()
    // returns a copy and leaves the list as it was.
    await expectBodies(chat, bodies.with(7, "edited").with(399, ""), boris);
    // The deleted message does not count, so 399 unread ones are expected; the edited one counts
    // once.
    await expectSettled(boris, anna, chat);
    await boris.write(chat, "still here");
    await anna.find(chat, "still here");
  });

  it("a sender who is killed before the answer finds the message failed, and its retry shows once", async () => {
    const { anna, boris, chat } = await setUp();
    // The phone dies at the moment it would note the new status. The server has the message by
    // then, but the sender's database does not know it.
    anna.app.chatWriter.setStatus = () => new Promise(anna.kill);
    // Not awaited, as its writer does not live to see it finished.
    void anna.write(chat, "once");
    await boris.find(chat, "once");

    const again = await relaunch(backend, anna);
    await soon(async () => expect(await again.messages(chat)).toMatchObject([{ status: "failed" }]));
    // The retry goes out under the message id that Boris already has, so his phone can tell that
    // it is the same message.
    await again.app.retrySendMessage(chat, (await again.messages(chat))[0]!.msgId);
    await again.write(chat, "next");
    await expectBodies(chat, ["once", "next"], again, boris);
    await expectSettled(boris, again, chat);
  });
});

it("an edit and a reaction that everybody has do not fail although the network went with the answer", async () => {
  const [anna, boris] = [await newUser(backend, "annushka"), await newUser(backend, "borislav")];
  const chat = await directChat(anna, boris);
  await anna.write(chat, "typo");
  const reactions = async ({ app }: Messenger) =>
    (await app.chatDbLazy.getReactions(chat)).map(({ emoji }) => emoji.join());

  async function loseNetworkAfter(arrival: Promise<unknown>) {
    await arrival;
    await anna.goOffline();
    // The repeat comes after 2 s.
    await wait(3000);
    anna.goOnline();
  }
  loseAnswers(anna, 1);
  // The 3 s without network begin once Boris has the edit, so the repeat that is due after 2 s
  // finds no connection. The edit must still complete without an error.
  await Promise.all([anna.edit(chat, "typo", "fixed"), loseNetworkAfter(boris.find(chat, "fixed"))]);

  loseAnswers(anna, 1);
  await anna.react(chat, "fixed", "👍");
  await loseNetworkAfter(soon(async () => expect(await reactions(boris)).toEqual(["👍"])));
  // The reaction was awaited before the network went, so its return does not show that the sending
  // was settled. The empty list does.
  await soon(async () => expect(await anna.app.chatDbLazy.unsentReactions()).toEqual([]));
  expect(await reactions(anna)).toEqual(["👍"]);
});

// The last two columns are what Anna and Boris are left with. A message taken back disappears from
// Anna's phone, while on Boris's, which had received it, an emptied row remains.
it.each([
  ["corrected", (anna: Messenger, chat: string) => anna.edit(chat, "typo", "fixed"), ["fixed"], ["fixed"]],
  [
    "taken back",
    async ({ app, find }: Messenger, chat: string) => app.cancelUnsent(chat, await find(chat, "typo")),
    [],
    [""],
  ],
])(
  "a first message that has arrived without an answer can be %s offline",
  async (_, change, left, arrived) => {
    const [anna, boris] = [await newUser(backend, "annushka"), await newUser(backend, "borislav")];
    await befriend(anna, boris);
    // Boris receives the message, but Anna's phone goes on believing that it has not been sent.
    loseAnswers(anna, Infinity);
    await anna.app.sendTextMessage(draftConversationId(boris.userId), boris.userId, { body: "typo" });
    anna.app.sendFirstMessages();
    const chat = await boris.app.resolveDirectConversation(anna.userId);
    await boris.find(chat, "typo");
    await anna.goOffline();
    // The change has to meet a message that counts as unsent, so wait until it is back in the
    // queue.
    await soon(async () => expect(await anna.messages(chat)).toMatchObject([{ status: "queued" }]));

    await change(anna, chat);
    // A count of 0 ends the losses, since the first send already finds nothing left to lose. This
    // has to come before the connection returns.
    loseAnswers(anna, 0);
    anna.goOnline();
    await expectBodies(chat, arrived, boris);
    await expectBodies(chat, left, anna);
  },
);

it.each([
  ["before its commit", false],
  ["between its commit and its ACK", true],
])(
  "a phone that is killed with a batch %s, and the next one opened, reads on from the journal",
  async (_, commits) => {
    const [anna, first] = [await newUser(backend, "annushka"), await newUser(backend, "borislav")];
    const chat = await directChat(anna, first);
    await first.goOffline();
    const bodies = numbered("message", 120);
    for (const body of bodies) await anna.write(chat, body);
    await anna.edit(chat, "message 49", "edited");
    // She cannot be asked to send anything again.
    anna.kill();

    const { chatWriter, e2ee, useChatStore } = first.app;
    // The originals are taken before they are replaced, or the replacements below would call
    // themselves.
    const [{ appendIncoming }, { openFranking }] = [chatWriter, e2ee];
    // Infinity keeps the wait below from ending before a batch has been written, as no number of
    // opened messages exceeds it.
    let [opened, written] = [0, Infinity];
    e2ee.openFranking = async (...args) => {
      // The first batch must not be written merely because the rest has not come yet.
      if (opened++ === 0) await soon(() => expect(useChatStore.getState().pendingIncoming[chat]).toBe(120));
      return openFranking(...args);
    };
    chatWriter.appendIncoming = async (messages, options) => {
      // With commits the rows are in the database when the phone dies, and without them only the
      // journal knows the messages that were opened.
      if (commits) await appendIncoming(messages, options);
      written = messages.length;
      // The write never returns, so whatever was to follow it, the ACK among others, does not
      // happen.
      return new Promise(() => undefined);
    };
    first.goOnline();
    // Waits until the next batch has been started. If the batch written held 50 messages, 51 must
    // have been opened.
    await soon(() => expect(opened).toBeGreaterThan(written));
    first.kill();

    const journalOf = ({ app }: Messenger) =>
      Object.keys(app.testPlatform.kv.dump()).filter((key) => key.includes("decryptJournal"));
    // A dead phone's key-value store can still be read. The number of entries must follow the
    // batches, not the many messages opened.
    expect(journalOf(first).length, "items, each for a whole batch").toBeOneOf([1, 2, 3]);
    const boris = await relaunch(backend, first);
    await expectBodies(chat, bodies.with(49, "edited"), boris);
    // The edit of "message 49" is no message of its own, and nothing read twice may count twice:
    // 120, not 121 or more.
    expect(boris.conversation(chat)?.unreadCount).toBe(120);
    await soon(() => expect(journalOf(boris)).toEqual([]));
  },
);

/** A step is the check of an opened message or the write of a batch. */
function dieAtStep({ app, kill }: Messenger, steps: number, died: (value?: unknown) => void) {
  let left = steps;
  function step() {
    // Reaches zero exactly once. Later steps take the counter below zero, so a dead phone is not
    // killed again.
    if (--left !== 0) return;
    kill();
    died();
  }
  const { openFranking } = app.e2ee;
  const { appendIncoming } = app.chatWriter;
  // finally hands on the result but runs the step before the caller gets it. So a death at a
  // batch's write comes after the commit and before anything the caller does next. Failed calls
  // count as steps too.
  app.e2ee.openFranking = (...args) => openFranking(...args).finally(step);
  app.chatWriter.appendIncoming = (...args) => appendIncoming(...args).finally(step);
}
