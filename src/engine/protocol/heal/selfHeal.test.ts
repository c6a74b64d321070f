/*
 * Runs missing-key requests against a test database and a stopped clock, so that the second at
 * which a device is asked can be compared exactly. setUp leaves one request of "owner" pending
 * with its timer set; a test then moves time with steps, or changes the connection and the sends
 * through line, and reads the outcome from asked. The tests after that group cover direct
 * messages, counters, chunking, the index reader and the placeholder grace, some of them without
 * setUp.
 */
import { describe, expect, it, onTestFinished, vi } from "vitest";
import { openTestDb } from "../../../../tests/support/chatDatabase";
import { until, withStoppedClock } from "../../../../tests/support/protocolWorld";
import { toBase64 } from "../../../platform/base64";
import { HubDisconnectedError } from "../../hub/hubErrors";
import { chunkResends, GIVE_UP_AFTER_MS, SENDER_PAUSE_MS, STAGE_GAP_MS } from "./healRules";
import { megolmMessageIndex } from "./megolm";
import { PLACEHOLDER_GRACE_MS, usePlaceholderGraceStore } from "./placeholderGraceStore";
import { createSelfHeal } from "./selfHeal";

withStoppedClock();

/** A key of "owner" is missing since second 0. Every user has one device, named like the user, unless given. */
async function setUp(members: string[], devices: Record<string, string[]> = {}) {
  const { db } = await openTestDb();
  const heal = createSelfHeal({ db, now: Date.now });
  const startedAt = Date.now();
  const asked: [second: number, deviceId: string][] = [];
  const sessions = new Set<string>();
  const line = { isConnected: true, failure: undefined as Error | undefined };
  heal.configureSelfHeal({
    isConnected: () => line.isConnected,
    myUserId: () => "me",
    myDeviceId: async () => "me",
    // An empty list stays empty, because ?? replaces just a missing entry. That is how a test
    // gives a user no device at all.
    devicesOf: async (userId) => (devices[userId] ?? [userId]).map((deviceId) => ({ deviceId })),
    participants: () => ["owner", "me", ...members],
    async sendAddressed(_chat, _user, deviceId, plaintext) {
      // Throwing before anything is recorded keeps failed sends out of asked and sessions.
      if (line.failure) throw line.failure;
      sessions.add(JSON.parse(plaintext).sessionId);
      asked.push([(Date.now() - startedAt) / 1000, deviceId]);
    },
    onGivenUp: async () => undefined,
  });
  // Without this, the pending timer would outlive its test and be counted by a later one.
  onTestFinished(heal.stopSelfHeal);
  async function miss(ownerId: string, sessionId: string) {
    const message = { conversationId: "chat", senderKey: "k", sessionId };
    const kept = { ...message, serverId: sessionId, senderId: ownerId, payload: "", sentAt: Date.now() };
    await db.insertUndecryptable(kept);
    await heal.noteMissingGroupKey({ ...message, ownerId, fromIndex: 0 });
  }
  await miss("owner", "s");
  await until(() => expect(vi.getTimerCount()).toBe(1));

  async function steps(count: number) {
    for (let step = 0; step < count; step++) {
      vi.advanceTimersToNextTimer();
      // The fired timer is gone and the next is set after the sweep has ended, so a count of one
      // means that the pass is over.
      await until(() => expect(vi.getTimerCount()).toBe(1));
    }
  }
  return { db, heal, asked, sessions, line, miss, steps };
}

