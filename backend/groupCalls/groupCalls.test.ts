/*
 * Plays group calls from the clients' side: requests, updates, pushes and the room's own
 * connections. Before each test three users befriend each other through Anna, share a group and
 * register phones. The helpers read the shared conversation when they are called, so a test that
 * replaces it redirects them. Time passes by shifting the backend's clock, and what the server
 * does in the background is awaited by asking repeatedly.
 */
import { beforeEach, describe, expect, it, onTestFinished, vi } from "vitest";
import type { GroupCallRing } from "../../src/wire/phone";
import { ROOM_BUSY_CODE, ROOM_REFUSED_CODE } from "../../src/wire/rooms";
import { enterRoom } from "../../tests/support/roomClient";
import { addTablet, backendPerTest, befriend, type Person, signUp } from "../../tests/support/wireClient";

/**
 * The limits are low enough to be reached in a test: 30 room entries and 5 rings.
 */
const backend = backendPerTest({ guards: { roomEntriesPerMinute: 30, groupCallRingsPerFiveMinutes: 5 } });

const PHONE = {
  deviceName: "phone",
  platform: "Android",
  appVersion: "1",
  voipPushToken: null,
  pushDiagnostics: null,
} as const;

let anna: Person;
let boris: Person;
let vera: Person;
let conversationId: string;

/** Anna is the group's admin. */
beforeEach(async () => {
  [anna, boris, vera] = await Promise.all([
    signUp(backend, "annie"),
    signUp(backend, "boris"),
    signUp(backend, "veronica"),
  ]);
  for (const member of [boris, vera]) await befriend(anna, member);
  const group = { randomId: "g", title: "Hikers", userIds: [boris.asInput, vera.asInput] };
  ({ conversationId } = await anna.call("chat.createGroup", group));
  // The device id doubles as push token, which is how pushesTo finds a phone's pushes. Reading the
  // news here takes the updates of the set-up out of what the tests compare later.
  for (const { call, deviceId, news } of [anna, boris, vera]) {
    const push = { type: "pushFcm", token: deviceId } as const;
    await call("account.registerDevice", { deviceId, push, ...PHONE });
    await news();
  }
});

/**
 * This also joins when the group already has a running call. Each use gets a new random id unless
 * a test passes one to repeat a request.
 */
const create = (
  who: Person,
  ring: GroupCallRing = { type: "ringNone" },
  randomId: string = crypto.randomUUID(),
) => who.call("phone.createGroupCall", { conversationId, randomId, video: false, ring });
const start = async (who: Person, ring?: GroupCallRing) => ({ callId: (await create(who, ring)).call.id });
/**
 * Anna asks, so this works only while she is a member of the group.
 */
const stateOf = (ofCall: { callId: string }) => anna.call("phone.getGroupCall", ofCall);
/**
 * Reversed, the pushes stand in the order they were sent, the earliest first.
 */
const pushesTo = async ({ deviceId }: Person) =>
  (await backend.pushes(deviceId)).map(({ data }) => data).reverse();
const newsTypes = async (who: Person) => (await who.news()).map(({ type }) => type);
const people = (...them: Person[]) => them.map(({ userId }) => ({ userId }));
/**
 * The list has to match in length and order, so somebody too many fails it as well as somebody
 * missing.
 */
const expectParticipants = (ofCall: { callId: string }, ...them: Person[]) =>
  vi.waitFor(
    async () => expect(await stateOf(ofCall)).toMatchObject({ participants: people(...them) }),
    10_000,
  );
/**
 * Turns a refusal into its error code, so that several outcomes can be compared as plain values
 * and one refusal does not end the test.
 */
const refusalOf = (request: Promise<unknown>) =>
  request.then(
    () => "ok",
    ({ error }) => error,
  );

