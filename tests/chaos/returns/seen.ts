/*
 * Turns what a device holds into plain strings and compares two such pictures. For each chat in
 * the list, seenOn gathers its head, its news and its lines from the stores and the chat database.
 * A flat map by key then shows which messages changed while a device was away, and the resulting
 * set of keys tells differences what to leave out. The keys must therefore mean the same on each
 * device.
 */
import type { ChatMessage } from "../../../src/chatdata/model/message";
import { sortChatRows } from "../../../src/chats/list/listRules";
import { type Device, must } from "../../story/device";

/** What a chat shows beside its messages, each under its name. */
type Head = Record<string, string>;

export interface SeenChat {
  head: Head;
  /** What the list tells of the messages. */
  news: string;
  /** Each line under the message that it shows. Two lines with the same key are two lines. */
  lines: [key: string, line: string][];
}

export interface Seen {
  /**
   * Holds just the chats with a message preview, so it can be shorter than chats.
   */
  order: string[];
  chats: Record<string, SeenChat>;
}

async function chatOn({ app }: Device, id: string): Promise<SeenChat> {
  // Reactions and pins are loaded first, because the stores are read right below.
  await app.useReactionsStore.getState().load(id);
  await app.usePinnedMessagesStore.getState().load(id);
  const chat = must(app.useChatStore.getState().conversations[id], "a chat is in the list");
  const reactions = app.useReactionsStore.getState().byConv[id] ?? {};
  const pins = app.usePinnedMessagesStore.getState().pins[id] ?? [];
  const rows = await app.chatDbLazy.getRecentMessages(id, 10_000);

  function lineOf(row: ChatMessage): string {
    // Reactions are sorted, so the order in which they reached a device makes no difference.
    const marks = [
      row.editedAt !== undefined && "edited",
      row.deleted && "deleted",
      pins.some(({ msgId }) => msgId === row.msgId) && "pinned",
      // The bubble of a deleted message shows none.
      ...(row.deleted ? [] : (reactions[app.reactionKey(row)] ?? []))
        .map((each) => `${each.emoji} of ${each.reactorId}`)
        .sort(),
    ].filter(Boolean);
    // One string holds the whole bubble, so a change to any part of it gives another line. Without
    // a glyph, an edited text with one reaction reads "u2 text 7 (edited, 👍 of u3)".
    return `${row.senderId} ${row.body}${app.statusGlyph(row, chat)?.glyph ?? ""} (${marks.join(", ")})`;
  }

  const { members, streak, lastMessageStatus = "", unreadCount, lastMessagePreview } = chat;
  // Members are sorted, and pin and mute count as yes or no, not by their time. System lines are
  // keyed by time and body, so they match even where their ids differ.
  return {
    head: {
      title: app.chatTitleFor(id) ?? "",
      members: (members ?? [])
        .map(({ userId, role }) => `${userId} ${role}`)
        .sort()
        .join(", "),
      marks: `${chat.pinnedAt ? "pinned" : ""} ${chat.muteUntil ? "muted" : ""} ${chat.readOnly} ${chat.closed}`,
      streak: String(streak?.length ?? 0),
    },
    news: `${unreadCount} unread, "${lastMessagePreview}" ${lastMessageStatus}`,
    lines: rows.map((row) => [row.kind === "system" ? `${row.sentAt} ${row.body}` : row.msgId, lineOf(row)]),
  };
}

export async function seenOn(device: Device): Promise<Seen> {
  const { conversations } = device.app.useChatStore.getState();
  const chats: Seen["chats"] = {};
  for (const id of Object.keys(conversations)) chats[id] = await chatOn(device, id);
  // What has no message yet stands where its device first heard of it.
  const written = Object.values(conversations).filter(({ lastMessagePreview }) => lastMessagePreview);
  return { order: sortChatRows(written).map(({ id }) => id), chats };
}

/** What can be unknown to a device, by its key. */
export const linesOf = ({ chats }: Seen) =>
  new Map(
    Object.entries(chats).flatMap(([id, { news, lines }]) => [[id, news], ...lines] as [string, string][]),
  );

/** Tells what is shown otherwise than on the witness, but for the messages that the device cannot know. */
export function differences(witness: Seen, other: Seen, unknowable: ReadonlySet<string>): string[] {
  const found: string[] = [];
  // Compares as JSON, so the order within a list counts.
  const compare = (what: string, expected: unknown, shown: unknown) => {
    if (JSON.stringify(expected) !== JSON.stringify(shown))
      found.push(`${what}: ${JSON.stringify(shown)} instead of ${JSON.stringify(expected)}`);
  };
  const ids = Object.keys(witness.chats).sort();
  compare("chats", ids, Object.keys(other.chats).sort());
  let isWhole = true;
  for (const id of ids) {
    const [expected, shown] = [witness.chats[id], other.chats[id]];
    // A chat that one side lacks is already reported under "chats".
    if (!expected || !shown) continue;
    const where = expected.head.title;
    const isKnown = ([key]: [string, string]) => !unknowable.has(key);
    for (const name of Object.keys(expected.head))
      compare(`${where}, ${name}`, expected.head[name], shown.head[name]);
    // Both sides are filtered, so an outdated copy of an unknowable message is no fault either.
    const [owed, there] = [expected.lines.filter(isKnown), shown.lines.filter(isKnown)];
    const isSame =
      ([key, line]: [string, string]) =>
      (one: [string, string]) =>
        one[0] === key && one[1] === line;
    // Leaves what one side has and the other has not. If B reads "x" here and "y" on the witness,
    // just B is told, and equal lines stay out of the report.
    compare(
      `${where}, lines`,
      owed.filter((line) => !there.some(isSame(line))),
      there.filter((line) => !owed.some(isSame(line))),
    );
    // Also finds a doubled line, which the comparison above lets pass: the keys A, A differ from
    // A.
    compare(
      `${where}, order`,
      owed.map(([key]) => key),
      there.map(([key]) => key),
    );
    // Unread count and preview depend on messages that the device may lack, so they are compared
    // only if nothing was left out.
    if (unknowable.has(id) || owed.length < expected.lines.length) isWhole = false;
    else compare(`${where}, news`, expected.news, shown.news);
  }
  // One chat with gaps can stand elsewhere in the list, so the order counts only if no chat has
  // any.
  if (isWhole) compare("order", witness.order, other.order);
  return found;
}
