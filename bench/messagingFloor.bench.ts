/*
 * Compares the processor time per message of the real apps with that of the bare floor, for live
 * messages and for a catch-up. Each round gives the same texts first to the floor and then to the
 * apps, and the reports use medians of the last rounds, once the warm-up is over. Both sides keep
 * their chats and sessions from round to round, so history grows alike. At the end the stored
 * texts of both must equal those of all rounds, which shows that the two did the same work.
 */
import { afterAll, beforeAll, expect, it } from "vitest";
import { chunks } from "../src/foundation/lists";
import { backendForMessengers, directChat, type Messenger, newUser } from "../tests/support/messengers";
import { type BundledBackend, bundleBackend, type ServerProcess } from "../tests/support/serverProcess";
import { MESSAGES_IN_A_ROW, sampleTexts } from "./messaging/figures";
import { floorPhones } from "./messaging/floor";
import { pourOut } from "./messaging/pourOut";
import { median, report } from "./report";

// Two whole apps against the floor, in turns, by the processor time of this process. The floor has no server,
// so the backend has a process of its own, and its time is told apart.

const ROUNDS = 5;
/** They come first, and are not counted: the code is still being compiled. */
const WARM_UP_MESSAGES = 1000;
const LIVE_MESSAGES = 200;
const BACKLOG = 2000;

interface Round {
  floorMs: number;
  appMs: number;
  serverMs: number;
}

let bundle: BundledBackend;
let server: ServerProcess;
/**
 * The callback needs the bundle that beforeAll builds. It also leaves the started process in
 * server, where inTurns reads its processor time.
 */
const backend = backendForMessengers(async (options) => {
  server = await bundle.start(options);
  return server;
});

beforeAll(async () => {
  bundle = await bundleBackend();
});
afterAll(() => bundle.remove());

async function cpuMsOf(run: () => Promise<void>): Promise<number> {
  const before = process.cpuUsage();
  await run();
  // Given the earlier reading, cpuUsage returns the difference in microseconds: 1,200,000 of user
  // and 300,000 of system time make 1,500 ms. Time spent merely waiting does not count.
  const { user, system } = process.cpuUsage(before);
  return (user + system) / 1000;
}

async function inTurns(floor: () => Promise<void>, app: () => Promise<void>): Promise<Round> {
  const floorMs = await cpuMsOf(floor);
  // The backend's counter is read right around the apps' turn, so its work during the floor's turn
  // is left out.
  const serverBefore = await server.cpuMs();
  const appMs = await cpuMsOf(app);
  return { floorMs, appMs, serverMs: (await server.cpuMs()) - serverBefore };
}

function reportRounds(what: string, rounds: Round[], messages: number, timesTheFloor: number): void {
  // Only the last 5 rounds count; the earlier ones are the warm-up.
  const of = (figure: (round: Round) => number) => median(rounds.slice(-ROUNDS).map(figure));
  // Turns milliseconds per round into microseconds per message: 50 ms for 200 messages is 250 µs.
  const each = (name: keyof Round) => ({ value: of((round) => (1000 * round[name]) / messages), unit: "µs" });
  report({ what: `Node, ${what}: processor time of the floor`, ...each("floorMs") });
  report({ what: "  of the apps", ...each("appMs") });
  report({ what: "  of the backend", ...each("serverMs") });
  // The ratio is taken within each round, then its median. Higher is better: 40 ms for the floor
  // and 80 ms for the apps give 0.5.
  const value = of(({ floorMs, appMs }) => floorMs / appMs);
  report({ what: "  the apps' share of the floor's speed", value, unit: "×", atLeast: timesTheFloor });
  const withServer = of(({ floorMs, appMs, serverMs }) => floorMs / (appMs + serverMs));
  report({ what: "  the same with the backend's time added to theirs", value: withServer, unit: "×" });
}

/** Completes when so many more messages have been stored. */
function arrivalOf({ app, conversation }: Messenger, chat: string, count: number): Promise<void> {
  const unread = () => conversation(chat)?.unreadCount ?? 0;
  // The target is fixed at the call, on top of what is already unread, and only later store
  // changes are looked at. So call this before the messages can arrive.
  const expected = unread() + count;
  return new Promise((arrived) => {
    const stop = app.useChatStore.subscribe(() => {
      if (unread() < expected) return;
      stop();
      arrived();
    });
  });
}

