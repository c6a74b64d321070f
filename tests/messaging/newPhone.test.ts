/*
 * Plays whole account moves between phones against one backend and checks what the phone that
 * takes over ends up with: messages, chats, keys, saved backups and the notice of a new recovery
 * key. A move comes in two steps: handOverAccount or moveAccount gives the phone the account, and
 * takeTransferIfAny then brings its history. Many tests put their events between these two steps,
 * since that is where late changes and old history meet. Reuniting with an earlier phone is done
 * by passing that phone's name. Nearly every result arrives in its own time, so the tests wait
 * with expectBodies or soon before they go on to a step that builds on it.
 */
import { expect, it, vi } from "vitest";
import { DAY_MS } from "../../backend/core/time";
import { uuid } from "../../src/platform/random";
import { message } from "../support/chatDatabase";
import {
  backendForMessengers,
  directChat,
  expectBodies,
  groupChat,
  handOverAccount,
  linkDevice,
  type Messenger,
  moveAccount,
  newUser,
  relaunch,
  soon,
} from "../support/messengers";
import { signIn } from "../support/signIn";

const backend = backendForMessengers();

// One message for each outcome: "stays" is left alone, "regretted" is deleted and "mistyped" is
// edited. The history was handed over while all three were still as first written, so taking it
// must not undo the later changes.
it("what is edited or deleted while the new phone waits for its history does not come back with it", async () => {
  const [anna, boris] = [await newUser(backend, "annabel"), await newUser(backend, "boris")];
  const chat = await directChat(anna, boris);
  for (const body of ["stays", "regretted", "mistyped"]) await anna.write(chat, body);
  await expectBodies(chat, ["stays", "regretted", "mistyped"], boris);

  const newPhone = await handOverAccount(backend, boris);
  await anna.deleteForAll(chat, "regretted");
  await anna.edit(chat, "mistyped", "correct");
  await anna.write(chat, "after");
  // The deletion and the edit concern messages that this phone does not have yet. They must not
  // show up as messages of their own, so "after" stands alone until the history is taken.
  await expectBodies(chat, ["after"], newPhone);
  await newPhone.app.takeTransferIfAny();

  // A message deleted for all keeps its place with an empty body, hence "" between "stays" and
  // "correct".
  await expectBodies(chat, ["stays", "", "correct", "after"], newPhone);
});

/**
 * Shares its parameter order with removeFrom, the chat first and then who acts, so that the table
 * below can call either one. The third argument, whom it is done to, is needed for a group only.
 */
const deleteForBoth = (conversationId: string, { app }: Messenger): Promise<unknown> =>
  app.apiTransport.post("/api/chat.deleteConversation", { conversationId, revoke: true });
const removeFrom = (group: string, { app }: Messenger, { userId, userName: name }: Messenger) =>
  app.groupActions.removeMember(group, { userId, name });

it.each([
  ["a group that its user is removed from", groupChat, removeFrom],
  ["a direct chat that is deleted for both", directChat, deleteForBoth],
])("%s while the new phone waits for its history does not come back with it", async (_, open, lose) => {
  const [anna, boris] = [await newUser(backend, "annabel"), await newUser(backend, "boris")];
  const chat = await open(anna, boris);
  await anna.write(chat, "before");
  await expectBodies(chat, ["before"], boris);
  const newPhone = await handOverAccount(backend, boris);
  await lose(chat, anna, boris);
  // The loss has to reach the new phone before it takes the history. Otherwise the test would only
  // show that a chat already in place is removed, not that the history fails to bring it back.
  await soon(() => expect(newPhone.conversation(chat)).toBeUndefined());

  await newPhone.app.takeTransferIfAny();
  expect(newPhone.conversation(chat)).toBeUndefined();
  expect(await newPhone.bodies(chat)).toEqual([]);
});