it("makes one call of two starts, and says 'created' only to the request that made it", async () => {
  const first = await create(boris, { type: "ringNone" }, "once");
  expect(first).toMatchObject({ type: "phone.groupCallCreated", isModerator: true });
  // The same user with the same random id gets the first answer again, still as its creator.
  expect(await create(boris, { type: "ringNone" }, "once")).toMatchObject({
    type: first.type,
    call: first.call,
  });

  // Vera uses the same random id, but ids count for each user apart, so she joins. Her wish to
  // ring everybody has no effect on a call that already runs.
  expect(await create(vera, { type: "ringAll" }, "once")).toMatchObject({
    type: "phone.groupCallJoined",
    isModerator: false,
    call: { id: first.call.id, participants: people(boris, vera), invited: [] },
  });
  // Boris started the call; Anna moderates it as the group's admin.
  expect(await create(anna)).toMatchObject({ isModerator: true });
});

describe("ringing", () => {
  it("reaches the others by update and push, without a sound in a muted chat, and stops with their answer", async () => {
    await vera.call("chat.updateNotifySettings", { conversationId, muteUntil: "2100-01-01T00:00:00.000Z" });
    const ofCall = await start(anna, { type: "ringAll" });
    const incoming = {
      type: "group_call_incoming",
      ...ofCall,
      conversationId,
      inviterId: anna.userId,
      title: "Hikers",
    };
    expect(await pushesTo(anna)).toEqual([]);
    expect(await pushesTo(vera)).toMatchObject([{ ...incoming, silent: "1" }]);
    expect((await pushesTo(boris))[0]).not.toHaveProperty("silent");

    // Boris answers by joining and Vera by declining. Either one ends the ringing.
    await boris.call("phone.joinGroupCall", ofCall);
    await vera.call("phone.discardGroupCallInvite", ofCall);
    expect(await pushesTo(boris)).toMatchObject([
      incoming,
      { type: "group_call_invite_cancelled", ...ofCall },
    ]);
    expect(await newsTypes(boris)).toEqual([
      "updateGroupCall",
      "updateGroupCallInvite",
      "updateGroupCallInviteDiscarded",
    ]);
    // Boris has moved from the invited to the participants. Both rings stay counted, whatever the
    // answer was.
    expect(await stateOf(ofCall)).toMatchObject({
      participants: people(anna, boris),
      invited: [{ userId: vera.userId, inviteState: "declined" }],
      ringUsed: 2,
    });
  });

  it("runs out after the ring time", async () => {
    const ofCall = await start(anna, { type: "ringUsers", userIds: [boris.userId] });
    // One second past a minute is enough for an unanswered ring to count as missed.
    await backend.shiftClock(61_000);
    await vi.waitFor(
      async () => expect(await stateOf(ofCall)).toMatchObject({ invited: [{ inviteState: "missed" }] }),
      10_000,
    );
    expect(await newsTypes(boris)).toContain("updateGroupCallInviteDiscarded");
  });

  it("keeps to the call's limit, which strangers, repeats and those in the call do not use up", async () => {
    await backend.control("user", { userId: anna.userId, limits: { groupCallRingMax: 1 } });
    // Ringing everybody would take two rings where one is allowed. The whole request is refused,
    // and no call is left behind.
    await expect(create(anna, { type: "ringAll" })).rejects.toMatchObject({
      error: "GROUP_CALL_RING_LIMIT",
      limit: 1,
    });
    expect(await anna.call("phone.getGroupCall", { conversationId })).toEqual({
      type: "groupCallNone",
      conversationId,
    });

    // Of these four entries only one costs a ring: Boris is named twice, Anna is in the call
    // herself, and the last is no user.
    const ofCall = await start(anna, {
      type: "ringUsers",
      userIds: [boris.userId, boris.userId, anna.userId, "nobody"],
    });
    const invite = ({ userId }: Person) =>
      refusalOf(anna.call("phone.inviteToGroupCall", { ...ofCall, userIds: [userId] }));
    // Boris has been counted already, so inviting him again passes without a second push. Vera
    // would be the second ring.
    expect([await invite(boris), await invite(vera)]).toEqual(["ok", "GROUP_CALL_RING_LIMIT"]);
    expect(await pushesTo(boris)).toHaveLength(1);
  });

  it("falls silent for whom one member rings again and again, from one call, group or another", async () => {
    const userIds = [boris.asInput, vera.asInput];
    const second = await anna.call("chat.createGroup", { randomId: "g2", title: "Climbers", userIds });
    const rings = async (who: Person) =>
      (await pushesTo(who)).filter(({ type }) => type === "group_call_incoming").length;

    // Each round rings Boris twice, at the start and by the invitation after he declines, and Anna
    // once. Four rounds make eight and four, of which the limit of five lets through five and
    // four. Changing groups shows that the count follows the two people and not the chat.
    for (const groupId of [conversationId, second.conversationId, conversationId, second.conversationId]) {
      // The create helper reads this variable; the next set-up gives it a new value.
      conversationId = groupId;
      const ofCall = await start(vera, { type: "ringAll" });
      await boris.call("phone.discardGroupCallInvite", ofCall);
      await vera.call("phone.inviteToGroupCall", { ...ofCall, userIds: [boris.userId] });
      // Without this the third round would join the first group's old call instead of starting one
      // that rings.
      await vera.call("phone.discardGroupCall", ofCall);
    }
    expect([await rings(boris), await rings(anna)]).toEqual([5, 4]);

    await start(anna, { type: "ringAll" });
    // The limit holds for Vera's rings only, so Anna's still gets through.
    expect(await rings(boris)).toBe(6);
  });

  it("does not reach somebody who has blocked the inviter", async () => {
    await boris.call("contacts.block", { id: vera.asInput });
    await start(vera, { type: "ringAll" });
    expect(await pushesTo(boris)).toEqual([]);
    // The block stops the update as well as the push.
    expect(await newsTypes(boris)).not.toContain("updateGroupCallInvite");
  });
});

