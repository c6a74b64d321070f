/*
 * Turns the items of one send into two lists in the same order: the messages for the thread and
 * the rows for the queue, paired by message id. The plan comes first and settles order, albums and
 * caption; ids and times are then given out in the plan's order, not in that of the items. Nothing
 * is stored here. The caption's anchor is read from the finished messages, so they must still be
 * in that order.
 */
import type { MediaPick, OutgoingMediaRow } from "../../chatdata/model/outgoingMedia";
import { MAX_COLLAGE } from "../../chatdata/thread/threadItems";
import type { OutgoingMessage } from "../../chatdata/writer/inputs";
import { withoutAbsent } from "../../content/envelope/members";
import type { MediaKind, ReplyRef } from "../../content/envelope/payloads";
import type { RichTextValue } from "../../content/richText";
import { uuid } from "../../platform/random";
import { myUserId } from "../../session/account/myUserId";

export interface MediaBatchItem {
  mediaKind: MediaKind;
  /** Without "file://". */
  srcPath: string;
  pick: MediaPick;
}

export interface BatchOptions {
  caption?: RichTextValue;
  replyTo?: ReplyRef;
  /** The caption has more parts, which the caller sends as texts behind the first group. */
  captionContinues?: boolean;
}

/** The rest of a long caption follows this message. */
export interface CaptionAnchor {
  msgId: string;
  groupId: string;
}

export type PlannedKind = "photo" | "video" | "other";

export interface PlanEntry {
  /** The item's place in the batch. */
  index: number;
  /**
   * Absent for an item that stands alone; its row then has null, and the queue uses the message id
   * as the group's key.
   */
  groupId?: string;
  caption?: string;
}

/** Photos form albums and so do videos; each album takes the place of its first item. */
export function planSendBatch(
  kinds: readonly PlannedKind[],
  caption: string | undefined,
  newId: () => string = uuid,
  { captionContinues }: Pick<BatchOptions, "captionContinues"> = {},
): PlanEntry[] {
  const chunks: { kind: PlannedKind; indexes: number[] }[] = [];
  for (const [index, kind] of kinds.entries()) {
    // Items of another kind in between do not close an album: photo, video, photo gives the
    // indexes [0, 2] and [1]. A full album is followed by a new one, which findLast then finds
    // first.
    const album = kind === "other" ? undefined : chunks.findLast((chunk) => chunk.kind === kind);
    if (album && album.indexes.length < MAX_COLLAGE) album.indexes.push(index);
    else chunks.push({ kind, indexes: [index] });
  }
  const entries = chunks.flatMap(({ indexes }): PlanEntry[] => {
    const group = indexes.length > 1 && { groupId: newId() };
    return indexes.map((index) => ({ index, ...group }));
  });

  const [first, ...rest] = entries;
  if (!first || !caption) return entries;
  // A first item that stands alone needs a group if its caption continues, since
  // captionSeriesAnchor finds no anchor without one.
  const groupId = first.groupId ?? (captionContinues ? newId() : undefined);
  return [withoutAbsent({ ...first, groupId, caption }), ...rest];
}

export function buildBatchRows(
  conversationId: string,
  items: readonly MediaBatchItem[],
  options: BatchOptions,
  now: number,
  newId: () => string = uuid,
): { rows: OutgoingMediaRow[]; messages: OutgoingMessage[] } {
  const kinds = items.map(({ mediaKind }) =>
    mediaKind === "photo" || mediaKind === "video" ? mediaKind : "other",
  );
  const rows: OutgoingMediaRow[] = [];
  const messages: OutgoingMessage[] = [];

  // `order` counts places in the plan, `index` points into the items. For photo, video, photo the
  // orders 0, 1, 2 have the indexes 0, 2, 1.
  for (const [order, { index, groupId, caption }] of planSendBatch(
    kinds,
    options.caption?.body,
    newId,
    options,
  ).entries()) {
    const item = items[index];
    if (!item) continue;
    const { mediaKind, srcPath, pick } = item;
    const msgId = newId();
    // A millisecond apart, so that the thread and the queue both keep the order.
    const sentAt = now + order;
    // Only the plan's first message can have the caption with its entities, and only it has the
    // reply.
    messages.push(
      withoutAbsent({
        msgId,
        conversationId,
        senderId: myUserId(),
        kind: "media",
        body: caption ?? "",
        entities: caption ? options.caption?.entities : undefined,
        sentAt,
        mediaState: "local",
        replyTo: order === 0 ? options.replyTo : undefined,
        groupId,
        pendingMediaKind: mediaKind,
      }),
    );
    // The position is the number of the group's rows pushed so far, so an album counts from 0. For
    // a row without a group it is 0, as the stored null never equals undefined. The random ids
    // stay with the row, so a repeated upload sends the same one again; a video's poster is an
    // upload of its own and needs a second.
    rows.push({
      msgId,
      conversationId,
      groupId: groupId ?? null,
      position: rows.filter((row) => row.groupId === groupId).length,
      enqueuedAt: sentAt,
      mediaKind,
      srcPath,
      pick,
      prepared: null,
      stage: "queued",
      resumeStage: null,
      paused: false,
      randomId: newId(),
      thumbRandomId: mediaKind === "video" ? newId() : null,
      attempts: 0,
      nextAttemptAt: null,
      lastProgressAt: now,
      lastError: null,
    });
  }
  return { rows, messages };
}

export function captionSeriesAnchor(messages: readonly OutgoingMessage[]): CaptionAnchor | null {
  const groupId = messages[0]?.groupId;
  // The last message of the first group, so the further texts do not split an album. An empty list
  // or a first message without a group gives null.
  const last = messages.findLast((message) => message.groupId === groupId);
  return groupId && last ? { msgId: last.msgId, groupId } : null;
}