// Anna writes without a pause while the account moves, so that messages and edits fall before,
// during and after the handover. Whichever way a message travels, with the history or straight to
// the new phone, it must be there in the end, once and in order.
it("nothing that is written during a move is missing on the new phone", async () => {
  const [anna, boris] = [await newUser(backend, "annabel"), await newUser(backend, "boris")];
  // Without the tablet, direct messages would wait at their author until the new phone has keys.
  await linkDevice(backend, boris);
  const group = await groupChat(anna, boris);
  await boris.app.resolveDirectConversation(anna.userId);
  const chats = [group, await anna.app.resolveDirectConversation(boris.userId)];
  const written: string[] = [];
  let hasMoved = false;

  // Runs alongside the handover and is awaited only later. Round 0 writes "0" to both chats; round
  // 1 writes "1" and then turns "0" into "0, edited". As each edit comes a round after its
  // message, the handover can fall between the two.
  const writing = (async () => {
    for (let count = 0; !hasMoved; count++) {
      for (const chat of chats) await anna.write(chat, `${count}`);
      if (count > 0) for (const chat of chats) await anna.edit(chat, `${count - 1}`, `${count - 1}, edited`);
      written.push(`${count}`);
    }
  })();
  const newPhone = await handOverAccount(backend, boris);
  // The loop looks at this flag only between rounds. Awaiting it lets the round under way finish,
  // so that "written" is complete, and passes on an error from any of its calls.
  hasMoved = true;
  await writing;
  await newPhone.app.takeTransferIfAny();

  // The last message has had no later round to edit it. After three rounds the phone should show
  // "0, edited", "1, edited" and "2".
  const expected = written.map((count, at) => (at < written.length - 1 ? `${count}, edited` : count));
  for (const chat of chats) await expectBodies(chat, expected, newPhone);
});

const PIN = "2468";

/**
 * Meant as the confirm step of moveAccount: it confirms from the app that it is handed, so the old
 * phone may be offline. The id of the pending switch has to be fetched first, and with no switch
 * pending it does nothing.
 */
async function confirmWithPin({ primarySwitchApi }: Pick<Messenger["app"], "primarySwitchApi">) {
  const { data } = await primarySwitchApi.get();
  if (data.type === "primarySwitchPending") await primarySwitchApi.confirmPin(data.switchId, PIN);
}

// The bodies read beforehand also choose the case. With none, the first phone is lost and a new
// one takes over. With "before", the account first moves to a second phone, that one is lost, and
// the first phone gets the account back.
it.each([
  ["a new phone", []],
  ["an earlier phone", ["before"]],
])("a lost phone's unread messages reach %s that takes its place", async (_, read) => {
  const [anna, first] = [await newUser(backend, "annabel"), await newUser(backend, "boris")];
  const group = await groupChat(anna, first);
  await first.app.resolveDirectConversation(anna.userId);
  const chats = [group, await anna.app.resolveDirectConversation(first.userId)];
  // The PIN must be set while this phone is still online, since later the lost phone can confirm
  // nothing itself.
  await first.app.apiTransport.post("/api/account.setPin", { pin: PIN });
  for (const chat of chats) for (const body of read) await anna.write(chat, body);
  for (const chat of chats) await expectBodies(chat, read, first);

  const isNew = read.length === 0;
  const lost = isNew ? first : await moveAccount(backend, first, confirmWithPin);
  // "one" and "two" are written only after this, so the lost phone never fetches them and cannot
  // hand them on. In the second case the expected result is "before", "one", "two".
  await lost.goOffline();
  for (const chat of chats) for (const body of ["one", "two"]) await anna.write(chat, body);
  const next = await moveAccount(backend, lost, confirmWithPin, isNew ? undefined : first.app.name);

  for (const chat of chats) await expectBodies(chat, [...read, "one", "two"], next);
});