it("ends with the last one out, tells the watchers, and stays readable by its id", async () => {
  // Vera only watches. She never joins, so the events reach her as a member of the group.
  const hub = await vera.connect();
  await hub.invoke("WatchConversation", conversationId);
  const ofCall = await start(anna);
  await boris.call("phone.joinGroupCall", ofCall);
  await backend.shiftClock(40_000);
  // Boris leaves twice. The second time raises no error and adds no fifth event.
  for (const leaver of [anna, boris, boris]) await leaver.call("phone.leaveGroupCall", ofCall);

  expect((await hub.heard()).events).toMatchObject([
    { participants: people(anna) },
    { participants: people(anna, boris) },
    { participants: people(boris) },
    { participants: [], ended: true },
  ]);
  // A precision of -1 accepts less than 5 either way, so 37 to 47 seconds: the 40 of the shift and
  // what the test itself takes. The count covers all who took part, though nobody is left.
  expect(await stateOf(ofCall)).toMatchObject({
    type: "groupCallDiscarded",
    duration: expect.closeTo(42, -1),
    participantsCount: 2,
  });
  expect(await refusalOf(vera.call("phone.joinGroupCall", ofCall))).toBe("GROUP_CALL_ENDED");
});

it("lets only moderators mute and end it for all", async () => {
  const ofCall = await start(anna, { type: "ringUsers", userIds: [vera.userId] });
  await boris.call("phone.joinGroupCall", ofCall);
  const mute = (by: Person, { userId }: Person) =>
    refusalOf(by.call("phone.muteGroupCallParticipant", { ...ofCall, userId }));
  expect(await mute(boris, anna)).toBe("GROUP_CALL_NOT_MODERATOR");
  expect(await refusalOf(boris.call("phone.discardGroupCall", ofCall))).toBe("GROUP_CALL_NOT_MODERATOR");
  // Vera is being rung but hasn't joined, so there is nobody to mute.
  expect([await mute(anna, vera), await mute(anna, boris)]).toEqual(["GROUP_CALL_NOT_JOINED", "ok"]);

  await anna.call("phone.discardGroupCall", ofCall);
  // Boris was not rung, so these two are all his pushes. Vera's phone was still ringing and has to
  // be told to stop.
  expect(await pushesTo(boris)).toMatchObject([
    { type: "group_call_mute", ...ofCall },
    { type: "group_call_ended", ...ofCall },
  ]);
  expect((await pushesTo(vera)).at(-1)).toMatchObject({ type: "group_call_invite_cancelled" });
});

