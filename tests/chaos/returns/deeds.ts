/*
 * Changes a chaos world step by step: doSomething draws a named deed by weight, notes it in the
 * story and runs it against a time limit. Small deeds press on the current phone, on a friend's
 * device or on another app of Anna's. The deeds moves and usesTablet also change which devices are
 * in use, and keep the records from which the final comparison knows what a device may lack. A
 * move draws small deeds of its own while it is under way, so draws nest one level deep.
 */
import type { ChatMessage } from "../../../src/chatdata/model/message";
import { MINUTE_MS, pause, soon } from "../../story/clock";
import * as they from "../../story/deeds";
import { type Device, must } from "../../story/device";
import { seenOn } from "./seen";
import { foundGroup, leave, missedBy, settle, type World } from "./world";

type Deed = (world: World) => Promise<unknown>;

const chatsOn = ({ app }: Device) => Object.values(app.useChatStore.getState().conversations);

/**
 * The phone is listed twice, so Anna acts in two draws of four, and each friend in one.
 */
const anybody = ({ random, phone, boris, vera }: World) => random.pick([phone, phone, boris, vera]);

const cardOf = ({ userId, name }: Device) => ({ userId, name });

type Found = NonNullable<Awaited<ReturnType<typeof someMessage>>>;

/**
 * Looks into one random chat and picks among the last six text rows that fit. Without a chat or a
 * fitting row it gives undefined, and the deed that asked does nothing.
 */
async function someMessage({ random }: World, device: Device, fits: (row: ChatMessage) => boolean) {
  const chats = chatsOn(device);
  if (chats.length === 0) return undefined;
  const { id, peerUserId } = random.pick(chats);
  const rows = await device.app.chatDbLazy.getRecentMessages(id, 1000);
  const fitting = rows.filter((row) => row.kind === "text" && device.app.canReact(row) && fits(row));
  return fitting.length > 0 ? { id, peerUserId, row: random.pick(fitting.slice(-6)) } : undefined;
}

/** Anna may have deleted the chat for both meanwhile. */
const unlessChatIsGone = (device: Device, id: string) => (error: unknown) => {
  // The list is looked at after the failure. An error in a chat that is still there is thrown
  // again and fails the test.
  if (chatsOn(device).some((chat) => chat.id === id)) throw error;
};

async function writes(world: World, author = anybody(world)): Promise<void> {
  const chats = chatsOn(author);
  if (chats.length === 0) return;
  const { id, peerUserId } = world.random.pick(chats);
  // The counter makes each text different, so that a line in a report can be traced to one deed.
  const body = `text ${++world.count}`;
  await author
    .press(({ sendTextMessage }) => sendTextMessage(id, peerUserId, { body }))
    .catch(unlessChatIsGone(author, id));
}

type Change = (app: Device["app"], found: Found, world: World) => Promise<unknown>;

const toMessage =
  (isOwn: boolean, change: Change): Deed =>
  async (world) => {
    const author = anybody(world);
    // An own message must have the status "sent", so one that is still waiting or has failed is
    // not edited or deleted.
    const found = await someMessage(world, author, ({ status }) => !isOwn || status === "sent");
    if (found)
      await author.press((app) => change(app, found, world)).catch(unlessChatIsGone(author, found.id));
  };

const edits = toMessage(true, ({ sendEditMessage }, { id, peerUserId, row }, world) =>
  sendEditMessage(id, peerUserId, row, { body: `edited ${++world.count}` }),
);

const deletes = toMessage(true, ({ sendDeleteMessage }, { id, peerUserId, row }) =>
  sendDeleteMessage(id, peerUserId, row),
);

/**
 * One draw in three passes an empty list in place of an emoji.
 */
const reacts = toMessage(false, async ({ sendReaction }, { id, peerUserId, row }, { random }) => {
  await sendReaction(id, peerUserId, row, random.pick([["👍"], ["🔥"], []]));
});

/** The witness is read by the same eyes. The tablet, too, while it is there. */
async function reads(world: World): Promise<void> {
  const { phone, witness, tablet, isTabletLinked, random } = world;
  await settle();
  const { id } = random.pick(chatsOn(phone));
  // The time comes from the witness and goes to each device alike, so that their unread counts can
  // be compared later.
  const last = (await witness.app.chatDbLazy.getRecentMessages(id, 1)).at(-1);
  if (!last) return;
  for (const device of [phone, witness, ...(isTabletLinked ? [tablet] : [])])
    device.app.advanceReadUpTo(id, last.sentAt);
  // An app that dies at this moment has not noted it yet.
  await pause(1000);
}