it.each([
  [
    "a group that its user was taken out of and added to again",
    groupChat,
    async (chat: string, anna: Messenger, boris: Messenger) => {
      await removeFrom(chat, anna, boris);
      await anna.app.groupActions.addMembers(chat, [{ userId: boris.userId, name: boris.userName }]);
    },
  ],
  [
    "a direct chat that was deleted for both and begun anew",
    directChat,
    async (chat: string, anna: Messenger, boris: Messenger) => {
      await deleteForBoth(chat, anna);
      // The deletion went straight through the transport, not through an action of Anna's app.
      // Catching up lets the app hear of it before it opens the chat again.
      await anna.app.catchUp("manual");
      await anna.app.resolveDirectConversation(boris.userId);
    },
  ],
])("a new phone waits for no message from before in %s", async (_, open, beginAnew) => {
  const [anna, lost] = [await newUser(backend, "annabel"), await newUser(backend, "boris")];
  const chat = await open(anna, lost);
  await lost.app.apiTransport.post("/api/account.setPin", { pin: PIN });
  await lost.goOffline();
  await anna.write(chat, "before");
  await beginAnew(chat, anna, lost);
  await anna.write(chat, "after");
  const next = await moveAccount(backend, lost, confirmWithPin);
  await expectBodies(chat, ["after"], next);
});

/** Lets the new phone in, though nobody has confirmed it. */
async function sitOutWait({ userId }: Messenger) {
  // With URLSearchParams as its body, fetch sends an ordinary form post, as a button on the
  // operator's page would. The action is chosen by this text, so it must match word for word.
  const body = new URLSearchParams({ userId, action: "End the wait of the new phone" });
  await fetch(backend.operatorUrl(), { method: "POST", body });
}

it("what a lost phone has left unread is not sent for its author when another has merely waited for its place", async () => {
  const [anna, lost] = [await newUser(backend, "annabel"), await newUser(backend, "boris")];
  const chat = await directChat(anna, lost);
  await anna.write(chat, "before");
  const { sentAt } = await lost.find(chat, "before");
  // "before" has to count as delivered before the phone goes offline. Its time then serves as the
  // mark: what is written after it is what the lost phone has left unread.
  await soon(() => expect(anna.conversation(chat)?.peerDeliveredUpTo).toBe(sentAt));
  await lost.goOffline();
  for (const body of ["one", "two", "regretted"]) await anna.write(chat, body);
  await anna.deleteForAll(chat, "regretted");

  // Nobody proves here that the phone belongs to the user; the wait is simply ended. That is the
  // difference from the moves with a PIN, after which unread messages do reach the next phone.
  const next = await moveAccount(backend, lost, () => sitOutWait(lost));
  await anna.write(chat, "three");
  // Reading "three" moves the read mark past the times of "one" and "two", though the new phone
  // never got them. They must still turn out as failed with Anna, not as read.
  next.app.advanceReadUpTo(chat, (await next.find(chat, "three")).sentAt);
  await soon(() => expect(anna.conversation(chat)?.peerReadUpTo).toBeGreaterThan(sentAt));
  const unsent = (await anna.messages(chat)).filter(({ status }) => status === "failed");
  // "before" was delivered, "three" was read and "regretted" is deleted, so just two are left for
  // their author to decide on.
  expect(unsent.map(({ body }) => body)).toEqual(["one", "two"]);

  for (const { msgId } of unsent) await anna.app.retrySendMessage(chat, msgId);
  // Sent again by Anna herself, the two now stand after "three".
  await expectBodies(chat, ["three", "one", "two"], next);
});

it("a phone that gets the account back can read what was written while it was away", async () => {
  const [anna, boris] = [await newUser(backend, "annabel"), await newUser(backend, "boris")];
  const chat = await groupChat(anna, boris);
  await anna.write(chat, "before");
  await expectBodies(chat, ["before"], boris);
  const inBetween = await handOverAccount(backend, boris);
  await inBetween.app.takeTransferIfAny();
  // The first phone does not get the new key.
  await anna.app.e2ee.resetGroupSession(chat);
  await anna.write(chat, "while away");
  await expectBodies(chat, ["before", "while away"], inBetween);

  // Nobody is there now whom it could ask.
  await anna.goOffline();
  // Giving the name of Boris's first phone hands the account back to that phone instead of a new
  // one.
  const returned = await handOverAccount(backend, inBetween, boris.app.name);
  await returned.app.takeTransferIfAny();
  await expectBodies(chat, ["before", "while away"], returned);
});