describe("a request for a group key", () => {
  it("goes to the owner, the user's other devices, then the members five at a time", async () => {
    const { asked, steps } = await setUp([..."abcdef"], { me: ["me", "tablet"] });
    await steps(5);
    const firstFive = [..."abcde"].map((member) => [61.5, member]);
    // Stages follow one another by 30 seconds, and the new round begins 60 seconds after the last
    // stage. Neither the asking device "me" nor, among the members, "owner" is asked a second time
    // within the round.
    expect(asked).toEqual([[1.5, "owner"], [31.5, "tablet"], ...firstFive, [91.5, "f"], [151.5, "owner"]]);
  });

  it("passes over a stage with nobody to ask, and pauses longer after each round", async () => {
    const { asked, steps } = await setUp(["a"], { owner: [] });
    await steps(6);
    const seconds = asked.map(([second]) => second);
    // Six steps give six requests to "a" and so five gaps. After slice(1), index n points at the
    // request before, so the first gap is seconds[1] - seconds[0].
    expect(seconds.slice(1).map((second, n) => second - seconds[n]!)).toEqual([
      60, 600, 3600, 21_600, 21_600,
    ]);
  });

  it("is repeated at once when its owner, and nobody else, shows up", async () => {
    const { heal, asked, steps } = await setUp(["a"]);
    await steps(1);
    await heal.nudgeOwner("chat", "a");
    await heal.nudgeOwner("chat", "owner");
    expect(asked).toEqual([
      [1.5, "owner"],
      [1.5, "owner"],
    ]);
  });

  it("does not flood its targets when its schedule cannot be stored", async () => {
    const { db, asked, steps } = await setUp([]);
    // The request goes out but stays due, so the time left until it is zero or less, and the
    // failed pass's minimum pause alone sets the next timer.
    vi.spyOn(db, "updateHealSchedule").mockRejectedValue(new Error("full"));
    await steps(2);
    expect(asked.map(([second]) => second)).toEqual([1.5, 1.5 + STAGE_GAP_MS / 1000]);
  });

  it("waits for the connection, however often it could not be sent", async () => {
    const { heal, asked, line, steps } = await setUp(["a"]);
    line.failure = new HubDisconnectedError();
    await steps(40);
    line.isConnected = false;
    vi.advanceTimersToNextTimer();
    // A timer that fires while offline starts no pass and sets no new timer, so steps, which waits
    // for one, would not complete here.
    await until(() => expect(vi.getTimerCount()).toBe(0));
    vi.setSystemTime(Date.now() + 3_600_000);

    Object.assign(line, { isConnected: true, failure: undefined });
    await heal.tick("connected");
    await steps(1);
    const [first, second] = asked;
    // The failed sends have not moved the request to its next stage: the owner is still asked
    // first, and "a" 30 seconds later.
    expect([first?.[1], second]).toEqual(["owner", [first![0] + 30, "a"]]);
  });

  it("is made once more after weeks without a connection, even if its owner shows up first", async () => {
    const { heal, asked, line, steps } = await setUp(["a"]);
    await steps(1);
    line.isConnected = false;
    vi.setSystemTime(Date.now() + 2 * GIVE_UP_AFTER_MS);
    line.isConnected = true;
    await heal.nudgeOwner("chat", "owner");
    await heal.tick("connected");
    // The nudge and the connect together add one request, not two, and the long absence has not
    // made the request be given up.
    expect(asked.map(([, device]) => device)).toEqual(["owner", "owner"]);
  });

  it("waits for its turn among those for one sender, whose number holds up nobody else's", async () => {
    const { heal, asked, sessions, miss, steps } = await setUp([]);
    for (let n = 0; n < 14; n++) {
      vi.setSystemTime(Date.now() + 10);
      await miss("flooder", `made up ${n}`);
    }
    await steps(40);
    const ofFlooder = () => asked.filter(([, device]) => device === "flooder");
    expect(ofFlooder().filter(([second]) => second < 6.5)).toHaveLength(5);
    // The 14 made-up sessions and "s" make 15: the limit delays a sender's requests but loses
    // none.
    expect(sessions.size).toBe(15);

    vi.setSystemTime(Date.now() + SENDER_PAUSE_MS);
    const before = ofFlooder().length;
    // The clock stands still during the three nudges, so they share one allowance of five, though
    // 14 sessions are waiting.
    for (let message = 0; message < 3; message++) await heal.nudgeOwner("chat", "flooder");
    expect(ofFlooder()).toHaveLength(before + 5);
  });

  it("leaves no timer behind a stop, even in the middle of a pass", async () => {
    const { heal } = await setUp([]);
    const pass = heal.tick("connected");
    // The pass is already waiting on the database here. With the environment gone, it ends without
    // setting a timer.
    heal.stopSelfHeal();
    await pass;
    expect(vi.getTimerCount()).toBe(0);
  });
});

