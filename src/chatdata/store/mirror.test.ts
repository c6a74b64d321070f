/*
 * Drives the chat store and its database with seeded random operations and compares the two after
 * each round. A generator of deeds remembers the ids it has handed out, so that later deeds can
 * edit, delete, send or decrypt what earlier ones made. The deeds of a round run concurrently, and
 * the comparison starts only when they have settled and the writer is idle. The choices come from
 * one generator per seed, so adding or removing a draw changes what the listed seeds play out.
 */
import { expect, it } from "vitest";
import { chats, incoming, withFreshHistory } from "../../../tests/support/chatHistory";
import { type SeededRandom, seededRandom } from "../../../tests/support/seededRandom";
import { chatWriter } from "../chatData";
import { chatDbLazy } from "../db/handle";
import type { ChatMessage, MessageRef } from "../model/message";

// Random deeds, several at once, after which the store must show exactly what the database holds. To run other
// seeds, change this list.
const SEEDS = [18, 30, 42, 56, 85, 129, 187, 295, 1346, 2140, 5023, 5232, 7083];
const ROUNDS = 60;

withFreshHistory();

const opened = () => chats().hydrateConversation("chat");
const everything = () => chatDbLazy.getRecentMessages("chat", 100_000);

function deedsOf(random: SeededRandom) {
  let last = 0;
  let time = 1000;
  const known: (MessageRef & { sentAt: number })[] = [];
  const unsent: string[] = [];
  const placeholders: string[] = [];
  // Removed messages stay in this list, so deeds also aim at messages that are gone.
  const anyMessage = () => random.pick(known);
  const anyTime = () => time - random.int(0, 30);

  function arriving() {
    const n = ++last;
    time += random.int(0, 3);
    const isPlaceholder = random.chance(0.2);
    // A placeholder goes by its server id until it is opened; the decrypting deed below passes
    // this same id as `serverId`.
    const message = incoming(n, {
      msgId: isPlaceholder ? `s${n}` : `m${n}`,
      // Now and then a message comes late.
      sentAt: random.chance(0.2) ? anyTime() : time,
    });
    if (isPlaceholder) placeholders.push(message.msgId);
    known.push(message);
    return message;
  }

  const deeds: (() => unknown)[] = [
    () => {
      const batch = random.list(1, random.chance(0.3) ? 40 : 4, arriving);
      // One message of the batch is repeated within it, and must still be stored and shown once.
      return opened().then(() => chatWriter.appendIncoming([...batch, random.pick(batch)]));
    },
    () => {
      // Own messages draw on the same counter as arrivals, so their ids do not collide by
      // accident.
      const message = { msgId: `m${++last}`, senderId: "me", sentAt: ++time };
      known.push(message);
      unsent.push(message.msgId);
      const sending = { ...message, conversationId: "chat", body: "mine" };
      return opened().then(() => chats().appendOutgoing(sending));
    },
    () => {
      // With nothing left to send, the id is undefined and the deed does nothing.
      const [msgId] = unsent.splice(random.int(0, unsent.length), 1);
      return (
        msgId && chatWriter.setStatus({ status: "sent", msgId, serverId: `sent-${msgId}`, sentAt: ++time })
      );
    },
    () => {
      const { senderId, msgId } = anyMessage();
      const edit = {
        conversationId: "chat",
        senderId,
        targetMsgId: msgId,
        body: `edit ${random.int(1, 99)}`,
      };
      // Edit times are random and not rising, so some edits are older than the one already applied
      // and have to be ignored on both sides.
      return chats().applyEdit({ ...edit, editedAt: random.int(1, 50) });
    },
    () => {
      const { senderId, msgId } = anyMessage();
      return chats().applyDelete({
        conversationId: "chat",
        senderId,
        targetMsgId: msgId,
      });
    },
    () => chats().removeMessageLocal("chat", anyMessage().senderId, anyMessage().msgId),
    () => {
      const serverId = placeholders.pop();
      // A message can be stored already when its placeholder is opened.
      const msgId = random.chance(0.3) ? anyMessage().msgId : `opened-${serverId}`;
      const content = { conversationId: "chat", kind: "text", body: "opened" } as const;
      // Without a placeholder the id built above is meaningless, and this guard keeps it from
      // being used.
      return serverId && chats().applyRetroDecrypt({ ...content, serverId, msgId });
    },
    () => chats().appendSystem({ conversationId: "chat", body: "line", sentAt: anyTime() }),
    () => random.chance(0.2) && chats().removeConversation("chat", anyTime()),
    () => random.chance(0.1) && chats().clearHistory("chat"),
    () => chats().loadOlderMessages("chat"),
    () => chats().loadNewerMessages("chat"),
    () => chats().jumpToMessage("chat", anyMessage()),
    () => chats().jumpToLatest("chat"),
  ];
  // Gives `known` a first entry, as deeds pick from it at once. This message never goes to the
  // writer, so deeds that pick it meet an unknown id.
  known.push(arriving());
  return () => random.pick(deeds)();
}

/**
 * A missing `deleted` counts as false. A shown message without a row turns into a nearly empty
 * object, so the comparison fails instead of throwing.
 */
const fieldsOf = (message: ChatMessage | undefined) => ({ ...message, deleted: message?.deleted === true });

async function expectMirrorOfDisk(): Promise<void> {
  await chatWriter.idle();
  // Whoever looks at a thread has opened it.
  if (chats().messages.chat) await opened();
  const { conversations, messages, hasMore, hasNewer } = chats();
  expect(conversations.chat).toEqual((await chatDbLazy.getConversation("chat")) ?? undefined);

  const shown = messages.chat ?? [];
  const stored = await everything();
  const rows = new Map(stored.map((row) => [row.dbId, row]));
  // This compares the content of what is shown, but would not notice a message that the window
  // lacks; the ids below do that.
  expect(shown.map(fieldsOf)).toEqual(shown.map(({ dbId = 0 }) => fieldsOf(rows.get(dbId))));
  // A detached window ends somewhere in the middle of the history, so it cannot be held against
  // the newest rows.
  if (!messages.chat || hasNewer.chat) return;
  // When no older messages remain, the window must hold the whole history, otherwise its newest
  // part. For an empty window `-shown.length` is -0, and slicing from there would return all rows;
  // the fallback slices from the end and gives none.
  const newest = hasMore.chat === false ? stored : stored.slice(-shown.length || stored.length);
  expect(shown.map(({ msgId }) => msgId)).toEqual(newest.map(({ msgId }) => msgId));
}

it.each(SEEDS)("shows what is stored, whatever happens (seed %i)", async (seed) => {
  const random = seededRandom(seed);
  const act = deedsOf(random);
  await chats().upsertGroupConversation({ id: "chat" });
  for (let round = 0; round < ROUNDS; round++) {
    await Promise.all(random.list(1, 4, act));
    // A jump that a deed has started by itself is nobody's to wait for.
    await chats().jumpToMessage("chat", { senderId: "nobody", msgId: "none" });
    await expectMirrorOfDisk();
  }
});