it("a group reads what the old phone wrote last, though it hears first that the phone has gone", async () => {
  const [anna, boris] = [await newUser(backend, "annabel"), await newUser(backend, "boris")];
  const chat = await groupChat(anna, boris);
  await boris.write(chat, "first");
  await expectBodies(chat, ["first"], anna);
  await anna.goOffline();
  // The session is renewed while Anna is offline, so she holds no key yet for "last" when she
  // comes back.
  await boris.app.e2ee.resetGroupSession(chat);
  await boris.write(chat, "last");
  // "last" must have left the old phone before the handover, or it would not be a message of that
  // phone at all.
  await soon(async () => expect((await boris.find(chat, "last")).status).toBe("sent"));
  await handOverAccount(backend, boris);
  // Makes Anna's app forget the devices it knew of Boris. When it goes online and looks them up
  // anew, the old phone is already gone, and "last" has to be readable all the same.
  await anna.app.e2ee.resetDevicesOf(boris.userId);
  anna.goOnline();
  await expectBodies(chat, ["first", "last"], anna);
});

it("what a returned phone writes reaches everybody, though it leaves again before they are online", async () => {
  const [anna, boris] = [await newUser(backend, "annabel"), await newUser(backend, "boris")];
  // One reader is the other party and one is Boris's own linked device, as a message has to reach
  // both kinds.
  const readers = [anna, await linkDevice(backend, boris)];
  const chat = await directChat(anna, boris);
  await boris.write(chat, "first");
  await expectBodies(chat, ["first"], ...readers);
  const inBetween = await handOverAccount(backend, boris);
  // Both readers learn of the phone in between, so for them the first phone has gone and come
  // back. Without this they might miss the change altogether.
  for (const reader of readers) await reader.app.catchUp("manual");
  const returned = await handOverAccount(backend, inBetween, boris.app.name);

  for (const reader of readers) await reader.goOffline();
  await returned.write(chat, "second");
  // The order matters: the readers are offline before "second" is written, it is sent before the
  // phone is killed, and only then do they return. So they can read it only from what was sent,
  // with nobody to ask again.
  await soon(async () => expect((await returned.find(chat, "second")).status).toBe("sent"));
  returned.kill();
  for (const reader of readers) reader.goOnline();
  await expectBodies(chat, ["first", "second"], ...readers);
});

it("the author of a first message that came late can read what a returned phone answers", async () => {
  const [anna, lost] = [await newUser(backend, "annabel"), await newUser(backend, "boris")];
  const chat = await directChat(anna, lost);
  await lost.app.apiTransport.post("/api/account.setPin", { pin: PIN });
  await lost.goOffline();
  await anna.write(chat, "first");
  const inBetween = await moveAccount(backend, lost, confirmWithPin);
  // Anna's app takes notice of the phone in between before the account moves on. "first" was
  // written while the lost phone was offline, so that phone sees it only once the account is back.
  await anna.app.catchUp("manual");
  const returned = await moveAccount(backend, inBetween, confirmWithPin, lost.app.name);
  await expectBodies(chat, ["first"], returned);

  await anna.goOffline();
  await returned.write(chat, "second");
  await soon(async () => expect((await returned.find(chat, "second")).status).toBe("sent"));
  returned.kill();
  anna.goOnline();
  await expectBodies(chat, ["first", "second"], anna);
});