it("a sender who answers is soon asked for the rest, however long the request has waited", async () => {
  const { db, heal, asked, steps } = await setUp([]);
  const place = { conversationId: "chat", senderId: "friend", senderKey: "", sessionId: "", payload: "" };
  await db.insertUndecryptable({ ...place, serverId: "late", sentAt: Date.now() });
  await heal.noteMissingDirect(place);
  // The owner's request from setUp goes on beside this one, so the times have to be filtered by
  // device.
  const timesOfFriend = () => asked.flatMap(([second, device]) => (device === "friend" ? [second] : []));
  await steps(6);
  const [answeredAt = 0] = timesOfFriend().slice(-1);
  await heal.askForRest(place);
  await until(() => expect(vi.getTimerCount()).toBe(1));
  await steps(1);
  // By now the pauses between rounds have grown, and the answer brings the next request back to 60
  // seconds after the last.
  expect(timesOfFriend().at(-1)).toBe(answeredAt + 60);
});

it("counters that are raised at the same time all count", async () => {
  const { heal } = await setUp([]);
  // The calls overlap on purpose: if two of them read the same old value, one increment would be
  // lost and occurred would not reach 1 + 2 = 3.
  await Promise.all([
    heal.recordHealStat("occurred"),
    heal.recordHealStat("occurred", 2),
    heal.recordHealStat("givenUp"),
  ]);
  expect(await heal.readHealStats()).toMatchObject({ occurred: 3, givenUp: 1, healedByKey: 0 });
});

it("messages that are sent again share an envelope up to the limit, and a larger one travels alone", () => {
  const chunks = chunkResends([12_000, 4000, 6000, 1].map((bytes) => ({ bytes })));
  // 4000 + 6000 still fit together, while one more byte begins a new envelope. The order is kept,
  // so the last item does not fill up an earlier chunk.
  expect(chunks.map((chunk) => chunk.map(({ bytes }) => bytes))).toEqual([[12_000], [4000, 6000], [1]]);
});

// Seven bits count per byte, lowest first: 0x96, 0x01 gives 22 + 1 * 128 = 150. The third row
// still has its continuation bit set in the fifth byte, and the fourth has another tag. The last
// would read as 1, but its four bytes encode with padding inside the first twelve characters,
// which the reader refuses.
it.each([
  [[3, 8, 0x96, 0x01, 0, 0, 0, 0, 0, 0], 150],
  [[3, 8, 0xff, 0xff, 0xff, 0xff, 0x0f, 0, 0], 2 ** 32 - 1],
  [[3, 8, 0xff, 0xff, 0xff, 0xff, 0xff, 1, 0], undefined],
  [[3, 9, 1], undefined],
  [[3, 8, 1, 0], undefined],
])("a megolm message that begins with %j has the index %s", (bytes, index) => {
  expect(megolmMessageIndex(toBase64(Uint8Array.from(bytes)))).toBe(index);
});

it("each fresh placeholder is hidden for its own grace", () => {
  const grace = usePlaceholderGraceStore.getState;
  grace().hold("chat", "first", false);
  vi.advanceTimersByTime(1000);
  grace().hold("other", "second", true);
  vi.advanceTimersByTime(PLACEHOLDER_GRACE_MS - 1000);
  // At 4000 ms "first" has run out, while "second", held from 1000 ms, has 1000 ms left. "chat"
  // was never listed, because its placeholder was not the latest message.
  expect([grace().messages, grace().conversations]).toEqual([{ second: true }, { other: true }]);
  grace().clear();
  expect([grace().messages, vi.getTimerCount()]).toEqual([{}, 0]);
});
