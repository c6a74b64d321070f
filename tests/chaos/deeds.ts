/*
 * Lets a random idle person do one random thing on their phone. startDeed draws the person and a
 * weighted deed name, keeps the running deed as a promise in person.busy and returns at once.
 * Edits and deletions pass through changeText, which notes on the written message what was tried
 * and what went through, so that the test can repeat a doubtful change at the end.
 */
import type { ChatMessage } from "../../src/chatdata/model/message";
import { attachmentFor } from "./attachments";
import { onPhoneOf, type Person, type World, type Written } from "./world";

// What users do. Any of it may fail or never end; `step` makes its texts unique.

type Deed = (world: World, person: Person, step: number) => Promise<unknown>;

function pickChat({ random, group }: World, { phone, chats }: Person): string {
  return phone.conversation(group) && random.chance(0.5)
    ? group
    : random.pick(chats.filter((chat) => chat !== group));
}

/**
 * Takes one of the last three fitting rows. With two rows and a fromEnd of 3, slice(-3) gives
 * both, so the older one is taken; with no rows the result is undefined.
 */
async function pickRow(world: World, person: Person, fits: (row: ChatMessage) => boolean) {
  const chat = pickChat(world, person);
  const fromEnd = world.random.int(1, 3);
  const rows = (await person.phone.messages(chat)).filter((row) => !row.deleted && fits(row));
  return rows.slice(-fromEnd)[0];
}

/** An empty text deletes the message for everyone. */
export async function changeText(message: Written, text: string): Promise<void> {
  const { author, chat, msgId } = message;
  const { app, userId, conversation } = author.phone;
  const row = await app.chatDbLazy.getMessageByAddress(chat, userId, msgId);
  if (!row) return;
  const peer = conversation(chat)?.peerUserId;
  // Noted before the call: if that throws or never ends, the text stays in doubtful, since only
  // the line after the call empties it.
  message.doubtful.push(text);
  message.versions.push(text);
  await (text
    ? app.sendEditMessage(chat, peer, row, { body: text })
    : app.sendDeleteMessage(chat, peer, row));
  Object.assign(message, { text, doubtful: [] });
}

async function changeOwn(world: World, person: Person, text: string) {
  // Of two changes from two devices at once, either could win. So each device changes only what it wrote.
  const isOwn = ({ status, msgId }: ChatMessage) =>
    status === "sent" && world.written.get(msgId)?.author === person;
  const row = await pickRow(world, person, isOwn);
  const message = row && world.written.get(row.msgId);
  // A media message can be deleted but not edited, because its body tells what the attachment must
  // hold.
  if (!message || (message.isMedia && text)) return;
  // Who has tried to delete a message does not go on to edit it.
  await changeText(message, message.doubtful.includes("") ? "" : text);
}

const cardOf = ({ name, phone }: Person) => ({ userId: phone.userId, name });

const deeds = {
  writes(world, person, step) {
    // Drawn once, so that all parts go to the same chat; in step 12, three of them are "text 12.0"
    // to "text 12.2".
    const chat = pickChat(world, person);
    const texts = Array.from({ length: world.random.int(1, 4) }, (_, part) => `text ${step}.${part}`);
    return Promise.allSettled(texts.map((text) => person.phone.write(chat, text)));
  },
  attaches(world, person, step) {
    const body = `${world.random.pick(["photo", "file"])} ${step}`;
    const { phone } = person;
    return phone.app.enqueueMediaBatch(pickChat(world, person), [attachmentFor(phone, body)], {
      caption: { body },
    });
  },
  async retries(world, person) {
    const row = await pickRow(world, person, ({ status }) => status === "failed");
    if (!row) return;
    // Set before the call, so that it holds even when the retry fails or hangs.
    world.written.get(row.msgId)!.wasRetried = true;
    await person.phone.app.retrySendMessage(row.conversationId, row.msgId);
  },
  edits: (world, person, step) => changeOwn(world, person, `edited ${step}`),
  deletes: (world, person) => changeOwn(world, person, ""),
  async reacts(world, person) {
    const { app, conversation } = person.phone;
    const row = await pickRow(world, person, ({ serverId }) => serverId !== undefined);
    if (row)
      await app.sendReaction(row.conversationId, conversation(row.conversationId)?.peerUserId, row, ["👍"]);
  },
  leaves: ({ group }, { phone }) => phone.app.groupActions.leave(group),
  renames: ({ group }, { phone }, step) => phone.app.groupActions.rename(group, `title ${step}`),
  removes: ({ group, random, members }, { phone }) =>
    phone.app.groupActions.removeMember(group, cardOf(random.pick(members))),
  adds: ({ group, members }, { phone }) => phone.app.groupActions.addMembers(group, members.map(cardOf)),
} satisfies Record<string, Deed>;

type DeedName = keyof typeof deeds;

const times = (count: number, name: DeedName) => Array<DeedName>(count).fill(name);
/**
 * Repeated names are weights: 8 of these 17 entries are "writes". A member gets the list twice
 * plus one "leaves", which makes leaving 1 draw in 35.
 */
const ANYBODY = [
  ...times(8, "writes"),
  ...times(2, "attaches"),
  ...times(3, "retries"),
  ...times(2, "edits"),
  "deletes",
  "reacts",
] as const;
const ADMIN = [...ANYBODY, ...times(2, "renames"), ...times(3, "removes"), ...times(5, "adds")];
const MEMBER = [...ANYBODY, ...ANYBODY, "leaves"] as const;

/** Sets somebody who is idle to work, without waiting for the outcome. */
export function startDeed(world: World, step: number): void {
  const { random, people, story } = world;
  const person = random.pick(people);
  const name = random.pick(person === people[0] ? ADMIN : MEMBER);
  if (person.busy) return;
  story.push(`${step}: ${person.name} ${name}`);
  const deed: Deed = deeds[name];
  // This promise never rejects: an error goes into the story and ends it as well. A kill calls
  // giveUp, because the deed may then never end by itself.
  person.busy = new Promise((ended) => {
    person.giveUp = () => ended(undefined);
    onPhoneOf(story, person.name, () => deed(world, person, step)).then(ended, (error) =>
      ended(story.push(`${step}: failed with ${error}`)),
    );
  }).finally(() => {
    // The promise kept in busy includes this step. Whoever awaits it can therefore put a new one
    // in its place without having that cleared here.
    person.busy = undefined;
  });
}