it("a deleted chat does not come back on a new phone when a friend changes an old message there", async () => {
  const [anna, boris] = [await newUser(backend, "annabel"), await newUser(backend, "boris")];
  const group = await groupChat(anna, boris);
  const chat = await anna.app.resolveDirectConversation(boris.userId);
  for (const body of ["mistyped", "regretted", "liked"]) await anna.write(chat, body);
  await expectBodies(chat, ["mistyped", "regretted", "liked"], boris);
  // Deletes the chat for Boris alone. Anna keeps it with its messages, which is why she can still
  // change them below.
  await boris.app.chatActions.deleteChat(chat, "forMe");
  const newPhone = await handOverAccount(backend, boris);
  await newPhone.app.takeTransferIfAny();

  await anna.edit(chat, "mistyped", "correct");
  await anna.deleteForAll(chat, "regretted");
  await anna.react(chat, "liked", "👍");
  // That a chat is absent proves little if the changes have not arrived yet. The marker is written
  // after all three of them, so the test looks for the chat only once it is there.
  await anna.write(group, "marker");
  await expectBodies(group, ["marker"], newPhone);
  expect(newPhone.conversation(chat)).toBeUndefined();
  // A new message, unlike a change to an old one, does open the chat again, but without its
  // deleted past.
  await anna.write(chat, "new");
  await expectBodies(chat, ["new"], newPhone);
});

/** A day with a message has passed, and the phone is on Wi-Fi. Gives the ids of the saved versions, newest first. */
async function nextDay({ app }: Messenger): Promise<string[]> {
  // The message belongs to no chat of the tests. It only gives the phone something new to save, so
  // conversations that a test compares stay as they are.
  await app.chatDbLazy.insertMessagesWithIds([message(uuid(), { conversationId: "of another day" })]);
  await app.maybeAutoBackup();
  // Clearing the time of the last success makes another backup due at once. One call can therefore
  // save two versions, which the count of three in a later test relies on.
  await app.useBackupStore.getState().update({ lastSuccessAt: null });
  await app.maybeAutoBackup();
  const saved = await app.fetchBackupState();
  return saved.type === "backup.backup" ? saved.versions.map(({ backupId }) => backupId) : [];
}

it("a backup brings back a chat that its user has deleted, but no group that they are out of", async () => {
  const [anna, boris] = [await newUser(backend, "annabel"), await newUser(backend, "boris")];
  const group = await groupChat(anna, boris);
  await boris.app.resolveDirectConversation(anna.userId);
  const direct = await anna.app.resolveDirectConversation(boris.userId);
  for (const chat of [group, direct]) await anna.write(chat, "before");
  await expectBodies(direct, ["before"], boris);
  await nextDay(boris);
  await removeFrom(group, anna, boris);
  await boris.app.chatActions.deleteChat(direct, "forMe");
  // Both chats were there when the backup was made, and both must be gone before it is restored.
  // Otherwise the direct chat could pass for restored without having been.
  await soon(() => expect(boris.app.useChatStore.getState().conversations).toEqual({}));

  const saved = await boris.app.fetchBackupState();
  if (saved.type !== "backup.backup") expect.fail("there is no backup");
  await boris.app.restoreBackup(boris.app.currentStay(), saved, { kind: "cloud" });
  await soon(() => expect(Object.keys(boris.app.useChatStore.getState().conversations)).toEqual([direct]));
  await expectBodies(direct, ["before"], boris);
});