/** Anna's groups are changed by Anna, who has founded them. */
const inGroup =
  (change: (world: World, id: string) => Promise<unknown>): Deed =>
  async (world) => {
    // The phone is looked up when the deed runs, not when the table is built, so after a move the
    // new phone does it.
    const groups = chatsOn(world.phone).filter(({ type }) => type === "group");
    if (groups.length > 0) await change(world, world.random.pick(groups).id);
  };

const pressed =
  (action: (world: World, app: Device["app"], id: string) => Promise<unknown>) =>
  (world: World, id: string) =>
    world.phone.press((app) => action(world, app, id));

async function deletesChat(world: World): Promise<void> {
  const { random, phone, boris, vera } = world;
  const friend = random.pick([boris, vera]);
  // The chat may be gone since an earlier deletion; then nothing happens.
  const chat = chatsOn(phone).find(({ peerUserId }) => peerUserId === friend.userId);
  if (chat)
    await phone.press(({ chatActions }) =>
      chatActions.deleteChat(chat.id, random.pick(["forMe", "forBoth"])),
    );
}

async function writesToFriend(world: World): Promise<void> {
  const friend = world.random.pick([world.boris, world.vera]);
  await they.openChat(world.phone, friend);
}

/**
 * The new phone signs in while the old one is still in use, the old one approves and is killed,
 * and the new one takes its place. What the new phone may lack is worked out before the approval,
 * so whatever comes later must be on it.
 */
async function moves(world: World, withChats: boolean): Promise<void> {
  const { phone: old, phones, random, witness, story, unknowable } = world;
  const next = random.pick(phones.filter((phone) => phone !== old));
  story.push(`  to phone ${phones.indexOf(next) + 1} ${withChats ? "with" : "without"} the chats`);
  await next.start();
  await they.signIn(next);
  // Gives undefined unless a switch is pending, which makes must throw and soon try again.
  const switchAt = async ({ app }: Device) => {
    const state = await app.usePrimarySwitchStore.getState().refresh();
    return state?.type === "primarySwitchPending" ? state : undefined;
  };
  await soon(async () => next.app.prepareAsNewDevice(must(await switchAt(next), "the new phone waits")));
  // Life goes on meanwhile.
  for (let deed = random.int(0, 3); deed > 0; deed--) await doSomething(world, SMALL);
  // The new phone may also have to wait for its approval across a restart.
  if (random.chance(0.3)) await next.start();
  // Lets messages arrive and keeps the witness's picture for the old phone, in case Anna comes
  // back to it. The next line relies on that wait for a settled picture.
  await leave(world, old);
  const missed = missedBy(world, next, await seenOn(witness));
  const pending = must(await switchAt(old), "a new phone asks");
  await old.press((app) =>
    withChats ? app.approveWithTransfer(pending) : app.approveWithoutTransfer(pending),
  );
  // A friend writes between the approval and the end of the old phone. This text is not in missed,
  // so the new phone must show it.
  await writes(world, random.pick([world.boris, world.vera]));
  await old.press(({ useAuthStore }) => useAuthStore.getState().clearAuth({ notifyServer: false }));
  old.kill();
  const lacking = unknowable.get(old) ?? new Set();
  // With the chats, a message stays unknowable if both phones lack its present state. If the new
  // one missed a and b, and the old one lacks b and c, this leaves b; without the chats it is a
  // and b.
  unknowable.set(next, withChats ? new Set([...missed].filter((key) => lacking.has(key))) : missed);
  world.phone = next;
  if (random.chance(0.3)) await next.start();
  // The three conditions come true in their own time, so they are asked again until none of them
  // throws.
  await soon(() => {
    must(next.app.useAuthStore.getState().deviceRole === "primary", "the phone is let in");
    must(next.app.useBootstrapStore.getState().phase !== "running", "the account is loaded");
    must(next.app.useChatStore.getState().e2eeState === "this-device", "the phone has keys");
  });
  // This and the next step run whether or not the chats come along.
  await next.press(({ untilTaken, takeTransferIfAny, giveUpTransfer }) =>
    untilTaken(takeTransferIfAny, giveUpTransfer),
  );
  await next.press(({ resolveRestore }) => resolveRestore("freshStart"));
}

