/*
 * Tests what conversations come to hold on each person's devices after writing, editing, deleting,
 * joining, leaving and being away. Messengers act through one backend, and each check reads a
 * device's own store, so agreement between devices shows that the updates arrived and were
 * applied. Messages are found by their body, which is why the bodies within a chat differ at the
 * moment they are looked up. Several tests depend on who knew what at the time of writing, so
 * their waits between steps are part of the case and not mere caution.
 */
import { expect, it, vi } from "vitest";
import {
  backendForMessengers,
  directChat,
  expectBodies,
  groupChat,
  linkDevice,
  type Messenger,
  newUser,
  relaunch,
  soon,
} from "../support/messengers";

const backend = backendForMessengers();

/** A line for each stored message: who wrote what, and what has become of it. */
async function transcript(reader: Messenger, chat: string, people: Messenger[]) {
  // Whoever is missing from `people` is written as "undefined", so the caller must pass everyone
  // who wrote or reacted.
  const nameOf = (id: string) => people.find(({ userId }) => userId === id)?.userName;
  const reactions = await reader.app.chatDbLazy.getReactions(chat);
  return (await reader.messages(chat)).map(({ senderId, msgId, body, deleted, editedAt }) => {
    // A reaction with an empty list of emoji leaves no mark.
    const marks = reactions
      .filter(({ targetMsgId, emoji }) => targetMsgId === msgId && emoji.length > 0)
      .map(({ reactorId, emoji }) => `${emoji.join("")}${nameOf(reactorId)}`);
    // The marks are sorted because reactions may be stored in a different order on each device. An
    // edited message with one reaction gives "annushka: Lunch at noon? (edited) 👍borislav";
    // without them the empty parts are dropped and no stray spaces remain.
    return [`${nameOf(senderId)}:`, deleted ? "(deleted)" : body, editedAt && "(edited)", ...marks.sort()]
      .filter(Boolean)
      .join(" ");
  });
}

/**
 * The devices also serve as the list of names, so they must include everyone who appears in the
 * lines.
 */
async function expectTranscript(chat: string, devices: Messenger[], lines: string[]) {
  for (const device of devices) {
    await soon(async () => expect(await transcript(device, chat, devices)).toEqual(lines));
    // What a screen would show is what is stored.
    const shown = device.app.useChatStore.getState().messages[chat]?.filter(({ kind }) => kind !== "system");
    // Read once, without waiting, as the stored messages have already matched.
    expect(shown?.map(({ body }) => body)).toEqual(await device.bodies(chat));
  }
}

it("two people write, edit, react and delete, and see their messages delivered and read", async () => {
  const [anna, boris] = [await newUser(backend, "annushka"), await newUser(backend, "borislav")];
  const chat = await directChat(anna, boris);
  await anna.write(chat, "Lunch at nun?");
  await anna.write(chat, "wrong chat");
  await anna.edit(chat, "Lunch at nun?", "Lunch at noon?");
  await anna.deleteForAll(chat, "wrong chat");
  await boris.react(chat, "Lunch at noon?", "👍");
  await boris.write(chat, "Да, у входа");
  await anna.react(chat, "Да, у входа", "❤️", "🔥");

  await expectTranscript(
    chat,
    [anna, boris],
    [
      "annushka: Lunch at noon? (edited) 👍borislav",
      "annushka: (deleted)",
      "borislav: Да, у входа ❤️🔥annushka",
    ],
  );

  const { sentAt } = await anna.find(chat, "Да, у входа");
  // Anna's app reports delivery by itself; nobody has opened the chat on her side.
  await soon(() => expect(boris.conversation(chat)?.peerDeliveredUpTo).toBe(sentAt));
  // Delivery does not count as reading: the message stays unread until `advanceReadUpTo` is called
  // below.
  expect(anna.conversation(chat)).toMatchObject({ unreadCount: 1, lastMessagePreview: "Да, у входа" });
  anna.app.advanceReadUpTo(chat, sentAt);
  await soon(() => expect(boris.conversation(chat)?.peerReadUpTo).toBe(sentAt));
  expect(anna.conversation(chat)?.unreadCount).toBe(0);
});