it("a deleted chat that a backup has brought back is there for good, also on an earlier phone that hears late of its deletion", async () => {
  const [anna, boris] = [await newUser(backend, "annabel"), await newUser(backend, "boris")];
  const chat = await directChat(anna, boris);
  await anna.write(chat, "before");
  await expectBodies(chat, ["before"], boris);
  const { userId } = boris;
  // Remembers how far the first phone had heard, before the chat is deleted. Set back to this
  // later, the phone hears of the deletion once more, after the restore.
  const cursor = await boris.app.loadUpdatesCursor(userId);

  const inBetween = await handOverAccount(backend, boris);
  const { app } = inBetween;
  await app.takeTransferIfAny();
  await nextDay(inBetween);
  await app.chatActions.deleteChat(chat, "forMe");
  await app.catchUp("manual");
  await expectBodies(chat, [], inBetween);
  const saved = await app.fetchBackupState();
  if (saved.type !== "backup.backup") expect.fail("there is no backup");
  // Refuses the calls by which the restored chat would be made known to the server, so the restore
  // itself has to get by without them.
  app.testPlatform.failCalls((call) => (call.includes("resolveDirect") ? "refused" : undefined));
  await app.restoreBackup(app.currentStay(), saved, { kind: "cloud" });
  // The server hears of the restored chat only after a restart.
  const restarted = await relaunch(backend, inBetween);
  await soon(async () => {
    const { data } = await restarted.app.apiTransport.get("/api/chat.getConversations");
    expect(data.conversations).toMatchObject([{ id: chat }]);
  });

  const returned = await handOverAccount(backend, restarted, boris.app.name);
  // From here the phone replays the updates since before the deletion. The history it then takes
  // holds the restored chat, which must outlast the old news.
  await returned.app.saveUpdatesCursor(userId, cursor!);
  await returned.app.takeTransferIfAny();
  await returned.app.catchUp("manual");
  await expectBodies(chat, ["before"], returned);

  // The real function is taken out before the spy replaces it; calling Date.now inside the mock
  // would call the mock again without end. Later readings are an hour (3,600,000 ms) ahead.
  const { now } = Date;
  vi.spyOn(Date, "now").mockImplementation(() => now() + 3_600_000);
  const body = new URLSearchParams({ userId, action: "Make an administrator" });
  await fetch(backend.operatorUrl(), { method: "POST", body });
  await returned.app.catchUp("manual");
  expect(await returned.bodies(chat)).toEqual(["before"]);
});

/** The user has lost sight of the old phone, and confirms the new one without it. */
const moveWithoutChats = (old: Messenger, phone?: string) =>
  moveAccount(
    backend,
    old,
    async () => {
      // Leaves aside the app that moveAccount passes in and asks the old phone, as the approval
      // without a transfer is given there.
      const { data } = await old.app.primarySwitchApi.get();
      if (data.type === "primarySwitchPending") await old.app.approveWithoutTransfer(data);
    },
    phone,
  );

// Each case ends with a phone that has the account but lacks its history, or may lack part of it:
// by moves without chats, by a history handed on too early, or by a lost database key. What they
// share is that no new version may be saved until the user has answered the offer to restore.
it.each([
  [
    "the account returns to a phone without its chats",
    async (boris: Messenger) => {
      const inBetween = await moveWithoutChats(boris);
      await inBetween.app.checkRestoreOffer();
      await inBetween.app.resolveRestore("restored");
      await nextDay(inBetween);
      return moveWithoutChats(inBetween, boris.app.name);
    },
  ],
  [
    "a phone hands on its chats before its user has answered for the saved backup",
    async (boris: Messenger) => {
      const inBetween = await moveWithoutChats(boris);
      const last = await handOverAccount(backend, inBetween);
      await last.app.takeTransferIfAny();
      return last;
    },
  ],
  [
    "a phone hands on its chats while the server does not say what is saved",
    async (boris: Messenger) => {
      const inBetween = await moveWithoutChats(boris);
      vi.spyOn(inBetween.app.backupApi, "getBackup").mockRejectedValue(new Error("503"));
      const last = await handOverAccount(backend, inBetween);
      await last.app.takeTransferIfAny();
      return last;
    },
  ],
  [
    "the key of the phone's database is lost",
    async (boris: Messenger) => {
      await boris.app.removeDbKey(boris.userId);
      return relaunch(backend, boris);
    },
  ],
])("no backup pushes out a history that the phone lacks when %s", async (_, lose) => {
  const first = await newUser(backend, "boris");
  await nextDay(first);
  const emptied = await lose(first);
  // The versions saved before the loss, which may be none. Three more days must leave exactly
  // these ids in place, and only the answer "restored" lets the next day change them.
  const before = await nextDay(emptied);
  await soon(async () => expect(await emptied.app.checkRestoreOffer()).toBe(true));
  for (let day = 0; day < 3; day++) expect(await nextDay(emptied)).toEqual(before);
  await emptied.app.resolveRestore("restored");
  expect(await nextDay(emptied)).not.toEqual(before);
});

