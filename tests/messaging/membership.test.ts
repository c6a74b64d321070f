/*
 * Runs several instances of the app against one backend and checks what their chats hold when
 * membership, deletion or sign-in changes while messages are still on the way. Typically a test
 * opens a chat through setUp, takes one side offline or stops part of its app, lets the other side
 * act, then resumes and compares message bodies, system lines and the conversation store. The
 * order of these steps is what is being tested: updates are stopped before the change they would
 * report, and sends that need the network are awaited after it is back. The backend object is
 * shared, so the tests sign up users of their own.
 */
import { expect, it, vi } from "vitest";
import { wait } from "../../src/platform/clock";
import { uuid } from "../../src/platform/random";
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
import { later } from "../support/scriptedPhone";
import { signIn } from "../support/signIn";

const backend = backendForMessengers();

const named = ({ userId, userName }: Messenger) => ({ userId, name: userName });

/**
 * Returns once Boris holds "before", so whatever a test interrupts next meets a chat that both
 * sides already have. Later assertions rely on that first message: its absence shows that the old
 * history went, its presence that it stayed.
 */
async function setUp(open: typeof directChat) {
  const [anna, boris] = [await newUser(backend, "annushka"), await newUser(backend, "borislav")];
  const chat = await open(anna, boris);
  await anna.write(chat, "before");
  await boris.find(chat, "before");
  return { anna, boris, chat };
}

/**
 * A row holds the words for %s, the way to open the chat and the interruption. Both interruptions
 * must leave a chat with the same id that Anna can write to, because the tests go on using it. "as
 * const" keeps the rows as tuples, which gives the three parameters their separate types.
 */
const interruptions = [
  [
    "removed from a group and added again",
    groupChat,
    async ({ app }: Messenger, boris: Messenger, chat: string) => {
      await app.groupActions.removeMember(chat, named(boris));
      await app.groupActions.addMembers(chat, [named(boris)]);
    },
  ],
  [
    "whose direct chat is deleted for both",
    directChat,
    async ({ app }: Messenger, boris: Messenger, chat: string) => {
      await app.apiTransport.post("/api/chat.deleteConversation", { conversationId: chat, revoke: true });
      // The deletion was posted past the app's actions, so Anna's app has to take it in before it
      // resolves the chat anew.
      await app.catchUp("manual");
      await app.resolveDirectConversation(boris.userId);
    },
  ],
] as const;

// Messages and updates reach the app by separate paths, and here the updates are held back. Boris
// therefore first shows "before" and "after" side by side, not knowing of the interruption. Once
// the updates run, the old history has to go, while "after", which arrived earlier than the news
// but was written later than the interruption, has to stay.
it.each(interruptions)(
  "someone %s while away keeps the later messages, though they come before the news",
  async (_, open, interrupt) => {
    const { anna, boris, chat } = await setUp(open);
    await boris.goOffline();
    boris.app.stopUpdates();
    await interrupt(anna, boris, chat);
    await anna.write(chat, "after");

    boris.goOnline();
    await expectBodies(chat, ["before", "after"], boris);
    boris.app.startUpdates(boris.userId);
    await expectBodies(chat, ["after"], boris);
    await boris.app.catchUp("manual");
    // One unread message is left, "after". A count of two would mean that the removed history was
    // still being counted.
    expect(boris.conversation(chat)).toMatchObject({ unreadCount: 1, lastMessagePreview: "after" });
    expect(boris.app.useChatStore.getState().messages[chat]?.map(({ body }) => body)).toEqual(["after"]);
  },
);

it.each(interruptions)(
  "someone %s while away hears of that and of a takeover, though the server has dropped most of the news",
  async (_, open, interrupt) => {
    const { anna, boris, chat } = await setUp(open);
    // Resolved while Boris is online, because the line about Anna's takeover is later looked for
    // in this chat. In the group row it is a different chat from the one that is interrupted.
    const direct = await boris.app.resolveDirectConversation(anna.userId);
    await boris.goOffline();
    await anna.write(chat, "unread");
    await interrupt(anna, boris, chat);
    await anna.write(chat, "after");
    // With URLSearchParams as its body, fetch posts a url-encoded form.
    const body = new URLSearchParams({ userId: boris.userId, action: "Make an administrator" });
    await fetch(backend.operatorUrl(), { method: "POST", body });
    const risk = { event: "accountCompromised", level: "compromised" };
    await backend.control("peerSecurity", { userId: anna.userId, ...risk });

    // The news come before the messages.
    boris.app.stopChat();
    boris.goOnline();
    // Waiting for the line about Anna proves that news were handled while the chat was stopped.
    // Messages start after that, the reverse of the order in the test above.
    await soon(async () =>
      expect(await boris.systemLines(direct)).toContainEqual(expect.stringContaining("annushka")),
    );
    boris.app.startChat();
    // "unread" was written before the interruption, so it must be missing although Boris had no
    // chance to see it.
    await expectBodies(chat, ["after"], boris);
  },
);

