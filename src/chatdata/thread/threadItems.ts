import { formatCallDate, localMidnight } from "../../foundation/format/dates";
import { addrKey, type ChatMessage, isOnItsWay, isSameMessage, type MessageRef } from "../model/message";
import { messageMediaKind } from "../previews/messagePreview";

export const UNREAD_DIVIDER_KEY = "unread-divider";
export const MAX_COLLAGE = 10;

/** After a longer pause, photos would join their album out of sight, far above what was written meanwhile. */
const SERIES_PAUSE_MS = 60_000;

/** Oldest first, never empty. */
export type MessageRun = [ChatMessage, ...ChatMessage[]];

export interface BubbleFlags {
  firstOfRun: boolean;
  lastOfRun: boolean;
  /** The next bubble holds text that continues this bubble's series. */
  continued?: true;
  /** When the next series began. The last photos of an album may have been sent after that. */
  nextSentAt?: number;
}

export type ThreadItem =
  | { type: "day"; label: string; key: string }
  | { type: "unread"; key: typeof UNREAD_DIVIDER_KEY }
  | ({ type: "collage"; ms: MessageRun } & BubbleFlags)
  | ({ type: "msg"; m: ChatMessage } & BubbleFlags);

/** A group holds messages of one day that belong together: a series, or the part of it that one bubble shows. */
interface Group extends Pick<BubbleFlags, "nextSentAt"> {
  messages: MessageRun;
  day: string;
  lastSentAt: number;
}

/** The rows of a window, newest first: the list is drawn from the bottom up. */
export function buildThreadItems(
  window: readonly ChatMessage[],
  unreadAnchor?: MessageRef,
  now?: number,
): ThreadItem[] {
  const bubbles = seriesOf(unsentLast(window), dayLabeller(now)).flatMap(bubblesOf);
  const firstUnread =
    unreadAnchor && bubbles.find(({ messages }) => messages.some((m) => isSameMessage(m, unreadAnchor)));
  const undivided = (upper: Group, lower: Group) => upper.day === lower.day && lower !== firstUnread;

  const items: ThreadItem[] = [];
  for (const [index, bubble] of bubbles.entries()) {
    const { messages, day, nextSentAt } = bubble;
    const above = bubbles[index - 1];
    const below = bubbles[index + 1];
    // Not the message's time in the key: it changes with the sending, and a new divider moves the rows beside it.
    if (day !== above?.day)
      items.push({ type: "day", label: day, key: `day-${day}-${addrKey(messages[0])}` });
    if (bubble === firstUnread) items.push({ type: "unread", key: UNREAD_DIVIDER_KEY });

    const touchesAbove = above !== undefined && undivided(above, bubble);
    const touchesBelow = below !== undefined && undivided(bubble, below);
    const flags: BubbleFlags = {
      firstOfRun: !(touchesAbove && isOneRun(above, bubble)),
      lastOfRun: !(touchesBelow && isOneRun(bubble, below)),
      nextSentAt,
    };
    if (touchesBelow && isContinuedBy(bubble, below)) flags.continued = true;
    items.push(
      messages.length > 1
        ? { type: "collage", ms: messages, ...flags }
        : { type: "msg", m: messages[0], ...flags },
    );
  }
  return items.reverse();
}

/** Two messages are of one series when they were sent under one group id and neither is deleted. */
export function isSameSeries(a: ChatMessage, b: ChatMessage): boolean {
  return (
    Boolean(a.groupId) && a.groupId === b.groupId && a.senderId === b.senderId && !a.deleted && !b.deleted
  );
}

// The messages of one bubble share sender and series, so comparing the first of each is enough.
function isOneRun({ messages: [a] }: Group, { messages: [b] }: Group): boolean {
  return a.senderId === b.senderId && a.kind !== "system" && b.kind !== "system";
}

function isContinuedBy({ messages: [a] }: Group, { messages: [b] }: Group): boolean {
  return b.kind === "text" && isSameSeries(a, b);
}

/** A message that is on its way will get a later time than all that is there already. */
function unsentLast(window: readonly ChatMessage[]): readonly ChatMessage[] {
  const unsent = window.filter(isOnItsWay);
  return unsent.length === 0 ? window : [...window.filter((message) => !isOnItsWay(message)), ...unsent];
}

/** Others may write while an album goes out, so a message need not stand beside the rest of its series. */
function seriesOf(messages: readonly ChatMessage[], dayOf: (sentAt: number) => string): Group[] {
  const series: Group[] = [];
  const lastOfId = new Map<ChatMessage["groupId"], Group>();
  let latest = 0;
  for (const message of messages) {
    latest = Math.max(latest, message.sentAt);
    const day = dayOf(latest);
    const current = lastOfId.get(message.groupId);
    if (
      current?.day === day &&
      isSameSeries(current.messages[0], message) &&
      (current === series.at(-1) || latest - current.lastSentAt <= SERIES_PAUSE_MS)
    ) {
      current.messages.push(message);
      current.lastSentAt = latest;
    } else {
      const begun: Group = { messages: [message], day, lastSentAt: latest };
      const above = series.at(-1);
      if (above) above.nextSentAt = message.sentAt;
      series.push(begun);
      lastOfId.set(message.groupId, begun);
    }
  }
  return series;
}

/** Formats each day's label only once, since all rows of a long window are built anew with every page. */
function dayLabeller(now?: number): (sentAt: number) => string {
  const labels = new Map<number, string>();
  return (sentAt) => {
    const midnight = localMidnight(sentAt);
    const label = labels.get(midnight) ?? formatCallDate(sentAt, now);
    labels.set(midnight, label);
    return label;
  };
}

function bubblesOf({ messages, ...series }: Group): Group[] {
  const collaged = collageLength(messages);
  const bubbles: Group[] = [];
  for (const [index, message] of messages.entries()) {
    if (index < collaged && index % MAX_COLLAGE > 0) bubbles.at(-1)?.messages.push(message);
    else bubbles.push({ messages: [message], ...series });
  }
  return bubbles;
}

/** A series begins with collages when it is all photos or all videos, followed by nothing but text. */
function collageLength(series: MessageRun): number {
  const kind = collageKind(series[0]);
  if (!kind) return 0;
  const end = series.findIndex((message) => collageKind(message) !== kind);
  if (end < 0) return series.length;
  return series.slice(end).every((message) => message.kind === "text") ? end : 0;
}

function collageKind(message: ChatMessage): "photo" | "video" | undefined {
  if (message.kind !== "media" || message.deleted) return undefined;
  const kind = messageMediaKind(message);
  return kind === "photo" || kind === "video" ? kind : undefined;
}