it("a recovery key that was written down before the first backup opens it after a move", async () => {
  const first = await newUser(backend, "boris");
  // No backup exists yet, so the key is made to be shown before there is anything for it to open.
  // The new phone has to go on with this same key.
  const recoveryKey = (await first.app.recoveryKeyToShow(first.app.fetchBackupState, true))!;
  await first.app.noteRecoveryKeySeen(first.userId);

  const { app, ...second } = await handOverAccount(backend, first);
  await app.takeTransferIfAny();
  await nextDay({ app, ...second });
  expect(app.useBackupStore.getState().hasNewRecoveryKey).toBe(false);
  const saved = await app.fetchBackupState();
  if (saved.type !== "backup.backup") expect.fail("there is no backup");
  // Needs no expectation of its own: a key that did not fit would make the call reject and the
  // test fail.
  await app.restoreBackup(app.currentStay(), saved, { kind: "recovery", recoveryKey });
});

// The second column names the method of the app that is called, and "as const" keeps it a literal
// that TypeScript accepts as such. Both phones differ in their cloud key; whether the user is told
// depends only on a key having been shown.
it.each([
  ["tells of its new recovery key", "noteRecoveryKeyShown", true],
  ["tells nobody of a recovery key who has never been shown one", "noteNoRecoveryKeyShown", false],
] as const)("a phone with another cloud %s", async (_, note, tells) => {
  const first = await newUser(backend, "boris");
  await first.app[note](first.userId);
  await nextDay(first);
  const second = await handOverAccount(backend, first);
  // Must come before the history is taken, so that the phone finds no cloud key when it does.
  second.app.testPlatform.native.set("CloudKey", null);
  await second.app.takeTransferIfAny();
  await nextDay(second);
  expect(second.app.useBackupStore.getState().hasNewRecoveryKey).toBe(tells);
});

it("a phone that got no chats tells that the recovery key is another, though it never had one", async () => {
  const second = await moveWithoutChats(await newUser(backend, "boris"));
  await nextDay(second);
  expect(second.app.useBackupStore.getState().hasNewRecoveryKey).toBe(true);
});

// The second phone belonged to another account and gets nothing from the first. It cannot know
// that Boris was shown a key there, so it has to tell him of its own.
it("the first backup tells of its recovery key when another phone may have shown one before", async () => {
  const [first, second] = [await newUser(backend, "boris"), await newUser(backend, "annabel")];
  await first.app.recoveryKeyToShow(first.app.fetchBackupState, true);
  await first.app.noteRecoveryKeySeen(first.userId);
  for (const { app } of [first, second]) await app.auth().clearAuth();

  await signIn(second.app, "boris");
  await soon(() => expect(second.app.makesBackups()).toBe(true));
  await nextDay(second);
  expect(second.app.useBackupStore.getState().hasNewRecoveryKey).toBe(true);
});

it("a phone that gets the account back tells of its recovery key, when no saved backup confirms it", async () => {
  const first = await newUser(backend, "boris");
  const saved = await nextDay(first);
  // With every version gone, nothing saved can confirm that the key this phone still has is the
  // current one.
  await Promise.all(saved.map(first.app.deleteBackup));
  const returned = await moveWithoutChats(await moveWithoutChats(first), first.app.name);
  await nextDay(returned);
  expect(returned.app.useBackupStore.getState().hasNewRecoveryKey).toBe(true);
});

it("a phone that got its chats from one with a PIN goes on with the backups by itself", async () => {
  const boris = await newUser(backend, "boris");
  await boris.app.applyAccountPin("2468");
  await soon(async () =>
    expect(await boris.app.fetchBackupState()).toMatchObject({ pin: { type: "backupPinSet" } }),
  );
  const newPhone = await handOverAccount(backend, boris);
  await newPhone.app.takeTransferIfAny();
  // One is due at once.
  expect(await nextDay(newPhone)).toHaveLength(3);
});