it("moves a user to their other device, which the first one's leaving does not undo", async () => {
  const ofCall = await start(anna);
  const tablet = await addTablet(backend, anna);
  await tablet.call("phone.joinGroupCall", ofCall);
  expect(await refusalOf(anna.call("phone.pingGroupCall", ofCall))).toBe("GROUP_CALL_DEVICE_REPLACED");
  // The phone's request is accepted but must not empty the seat, which belongs to the tablet now.
  await anna.call("phone.leaveGroupCall", ofCall);
  expect(await refusalOf(tablet.call("phone.pingGroupCall", ofCall))).toBe("ok");
});

// The ways of leaving are functions because this table is built before the set-up has assigned
// Boris.
it.each<[string, () => Promise<unknown>]>([
  ["has stopped pinging", () => backend.shiftClock(151_000)],
  [
    "has left the group",
    () => boris.call("chat.deleteParticipants", { conversationId, userIds: [boris.asInput] }),
  ],
  ["has signed out", () => boris.call("auth.logOut", {})],
])("drops a participant who %s", async (_, goAway) => {
  const ofCall = await start(anna);
  await boris.call("phone.joinGroupCall", ofCall);
  await backend.shiftClock(100_000);
  // Anna's ping renews her own place. At 151 seconds only 51 have passed for her, but all of them
  // for Boris.
  await anna.call("phone.pingGroupCall", ofCall);
  await goAway();
  await expectParticipants(ofCall, anna);
});