it("three people do the same in a group, and one who is removed hears no more", async () => {
  const anna = await newUser(backend, "annushka");
  const [boris, clara] = [await newUser(backend, "borislav"), await newUser(backend, "clarissa")];
  const chat = await groupChat(anna, boris, clara);
  await anna.write(chat, "Who is in?");
  await boris.write(chat, "Me");
  await clara.write(chat, "Not me");
  await clara.deleteForAll(chat, "Not me");
  await boris.edit(chat, "Me", "Me and my dog");
  for (const fan of [anna, clara]) await fan.react(chat, "Me and my dog", "😍");
  await expectTranscript(
    chat,
    [anna, boris, clara],
    ["annushka: Who is in?", "borislav: Me and my dog (edited) 😍annushka 😍clarissa", "clarissa: (deleted)"],
  );

  // Tells which group key a member writes with at the moment, by the id of its session.
  const keyOf = ({ app }: Messenger) => app.e2ee.exportCurrentGroupKey(chat).then((key) => key.sessionId);
  // Noted while Clara is still a member, to be compared with the keys in use after her removal.
  const knownToClara = await Promise.all([anna, boris].map(keyOf));
  await anna.app.groupActions.removeMember(chat, { userId: clara.userId, name: "Clara" });
  // Boris writes only when he knows that two are left, or his message could still be meant for
  // three.
  await soon(() => expect(boris.conversation(chat)?.members).toHaveLength(2));
  await anna.write(chat, "Just us");
  await boris.write(chat, "Good");
  // Clara's deleted message keeps its place as an empty body.
  await expectBodies(chat, ["Who is in?", "Me and my dog", "", "Just us", "Good"], anna, boris);
  // Both writers must have changed their key, for a single old one would let Clara read on.
  for (const writer of [anna, boris]) expect(knownToClara).not.toContain(await keyOf(writer));
  await soon(() => expect(clara.conversation(chat)).toBeUndefined());
});

// The first item of each row fills the `%s` in the title, and the second opens the chat, so both
// kinds of chat go through the same steps.
it.each([
  ["a direct chat", directChat],
  ["a group", groupChat],
])("a second device joins %s from then on, in both directions", async (_, open) => {
  const [anna, boris] = [await newUser(backend, "annushka"), await newUser(backend, "borislav")];
  const chat = await open(anna, boris);
  await anna.write(chat, "before");
  // Boris has the message before the tablet is linked, so it clearly belongs to the time before.
  await expectBodies(chat, ["before"], boris);

  const tablet = await linkDevice(backend, anna);
  await boris.write(chat, "to both");
  await anna.write(chat, "from the phone");
  // The tablet edits this message next and finds it by its body, so it must have arrived there.
  await tablet.find(chat, "from the phone");
  await tablet.write(chat, "from the tablet");
  await tablet.edit(chat, "from the phone", "edited on the tablet");

  const since = ["to both", "edited on the tablet", "from the tablet"];
  await expectBodies(chat, ["before", ...since], anna, boris);
  // The tablet does not get "before", which was written when it was not yet linked.
  await expectBodies(chat, since, tablet);
  // What Anna wrote on her phone counts as "sent" on her tablet too, not as "received".
  expect((await tablet.messages(chat)).map(({ status }) => status)).toEqual(["received", "sent", "sent"]);
});

it.each([
  ["a direct chat", directChat],
  ["a group", groupChat],
])("messages fired off into %s keep their order, though the first meet a new device", async (_, open) => {
  const [anna, boris] = [await newUser(backend, "annushka"), await newUser(backend, "borislav")];
  const chat = await open(anna, boris);
  // Sent before the tablet exists, so it appears on Boris's phone alone; the tablet's messages
  // begin with "1".
  await anna.write(chat, "0");
  // She does not hear of the tablet until the server refuses a message that leaves it out.
  anna.app.stopUpdates();
  const tablet = await linkDevice(backend, boris);

  const bodies = Array.from({ length: 40 }, (_, n) => String(n + 1));
  const sends = [];
  for (const body of bodies) {
    // Not awaited, so that later messages set out while the first is still being refused and sent
    // again.
    sends.push(anna.write(chat, body));
    // Lets the event loop turn once, so that each send gets under way before the next begins.
    await new Promise(setImmediate);
  }
  // Fails if even one of the 40 sends was rejected.
  await Promise.all(sends);
  await expectBodies(chat, ["0", ...bodies], anna, boris);
  await expectBodies(chat, bodies, tablet);
});