// Each case can switch its failure on and off again. The download is refused with 403, or the
// credentials stay locked, until the second call with false.
it.each<[string, (phone: Messenger["app"]["testPlatform"], isFailing: boolean) => void]>([
  [
    "one download has failed",
    ({ transfers }, isFailing) => transfers.answer(isFailing ? () => ({ status: 403 }) : null),
  ],
  [
    "the key could not be read while the phone was locked",
    ({ credentials }, isFailing) => {
      credentials.locked = isFailing;
    },
  ],
])("a moved history still arrives after %s", async (_, fail) => {
  const [anna, boris] = [await newUser(backend, "annabel"), await newUser(backend, "boris")];
  const chat = await directChat(anna, boris);
  await anna.write(chat, "before");
  await expectBodies(chat, ["before"], boris);
  const { app, ...newPhone } = await handOverAccount(backend, boris);

  fail(app.testPlatform, true);
  // Not awaited yet, because it goes on trying until the history is there. The store showing a
  // stay tells that the history is being waited for, and only then is the failure lifted.
  const taking = app.untilTaken(app.takeTransferIfAny, app.giveUpTransfer);
  await soon(() => expect(app.useLateHistoryStore.getState().stay).not.toBeNull());
  fail(app.testPlatform, false);
  expect(await taking).toMatchObject({ conversations: 1 });
  expect(await newPhone.bodies(chat)).toEqual(["before"]);
});

it("a moved history waits for a phone that is not opened for weeks", async () => {
  const { app } = await handOverAccount(backend, await newUser(backend, "boris"));
  // One day short of the limit: after 29 days the history can still be taken, while the test with
  // 30 days gets a 410.
  await backend.shiftClock(29 * DAY_MS);
  expect(await app.takeTransferIfAny()).not.toBeNull();
});

it("a moved history takes a new address when its download breaks off", async () => {
  const { app } = await handOverAccount(backend, await newUser(backend, "boris"));
  const { transfers } = app.testPlatform;
  transfers.answer(() => {
    // The answer removes itself when first used, so just one download breaks off and the next one
    // goes through.
    transfers.answer(null);
    return "network";
  });
  expect(await app.takeTransferIfAny()).not.toBeNull();
});

it("a moved history that is lost for good is given up once the user has restored a backup", async () => {
  const { app } = await handOverAccount(backend, await newUser(backend, "boris"));
  const take = () => app.untilTaken(app.takeTransferIfAny, app.giveUpTransfer);
  await backend.shiftClock(30 * DAY_MS);
  // Two starts fail alike with 410. The loss is remembered and not quietly dropped, until the
  // user's answer to the restore clears it and taking gives null.
  for (let start = 0; start < 2; start++)
    await expect(take()).rejects.toMatchObject({ response: { status: 410 } });
  expect(app.useLateHistoryStore.getState().isLost).toBe(true);

  await app.resolveRestore("restored");
  expect(app.useLateHistoryStore.getState()).toMatchObject({ stay: null, isLost: false });
  expect(await take()).toBeNull();
});

it("a PIN that is typed while the chats are on their way does not leave them behind", async () => {
  const [anna, boris] = [await newUser(backend, "annabel"), await newUser(backend, "boris")];
  const chat = await directChat(anna, boris);
  await anna.write(chat, "before");
  await expectBodies(chat, ["before"], boris);
  await boris.app.applyAccountPin("2468");

  const oldPhone = boris.app.primarySwitchApi;
  const { approve } = oldPhone;
  const newPhone = await moveAccount(backend, boris, async ({ primarySwitchApi }) => {
    const { data } = await oldPhone.get();
    if (data.type !== "primarySwitchPending") return;
    // Slips the PIN in at the very moment the old phone approves with its chats. The server must
    // refuse it as handed over; if it counted, the account would move without them. The real
    // approve was kept beforehand and runs afterwards.
    vi.spyOn(oldPhone, "approve").mockImplementation(async (...approval) => {
      await expect(primarySwitchApi.confirmPin(data.switchId, "2468")).rejects.toMatchObject({
        response: { data: { error: "PRIMARY_SWITCH_HANDED_OVER" } },
      });
      return approve(...approval);
    });
    await boris.app.approveWithTransfer(data);
  });
  await newPhone.app.takeTransferIfAny();
  await expectBodies(chat, ["before"], newPhone);
});
