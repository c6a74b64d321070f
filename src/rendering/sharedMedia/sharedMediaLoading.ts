/*
 * Reads shared messages from the chat database as counts, as pages of entries and as buckets per
 * month. Media and files are chosen there by their kind. For links the database gives only
 * candidates, and extractLinks decides here which of them count, so all three reads agree on what
 * a link is.
 */
import { chatDbLazy } from "../../chatdata/db/handle";
import type { ChatMessage, MessageCursor } from "../../chatdata/model/message";
import type { MediaKind } from "../../content/envelope/payloads";
import type { RichTextValue } from "../../content/richText";
import { extractLinks } from "./links";
import { buildMonthBuckets, type MonthBucket } from "./months";

/** In the order of the tabs. */
export const SHARED_MEDIA_CATEGORIES = ["media", "files", "links"] as const;

/**
 * Derived from the array, so a category added there makes the compiler demand its entry in the
 * records keyed by this type.
 */
export type SharedMediaCategory = (typeof SHARED_MEDIA_CATEGORIES)[number];

/** Voice messages and video notes are neither media nor files. */
export const SHARED_MEDIA_KINDS: Record<SharedMediaCategory, readonly MediaKind[]> = {
  media: ["photo", "video"],
  files: ["file", "audio"],
  links: [],
};

export const SHARED_PAGE = 60;

/** Messages are counted, so one with three links counts once. */
export type SharedCounts = Record<SharedMediaCategory, number>;

export const EMPTY_SHARED_COUNTS: SharedCounts = { media: 0, files: 0, links: 0 };

export interface SharedMediaEntry {
  message: ChatMessage;
  /** Empty outside the links category. */
  links: readonly string[];
}

export type SharedMediaCursor = MessageCursor;

export interface SharedMediaPage {
  entries: SharedMediaEntry[];
  /** Null when nothing is left. A page of links may be empty and still have one. */
  next: SharedMediaCursor | null;
}

const hasLink = (text: RichTextValue) => extractLinks(text).length > 0;

export async function loadSharedCounts(conversationId: string): Promise<SharedCounts> {
  // The three reads run side by side, and if one fails the whole call fails, so no partial counts
  // are handed out.
  const [media, files, candidates] = await Promise.all([
    chatDbLazy.countMediaMessages(conversationId, SHARED_MEDIA_KINDS.media),
    chatDbLazy.countMediaMessages(conversationId, SHARED_MEDIA_KINDS.files),
    chatDbLazy.getLinkCandidateTexts(conversationId),
  ]);
  return { media, files, links: candidates.filter(hasLink).length };
}

/** Newest first. */
export async function loadSharedPage(
  conversationId: string,
  category: SharedMediaCategory,
  cursor?: SharedMediaCursor | null,
  limit = SHARED_PAGE,
): Promise<SharedMediaPage> {
  const isLinks = category === "links";
  // Without a cursor the page starts at the newest message, which is how a reload reads the list
  // from its top.
  const rows = await (isLinks
    ? chatDbLazy.getLinkCandidates(conversationId, cursor, limit)
    : chatDbLazy.getMediaMessages(conversationId, SHARED_MEDIA_KINDS[category], cursor, limit));
  const entries = rows
    .map((message) => ({ message, links: isLinks ? extractLinks(message) : [] }))
    .filter(({ links }) => !isLinks || links.length > 0);
  // Taken from the rows read, before the filter. With a limit of 60, sixty candidates without a
  // link still give a cursor, while 59 rows leave rows[59] undefined and end the list. If exactly
  // 60 were left, one more page is read and comes back empty.
  const last = rows[limit - 1];
  return { entries, next: last?.dbId === undefined ? null : { sentAt: last.sentAt, dbId: last.dbId } };
}

export async function loadSharedTimeline(
  conversationId: string,
  category: SharedMediaCategory,
): Promise<MonthBucket[]> {
  if (category !== "links") {
    return buildMonthBuckets(await chatDbLazy.getMediaSentAts(conversationId, SHARED_MEDIA_KINDS[category]));
  }
  const candidates = await chatDbLazy.getLinkCandidateTimes(conversationId);
  // The same test as in the counts, so a candidate without a link adds to no month.
  return buildMonthBuckets(candidates.filter(hasLink).map(({ sentAt }) => sentAt));
}