describe("the call's room", () => {
  // Anna's answer and Boris's each serve as a pass into the room. His is handed back too, so that
  // tests can try it again later. Anna enters first and so hears him arrive.
  async function meet() {
    const started = await create(anna);
    const pass = await create(boris);
    return {
      pass,
      callId: started.call.id,
      moderator: await enterRoom(started),
      member: await enterRoom(pass),
    };
  }

  it("ends at a moderator's word only, and admits nobody afterwards", async () => {
    const { pass, callId, moderator, member } = await meet();
    member.send({ type: "end" });
    await member.heard();
    expect((await stateOf({ callId })).type).toBe("groupCall");

    moderator.send({ type: "end" });
    await member.closed;
    expect((await stateOf({ callId })).type).toBe("groupCallDiscarded");
    // A pass from before the end opens nothing: no id means that the entry was refused.
    expect((await enterRoom(pass)).id).toBeUndefined();
  });

  it("puts out at once, and for good, whoever is removed from the group", async () => {
    const { pass, moderator, member } = await meet();
    await anna.call("chat.deleteParticipants", { conversationId, userIds: [boris.asInput] });
    expect((await moderator.heard()).at(-1)).toEqual({ type: "peerLeft", id: member.id });
    expect(await member.closed).toBe(ROOM_REFUSED_CODE);
    expect((await enterRoom(pass)).id).toBeUndefined();
  });

  it("lets nobody wear the others out by entering again and again", async () => {
    const { pass, moderator } = await meet();
    const entries = await Promise.all(Array.from({ length: 40 }, () => enterRoom(pass)));
    // Boris has used one of his 30 entries in meeting Anna, which leaves 29 for these 40 attempts.
    // With the first one, Anna hears 30 arrivals.
    expect(entries.filter(({ id }) => id)).toHaveLength(29);
    expect(await entries.find(({ id }) => !id)?.closed).toBe(ROOM_BUSY_CODE);
    expect((await moderator.heard()).filter(({ type }) => type === "peerJoined")).toHaveLength(30);

    // Vera still gets in, so the limit is each user's own and not the room's. After a minute Boris
    // may enter again too.
    expect((await enterRoom(await create(vera))).id).toBeDefined();
    await backend.shiftClock(61_000);
    expect((await enterRoom(pass)).id).toBeDefined();
  });

  it("cuts off a member who does not read what the others say", async () => {
    const { moderator, member } = await meet();
    member.stopReading();
    const data = "x".repeat(60_000);
    // Each attempt sends about six million characters, repeated until the unread backlog makes the
    // server give him up.
    await vi.waitFor(async () => {
      for (let n = 0; n < 100; n++) moderator.send({ type: "signal", to: member.id, data });
      expect((await moderator.heard()).at(-1)).toEqual({ type: "peerLeft", id: member.id });
    }, 10_000);
  });

  it("hides nobody who listens there without pinging", async () => {
    const { callId, member } = await meet();
    // Vera joins but doesn't enter the room, and nobody pings. So she is dropped, while being
    // connected keeps the other two.
    await create(vera);
    await backend.shiftClock(151_000);
    await expectParticipants({ callId }, anna, boris);

    member.leave();
    await member.closed;
    // That is 16 seconds after the shift before, enough to give up somebody who has left the room.
    await backend.shiftClock(167_000);
    await expectParticipants({ callId }, anna);
  });

  it("gives up who is out of it for some seconds, and takes them back when they return", async () => {
    const { pass, callId, moderator, member } = await meet();
    member.leave();
    await vi.waitFor(async () =>
      expect((await moderator.heard()).at(-1)).toMatchObject({ type: "peerLeft" }),
    );
    // The room reports him gone at once, but the call keeps his place for a while, so a short loss
    // of connection doesn't cost him it.
    await expectParticipants({ callId }, anna, boris);
    await backend.shiftClock(16_000);
    await expectParticipants({ callId }, anna);
    // The old pass is enough to bring him back, without another request to join.
    await enterRoom(pass);
    await expectParticipants({ callId }, anna, boris);
  });

  it("outlasts a long restart of the server, but does not take back a device that was replaced", async () => {
    const { pass, callId } = await meet();
    // Joining from the tablet takes the seat from Boris's phone, whose pass is the older one.
    const tabletPass = await create(await addTablet(backend, boris));
    onTestFinished(() => void vi.useRealTimers());
    // The date jumps while the server is down, by more than the 151 seconds that drop a silent
    // participant. Nobody could ping in that time, so it must not count against them.
    await backend.restart(async () => void vi.setSystemTime(Date.now() + 200_000));
    await expectParticipants({ callId }, anna, boris);
    expect((await enterRoom(tabletPass)).id).toBeDefined();
    expect((await enterRoom(pass)).id).toBeUndefined();
  });
});

it("refuses a stranger everything, and knows no call that was never made", async () => {
  const mallory = await signUp(backend, "mallory");
  // One input carries the fields of all the requests below, so none of them is refused for lacking
  // something.
  const input = { ...(await start(anna)), userId: anna.userId, userIds: [boris.userId] };
  const refusals = await Promise.all([
    refusalOf(create(mallory)),
    refusalOf(mallory.call("phone.getGroupCall", { conversationId })),
    ...(
      [
        "phone.getGroupCall",
        "phone.joinGroupCall",
        "phone.pingGroupCall",
        "phone.leaveGroupCall",
        "phone.inviteToGroupCall",
        "phone.discardGroupCallInvite",
        "phone.discardGroupCall",
        "phone.muteGroupCallParticipant",
      ] as const
    ).map((name) => refusalOf(mallory.call(name, input))),
  ]);
  // The set has a single member, so every request got the same refusal: membership is checked
  // before the seat or the right to moderate.
  expect(new Set(refusals)).toEqual(new Set(["CHAT_NOT_PARTICIPANT"]));
  // Boris belongs to the group, so he gets as far as the next condition, which is taking part in
  // the call.
  expect(await refusalOf(boris.call("phone.inviteToGroupCall", input))).toBe("GROUP_CALL_NOT_JOINED");
  await expect(stateOf({ callId: "never" })).rejects.toMatchObject({
    status: 404,
    error: "GROUP_CALL_NOT_FOUND",
  });
});