async function usesTablet(world: World): Promise<void> {
  const { tablet, phone, unknowable } = world;
  if (world.isTabletLinked) {
    await leave(world, tablet);
    await they.signOut(tablet);
  } else {
    await settle();
    // Taken before linking, so that what is written from then on counts as owed by the tablet.
    const missed = missedBy(world, tablet, await seenOn(world.witness));
    await they.linkTablet(tablet, phone);
    const lacking = unknowable.get(phone) ?? new Set();
    // The same rule as for a move with the chats: what the phone knows, the tablet must show too.
    unknowable.set(tablet, new Set([...missed].filter((key) => lacking.has(key))));
  }
  world.isTabletLinked = !world.isTabletLinked;
}

/**
 * The names go into the story, and the numbers are weights that add up to 45 here. There is no
 * move and no tablet in it, so a move can draw from it without starting another move.
 */
const SMALL: Record<string, [weight: number, deed: Deed]> = {
  "somebody writes": [12, writes],
  "somebody edits": [4, edits],
  "somebody deletes": [3, deletes],
  "somebody reacts": [4, reacts],
  "Anna reads": [4, reads],
  "Anna renames a group": [
    2,
    inGroup(pressed((world, { groupActions }, id) => groupActions.rename(id, `Title ${++world.count}`))),
  ],
  "Anna removes somebody": [
    3,
    inGroup(
      pressed(({ random, boris, vera }, { groupActions }, id) =>
        groupActions.removeMember(id, cardOf(random.pick([boris, vera]))).catch(() => undefined),
      ),
    ),
  ],
  "Anna adds her friends": [
    3,
    inGroup(
      pressed(({ boris, vera }, { groupActions }, id) =>
        groupActions.addMembers(id, [boris, vera].map(cardOf)),
      ),
    ),
  ],
  "Anna makes somebody an admin, or not": [
    2,
    inGroup(
      pressed(({ random, boris, vera }, { groupActions }, id) =>
        groupActions
          .setMemberRole(id, cardOf(random.pick([boris, vera])), random.pick(["admin", "member"]))
          .catch(() => undefined),
      ),
    ),
  ],
  "Anna pins or mutes a chat": [
    2,
    (world) =>
      world.phone.press(async ({ chatActions }) => {
        // Chosen inside the press from the present state, so the deed turns a pin or a mute
        // around.
        const { id, pinnedAt, muteUntil } = world.random.pick(chatsOn(world.phone));
        await (world.random.chance(0.5)
          ? chatActions.setPinned(id, !pinnedAt)
          : chatActions.setMute(id, muteUntil ? null : "forever"));
      }),
  ],
  "Anna deletes a chat": [1, deletesChat],
  "Anna opens a chat": [2, writesToFriend],
  "Anna founds a group": [1, foundGroup],
  "one of Anna's apps starts anew": [
    2,
    ({ random, phone, witness, tablet, isTabletLinked }) =>
      random.pick([phone, witness, ...(isTabletLinked ? [tablet] : [])]).start(),
  ],
};

/**
 * The three big deeds bring the weights to 56. The test calls them by these names at the end, so a
 * name must be changed in both places.
 */
export const ALL: typeof SMALL = {
  ...SMALL,
  "Anna moves with the chats": [5, (world) => moves(world, true)],
  "Anna moves without the chats": [2, (world) => moves(world, false)],
  "Anna links the tablet, or takes it off": [4, usesTablet],
};

const LONGEST_DEED_MS = 10 * MINUTE_MS;

export async function doSomething(world: World, deeds = ALL): Promise<void> {
  // Each name is there as often as its weight says: "somebody writes" fills 12 of 56 lots.
  const lots = Object.entries(deeds).flatMap(([name, [weight]]) => Array<string>(weight).fill(name));
  const name = world.random.pick(lots);
  // Noted before the deed runs, so the story of a failure names the deed that failed.
  world.story.push(name);
  const isTooLong = pause(LONGEST_DEED_MS).then(() => {
    throw new Error("it never ends");
  });
  // The timer goes on after a deed that ends in time, and rejects later. Without this handler that
  // would be an unhandled rejection; the race still sees the error.
  isTooLong.catch(() => undefined);
  await Promise.race([deeds[name]![1](world), isTooLong]);
}
