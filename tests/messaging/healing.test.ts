/*
 * Exercises how messages that a phone cannot decrypt are recovered with the help of their writer.
 * The reader loses a group key or its sessions, and what it then cannot open shows as a
 * placeholder or waits unseen. Where that waiting state is itself checked, the writer goes offline
 * first, so that no repeat can come too early. Once the writer is back, the bodies must be right
 * and the reader's database must have nothing left to heal.
 */
import { expect, it, vi } from "vitest";
import { t } from "../../src/foundation/i18n/translate";
import {
  backendForMessengers,
  directChat,
  expectBodies,
  groupChat,
  handOverAccount,
  type Messenger,
  newUser,
  soon,
} from "../support/messengers";

const backend = backendForMessengers();

const waiting = () => t("chats.undecryptableMessage");

/**
 * The bodies can be right before the bookkeeping is, so the count and the time of the next attempt
 * are polled together until they read 0 and null in the same pass.
 */
async function expectHealed(reader: Messenger, chat: string, bodies: string[]) {
  await expectBodies(chat, bodies, reader);
  const db = reader.app.chatDbLazy;
  await soon(async () =>
    expect([await db.countAllUndecryptable(), await db.nextHealAt()]).toEqual([0, null]),
  );
}

/** What is written to the user from now on does not open, as on a phone that has taken the place of a lost one. */
async function loseSessions({ app, goOffline }: Messenger) {
  await goOffline();
  // Keys without ".session." stay, so the phone keeps its account and its old messages. The caches
  // are reset after the removal, as they could otherwise still serve the sessions just removed.
  await app.multiRemove((await app.getAllKeys()).filter((key) => key.includes(".session.")));
  app.e2ee.resetProcessCaches();
}

it("group messages whose key was lost wait in their places, and open when their sender is back", async () => {
  const anna = await newUser(backend, "annushka");
  const [boris, clara] = [await newUser(backend, "borislav"), await newUser(backend, "clarissa")];
  const chat = await groupChat(anna, boris, clara);
  await boris.goOffline();
  await anna.write(chat, "typo");
  await clara.write(chat, "readable");
  await anna.write(chat, "second");
  await anna.edit(chat, "typo", "first");
  await anna.goOffline();

  // Anna wrote before Clara, so the one call that is swallowed is the one with Anna's key. Clara's
  // key and the later repeat of Anna's get through.
  vi.spyOn(boris.app.e2ee, "handleRoomKey").mockResolvedValueOnce();
  boris.goOnline();
  // The edit of "typo" cannot be opened either, yet it adds no fourth row.
  await expectBodies(chat, [waiting(), "readable", waiting()], boris);

  anna.goOnline();
  await expectHealed(boris, chat, ["first", "readable", "second"]);
});

it("what a direct chat's lost session hid is sent again, and the two go on", async () => {
  const [anna, boris] = [await newUser(backend, "annushka"), await newUser(backend, "borislav")];
  const chat = await directChat(anna, boris);
  for (const body of ["mistyped", "regretted"]) await anna.write(chat, body);
  await boris.find(chat, "regretted");
  await boris.write(chat, "hi");
  await anna.find(chat, "hi");

  await loseSessions(boris);
  await anna.edit(chat, "mistyped", "half right");
  await anna.edit(chat, "half right", "correct");
  await anna.deleteForAll(chat, "regretted");
  for (const body of ["one", "never mind", "two"]) await anna.write(chat, body);
  await anna.deleteForAll(chat, "never mind");
  await anna.goOffline();
  boris.goOnline();
  // Three new messages give three placeholders. The two edits and the deletion of "regretted" wait
  // without a row, so the old texts still stand.
  await expectBodies(chat, ["mistyped", "regretted", "hi", waiting(), waiting(), waiting()], boris);

  anna.goOnline();
  await expectHealed(boris, chat, ["correct", "", "hi", "one", "", "two"]);
  await anna.write(chat, "three");
  await boris.write(chat, "four");
  await expectBodies(chat, ["correct", "", "hi", "one", "", "two", "three", "four"], boris);
});

it("the last message of a friend who has removed the user as a contact is sent again too", async () => {
  const [anna, boris] = [await newUser(backend, "annushka"), await newUser(backend, "borislav")];
  const chat = await directChat(anna, boris);
  await anna.write(chat, "hello");
  await boris.find(chat, "hello");
  await boris.write(chat, "hi");
  await anna.find(chat, "hi");

  await loseSessions(boris);
  await anna.write(chat, "goodbye");
  await anna.app.contactActions.remove(boris.userId);
  boris.goOnline();
  await expectHealed(boris, chat, ["hello", "hi", "goodbye"]);
});

it.each([
  ["a direct chat", directChat, loseSessions],
  [
    "a group",
    groupChat,
    async (boris: Messenger, anna: Messenger, chat: string) => {
      // Boris could open the edit with the group key he already has. After the reset Anna's next
      // message needs a new key, and that is the one swallowed below.
      await anna.app.e2ee.resetGroupSession(chat);
      vi.spyOn(boris.app.e2ee, "handleRoomKey").mockResolvedValueOnce();
    },
  ],
])(
  "an edit and a deletion in %s that wait for their key move along to a new phone",
  async (_, open, loseKey) => {
    const [anna, boris] = [await newUser(backend, "annushka"), await newUser(backend, "borislav")];
    const chat = await open(anna, boris);
    for (const body of ["mistyped", "regretted"]) await anna.write(chat, body);
    await expectBodies(chat, ["mistyped", "regretted"], boris);

    await loseKey(boris, anna, chat);
    await anna.edit(chat, "mistyped", "correct");
    await anna.deleteForAll(chat, "regretted");
    await anna.goOffline();
    boris.goOnline();
    // The edit and the deletion have no rows of their own but count here. Anna is offline, so both
    // are still unopened when the account is handed over.
    await soon(async () => expect(await boris.app.chatDbLazy.countAllUndecryptable()).toBe(2));
    const newPhone = await handOverAccount(backend, boris);
    await newPhone.app.takeTransferIfAny();
    await expectBodies(chat, ["mistyped", "regretted"], newPhone);

    anna.goOnline();
    await expectHealed(newPhone, chat, ["correct", ""]);
  },
);