it.each([
  ["a direct chat", directChat],
  ["a group", groupChat],
])(
  "a tablet that was off for months has no gap in %s, and shows nothing that was deleted",
  async (_, open) => {
    const [anna, boris] = [await newUser(backend, "annushka"), await newUser(backend, "borislav")];
    const tablet = await linkDevice(backend, boris);
    const chat = await open(anna, boris);
    for (const body of ["stays", "regretted"]) await anna.write(chat, body);
    await expectBodies(chat, ["stays", "regretted"], boris, tablet);

    // All that follows, until the relaunch, happens without the tablet: a deletion, a reset of the
    // group session and a new message.
    tablet.kill();
    await anna.deleteForAll(chat, "regretted");
    await anna.app.e2ee.resetGroupSession(chat);
    await anna.write(chat, "missed");
    await expectBodies(chat, ["stays", "", "missed"], boris);
    // Kept before the spy is set, since the replacement would otherwise call itself without end.
    const realNow = Date.now;
    // Adds 80 days, or 6,912,000,000 milliseconds, to a clock that goes on running.
    vi.spyOn(Date, "now").mockImplementation(() => realNow() + 80 * 24 * 3_600_000);
    await backend.shiftClock(0);
    // The deleted message comes back as an empty body in its old place, and never as "regretted".
    await expectBodies(chat, ["stays", "", "missed"], await relaunch(backend, tablet));
  },
);

// Kills Boris's app in the middle of catching up and starts it again, so that it meets the same
// changes twice.
it("a page of the update log that is applied again tells of each change once", async () => {
  const anna = await newUser(backend, "annushka");
  const [boris, clara] = [await newUser(backend, "borislav"), await newUser(backend, "clarissa")];
  const chat = await groupChat(anna, boris, clara);
  await boris.goOffline();
  // "Hike" comes twice on purpose of the count: two equal lines are two changes here, so telling
  // them apart by their text alone would lose one.
  for (const title of ["Hike", "Swim", "Hike"]) await anna.app.groupActions.rename(chat, title);
  await anna.app.groupActions.removeMember(chat, { userId: clara.userId, name: "Clara" });

  // It dies with the page applied and its cursor not yet saved.
  boris.app.useChatStore.subscribe(({ messages }) => messages[chat]?.length === 4 && boris.kill());
  // The subscription that kills the app must be in place before this, as the changes may arrive at
  // once.
  boris.goOnline();
  await soon(() => expect(boris.conversation(chat)?.members).toHaveLength(2));

  const again = await relaunch(backend, boris);
  await again.app.catchUp("manual");
  // Three renames and one removal make four lines. Fewer would mean a lost change, and more would
  // mean one told twice.
  expect(await again.systemLines(chat)).toHaveLength(4);
});

it("a deleted chat comes back with a new message only, not with an old one that is late", async () => {
  const [anna, boris] = [await newUser(backend, "annushka"), await newUser(backend, "borislav")];
  const chat = await directChat(anna, boris);
  const tablet = await linkDevice(backend, boris);
  await anna.write(chat, "old");
  for (const device of [boris, tablet]) await device.find(chat, "old");
  // The tablet misses both "late" and the deletion, and meets them together when it returns.
  await tablet.goOffline();
  await anna.write(chat, "late");
  await boris.find(chat, "late");
  // Anna keeps the chat, and goes on to react and edit in it below.
  await boris.app.apiTransport.post("/api/chat.deleteConversation", { conversationId: chat, revoke: false });
  const isGone = () => [boris, tablet].every((device) => !device.conversation(chat));

  tablet.goOnline();
  await soon(() => expect(isGone()).toBe(true));
  // The reaction and the edit concern messages from before the deletion, so neither may bring the
  // chat back.
  await anna.react(chat, "old", "👍");
  await anna.edit(chat, "late", "late, edited");
  const elsewhere = await groupChat(anna, await newUser(backend, "clarissa"));
  await anna.app.groupActions.addMembers(elsewhere, [{ userId: boris.userId, name: "Boris" }]);
  for (const device of [boris, tablet])
    await soon(() => expect(device.conversation(elsewhere)).toBeDefined());
  // Nothing can be waited for when a chat should stay away. This message is sent after the
  // reaction and the edit, so its arrival on both devices is the sign that those have had their
  // turn.
  await anna.write(elsewhere, "marker");
  for (const device of [boris, tablet]) await device.find(elsewhere, "marker");
  expect(isGone()).toBe(true);

  await anna.write(chat, "new");
  // The chat returns with this message alone; "old" and the edited "late" stay gone on both
  // devices.
  await expectBodies(chat, ["new"], boris, tablet);
});