it("a group to which someone was added while away stands in the list by the time of that", async () => {
  const [anna, boris] = [await newUser(backend, "annushka"), await newUser(backend, "borislav")];
  await befriend(anna, boris);
  const { create, addMembers } = anna.app.groupActions;
  const [joined, written] = [await create(uuid(), "Joined", []), await create(uuid(), "Written", [])];
  await boris.goOffline();
  // Boris gets into the three groups in different ways: added to "Joined" without a message, added
  // to "Written" with one, and a member of "Founded" from its creation.
  for (const chat of [joined, written]) await addMembers(chat, [named(boris)]);
  const founded = await create(uuid(), "Founded", [boris.userId]);
  await anna.write(written, "welcome");
  // Taken before Boris reconnects. A chat that was stamped with the time of its arrival on his
  // phone would not be earlier than this and would fail the comparison below.
  const returnedAt = Date.now();

  // The list would tell of them as well.
  boris.app.testPlatform.failCalls((call) => (call.includes("getConversations") ? "refused" : undefined));
  boris.app.stopUpdates();
  boris.goOnline();
  // With updates stopped, the message is what reaches Boris first, before any news that he was
  // added.
  await boris.find(written, "welcome");
  boris.app.startUpdates(boris.userId);
  for (const chat of [written, joined, founded]) {
    // Two members are Anna and Boris. This wait has to come before the check of the time, which
    // needs the conversation to be there.
    await soon(() => expect(boris.conversation(chat)?.members).toHaveLength(2));
    expect(boris.conversation(chat)?.lastMessageAt).toBeLessThan(returnedAt);
  }
});

it("a message that is sent again after someone was removed and added stays with them", async () => {
  const { anna, boris, chat } = await setUp(groupChat);
  await anna.write(chat, "twice");
  // Both sides know the message by this id: it is read from Boris's copy and used below to fail
  // and resend Anna's.
  const { msgId } = await boris.find(chat, "twice");
  boris.app.stopUpdates();
  await anna.app.groupActions.removeMember(chat, named(boris));
  await anna.app.groupActions.addMembers(chat, [named(boris)]);
  await anna.app.catchUp("manual");
  // This is what a lost answer leaves behind.
  await anna.app.chatWriter.setStatus({ msgId, status: "failed" });
  // The server takes the new text for a new message.
  await anna.edit(chat, "twice", "again");
  // The retry keeps the msgId, so on Boris's phone "again" takes the place of "twice" instead of
  // standing beside it.
  await anna.app.retrySendMessage(chat, msgId);
  await anna.write(chat, "after");
  await expectBodies(chat, ["before", "again", "after"], boris);

  boris.app.startUpdates(boris.userId);
  await boris.app.catchUp("manual");
  // "before" goes with the removal. "again" bears the id of a message from before the removal but
  // was sent after it, so judging by the id's first appearance would wrongly drop it.
  expect(await boris.bodies(chat)).toEqual(["again", "after"]);
  expect(boris.app.useChatStore.getState().messages[chat]?.map(({ body }) => body)).toEqual([
    "again",
    "after",
  ]);
});

it("a change whose answer was lost reaches its author, and every change has one line", async () => {
  const { anna, boris, chat } = await setUp(groupChat);
  // The spy still calls the real method, so the session is reset as usual.
  const reset = vi.spyOn(anna.app.e2ee, "resetGroupSession");
  await anna.app.groupActions.rename(chat, "Answered");
  // Past the app's actions, which so never hear of them.
  const { post } = anna.app.apiTransport;
  await post("/api/chat.updateTitle", { conversationId: chat, title: "Lost" });
  await post("/api/chat.deleteParticipants", {
    conversationId: chat,
    userIds: [{ type: "inputUser", userId: boris.userId }],
  });

  // The removal is the last of the three changes, so the reset it causes is the signal to look at
  // the results.
  await soon(() => expect(reset).toHaveBeenCalledWith(chat));
  expect(anna.conversation(chat)).toMatchObject({ title: "Lost", members: [{ userId: anna.userId }] });
  // One line each for "Answered", "Lost" and the removal. If the first rename were noted both from
  // its answer and from its update, there would be four.
  expect(await anna.systemLines(chat)).toHaveLength(3);
});