async function setUp() {
  const [anna, boris] = [await newUser(backend, "annushka"), await newUser(backend, "borislav")];
  return { anna, boris, chat: await directChat(anna, boris), floor: await floorPhones() };
}

/**
 * Adds enough rounds to cover the warm-up: 200 texts need 5 + 5 = 10 rounds, 2,000 texts need 5 +
 * 1 = 6.
 */
const roundsOf = (bodies: readonly string[]) => ROUNDS + Math.ceil(WARM_UP_MESSAGES / bodies.length);
const allRounds = (bodies: readonly string[]) =>
  Array.from({ length: roundsOf(bodies) }, () => bodies).flat();

it("a live message, from the sender's row to the reader's", async () => {
  const { anna, boris, chat, floor } = await setUp();
  const bodies = sampleTexts(LIVE_MESSAGES);

  // Both sides run through this same loop, so they change direction equally often: 200 texts in
  // rows of 10 make 20 turns. Each message is finished before the next begins.
  async function converse<Phone>(
    phones: [Phone, Phone],
    tell: (from: Phone, to: Phone, body: string) => unknown,
  ) {
    let [from, to] = phones;
    for (const row of chunks(bodies, MESSAGES_IN_A_ROW)) {
      for (const body of row) await tell(from, to, body);
      [from, to] = [to, from];
    }
  }

  const rounds: Round[] = [];
  while (rounds.length < roundsOf(bodies)) {
    const round = await inTurns(
      () => converse(floor, (from, to, body) => to.receive([from.send(body)])),
      async () => {
        // The arrival is set up first in the list, before the write starts, so the change cannot
        // be missed.
        await converse([anna, boris], (from, to, body) =>
          Promise.all([arrivalOf(to, chat, 1), from.write(chat, body)]),
        );
        // Acknowledgements still pending are sent within the measured turn, so their cost lands in
        // this round.
        await Promise.all([anna.app.flushAcks(), boris.app.flushAcks()]);
      },
    );
    rounds.push(round);
  }
  reportRounds("a live message", rounds, LIVE_MESSAGES, 0.4);
  for (const stored of [floor[1].bodies(), await boris.bodies(chat)])
    expect(stored).toEqual(allRounds(bodies));
});

it("a message of a catch-up", async () => {
  const { anna, boris, chat, floor } = await setUp();
  const bodies = sampleTexts(BACKLOG);

  const rounds: Round[] = [];
  while (rounds.length < roundsOf(bodies)) {
    // An answer before each backlog turns the ratchet on both sides alike. Without any answer, Olm
    // would go on sending its longer first-message format.
    await floor[0].receive([floor[1].send("answer")]);
    await Promise.all([arrivalOf(anna, chat, 1), boris.write(chat, "answer")]);
    await boris.goOffline();
    // Encrypting the floor's backlog and pouring out the apps' both happen before the clock, so
    // the round measures receiving alone.
    const backlog = bodies.map((body) => floor[0].encrypt(body));
    await pourOut(anna, chat, bodies);

    const round = await inTurns(
      () => floor[1].receive(backlog),
      async () => {
        // Subscribing has to precede going online, or part of the backlog could arrive unnoticed.
        const arrival = arrivalOf(boris, chat, BACKLOG);
        boris.goOnline();
        await arrival;
        // The unread count alone does not end the turn: the writer and the acknowledgements are
        // awaited too, and so are counted.
        await boris.app.chatWriter.idle();
        await boris.app.flushAcks();
      },
    );
    rounds.push(round);
  }
  reportRounds("a message of a catch-up", rounds, BACKLOG, 0.45);
  // Each round stores the answer before its backlog. With 2,001 texts the number of rounds is
  // still 6, the same as the loop ran.
  const expected = allRounds(["answer", ...bodies]);
  for (const stored of [floor[1].bodies(), await boris.bodies(chat)]) expect(stored).toEqual(expected);
});