it.each([
  [
    "a group",
    groupChat,
    ({ app }: Messenger, boris: Messenger, chat: string) => app.groupActions.removeMember(chat, named(boris)),
  ],
  [
    "a direct chat",
    directChat,
    ({ app }: Messenger, _: Messenger, chat: string) =>
      app.apiTransport.post("/api/chat.deleteConversation", { conversationId: chat, revoke: true }),
  ],
])("%s does not come back by a message that was being opened during the removal", async (_, open, remove) => {
  const { anna, boris, chat } = await setUp(open);
  // Two gates: "opening" reports that Boris has begun to open the message, and "removed" holds him
  // there until the chat is gone. Without them the removal could fall before or after the opening.
  const [opening, removed] = [later(), later()];
  const { openFranking } = boris.app.e2ee;
  boris.app.e2ee.openFranking = async (...args) => {
    opening.resolve();
    await removed.promise;
    return openFranking(...args);
  };
  const append = vi.spyOn(boris.app.chatWriter, "appendIncoming");
  await anna.write(chat, "last");
  await opening.promise;
  await remove(anna, boris, chat);
  await soon(() => expect(boris.conversation(chat)).toBeUndefined());

  removed.resolve();
  // The append has to finish before the last checks. Otherwise they could pass simply because the
  // message had not got that far.
  await soon(() => expect(append).toHaveResolved());
  await soon(() => expect(boris.conversation(chat)).toBeUndefined());
  expect(await boris.bodies(chat)).toEqual([]);
});

/** Completes when the messages are stored, and have yet to go out. */
async function writeOnSlowLine(writer: Messenger, chat: string, ...bodies: string[]) {
  // The delay of 100 ms stays in place for the rest of the test. The writes are started without
  // waiting, since awaiting them would mean waiting for the sending too, and the second loop waits
  // for the stored copies instead.
  const { frankEnvelope } = writer.app.e2ee;
  writer.app.e2ee.frankEnvelope = async (...args) => {
    await wait(100);
    return frankEnvelope(...args);
  };
  for (const body of bodies) void writer.write(chat, body);
  for (const body of bodies) await writer.find(chat, body);
}

it("a chat that is deleted for both takes along what was still going out, but not what is written then", async () => {
  const { anna, boris, chat } = await setUp(directChat);
  // Anna's app is down during the deletion, so after the relaunch she depends on what the server
  // kept for her.
  anna.kill();
  await writeOnSlowLine(boris, chat, "regret 1", "regret 2", "regret 3");
  // Not awaited, so that "after" is written while the deletion is still running. The three regrets
  // were stored before this call and must go.
  const deleted = boris.app.chatActions.deleteChat(chat, "forBoth");
  await boris.write(chat, "after");
  await deleted;
  await expectBodies(chat, ["after"], await relaunch(backend, anna), boris);
});

it("the last words of somebody who leaves a group at once still reach it", async () => {
  const { anna, boris, chat } = await setUp(groupChat);
  await writeOnSlowLine(boris, chat, "Have fun!", "Bye");
  // Called while both messages are still being delayed. Anna can get them only if they go out
  // before Boris has left.
  await boris.app.groupActions.leave(chat);
  await expectBodies(chat, ["before", "Have fun!", "Bye"], anna);
  await soon(() => expect(boris.conversation(chat)).toBeUndefined());
});

it("a chat that cannot be deleted offline keeps the message that waits for the network", async () => {
  const { anna, boris, chat } = await setUp(directChat);
  await boris.goOffline();
  // Awaiting this here would block the test, as the write waits for a network that returns further
  // down.
  const sent = boris.write(chat, "waiting");
  await boris.find(chat, "waiting");
  await expect(boris.app.chatActions.deleteChat(chat, "forBoth")).rejects.toThrow();
  boris.goOnline();
  await sent;
  await expectBodies(chat, ["before", "waiting"], anna, boris);
});

it("what is written into a group that has just been deleted is stored nowhere, and its author learns why", async () => {
  const { anna, boris, chat } = await setUp(groupChat);
  // Fetched before the deletion, because the edit below needs a message that the phone will no
  // longer have.
  const message = await boris.find(chat, "before");
  await anna.app.chatActions.deleteChat(chat, "group");
  await soon(() => expect(boris.conversation(chat)).toBeUndefined());

  const deleted = { name: "ChatDeletedError" };
  await expect(boris.write(chat, "late")).rejects.toMatchObject(deleted);
  await expect(boris.app.sendEditMessage(chat, undefined, message, { body: "late" })).rejects.toMatchObject(
    deleted,
  );
  expect(await boris.bodies(chat)).toEqual([]);
});

it("a member who was signed out reads the group's messages after signing in again", async () => {
  const { anna, boris, chat } = await setUp(groupChat);
  const vera = await newUser(backend, "veronika");
  await directChat(anna, vera);
  boris.app.stopUpdates();
  // With both paths stopped and the sign-out posted directly, the app does not go through a
  // sign-out of its own.
  boris.app.stopChat();
  await boris.app.apiTransport.post("/api/auth.logOut");
  // The removal makes Anna start a session whose key Boris was never given.
  await anna.app.groupActions.addMembers(chat, [named(vera)]);
  await anna.app.groupActions.removeMember(chat, named(vera));
  // Anna's app takes in both membership changes before it encrypts "meanwhile".
  await anna.app.catchUp("manual");
  await anna.write(chat, "meanwhile");

  await signIn(boris.app, boris.userName);
  await expectBodies(chat, ["before", "meanwhile"], await relaunch(backend, boris));
});

it("a message goes out into a group, though somebody joins at each of its attempts", async () => {
  const { anna, boris, chat } = await setUp(groupChat);
  const newcomers = [];
  for (const name of ["veronika", "galinka", "dmitri"]) {
    const newcomer = await newUser(backend, name);
    await befriend(anna, newcomer);
    newcomers.push(newcomer);
  }
  const joining = newcomers.map(named);
  const { encryptGroupMessage } = boris.app.e2ee;
  // Somebody joins after the encryption and before the sending, so the list of recipients is
  // outdated at the first three attempts. From the fourth call on, splice yields an empty list and
  // nobody new joins. All three newcomers must be able to read the text that finally goes out.
  boris.app.e2ee.encryptGroupMessage = async (...message) => {
    const encrypted = await encryptGroupMessage(...message);
    await anna.app.groupActions.addMembers(chat, joining.splice(0, 1));
    return encrypted;
  };
  await boris.write(chat, "Welcome");
  await expectBodies(chat, ["Welcome"], ...newcomers);
});

it("a member's new name reaches the group's list of members", async () => {
  const { anna, boris, chat } = await setUp(groupChat);
  await anna.app.apiTransport.post("/api/account.updateProfile", { displayName: "Anya" });
  await soon(() =>
    expect(boris.conversation(chat)?.members).toContainEqual(
      expect.objectContaining({ displayName: "Anya" }),
    ),
  );
});

it("a fellow member who is no contact cannot put a chat into one's list", async () => {
  const { anna, boris, chat } = await setUp(groupChat);
  const mallory = await newUser(backend, "mallory");
  // Mallory is made a contact of Anna, who can then add her, but not of Boris.
  await directChat(anna, mallory);
  await anna.app.groupActions.addMembers(chat, [named(mallory)]);
  const uninvited = await mallory.app.resolveDirectConversation(boris.userId);
  const keys = await mallory.app.e2ee.encryptTo(boris.userId, "no key");
  const sent = mallory.app.requireConnected().invoke("SendRoomKeys", { conversationId: uninvited, keys });
  await expect(sent).rejects.toThrow("CONTACT_NOT_FOUND");

  // A later message that Boris does receive, so his list is not examined before anything could
  // have reached him.
  await anna.write(chat, "after");
  await boris.find(chat, "after");
  expect(Object.keys(boris.app.useChatStore.getState().conversations)).toEqual([chat]);
});

it("whoever a moderator has restricted learns of it with the first message that is refused", async () => {
  const { anna, chat } = await setUp(directChat);
  const calmDowns = [{ kind: "messageSend", until: "2100-01-01T00:00:00.000Z" }];
  // The end date lies far ahead, so that the restriction is in force when Anna writes.
  await backend.control("user", { userId: anna.userId, calmDowns });
  await expect(anna.write(chat, "late")).rejects.toThrow("CALMDOWN_ACTIVE");
  await soon(() => expect(anna.app.auth().user?.calmDowns).toEqual(calmDowns));
});
