import type { MediaState, MessageAddress } from "../../chatdata/model/message";
import type { MediaDescriptor, MediaKind } from "../../content/envelope/payloads";

export const AUTO_DOWNLOAD_MAX_BYTES = 10 * 1024 * 1024;
export const SHOW_RETRY_AFTER_MS = 30_000;

/** A browser has six connections to a server. Beside two uploads, one stays free for all other calls. */
const DOWNLOADS_AT_ONCE = 3;

/** Why a file is wanted, the most urgent first. */
const WISHES = ["tapped", "shown", "arrived"] as const;
export type Wish = (typeof WISHES)[number];

export interface Turn {
  key: string;
  /** A message's file and its poster are never fetched at once. */
  address: MessageAddress;
  wish: Wish;
  isLong: boolean;
  /** Counts the requests. What was asked for last is the newest, or on screen now. */
  order: number;
}

const AUTOMATIC_KINDS: readonly MediaKind[] = ["photo", "voice", "videoNote"];

type Offer = Pick<MediaDescriptor, "mediaKind" | "size">;

export interface Showing {
  media: Offer;
  state?: MediaState;
  inFlight: boolean;
  lastFailedAt?: number;
  now: number;
}

export function shouldAutoDownload({ mediaKind, size }: Offer): boolean {
  return AUTOMATIC_KINDS.includes(mediaKind) && size <= AUTO_DOWNLOAD_MAX_BYTES;
}

export function shouldDownloadOnShow({ media, state, inFlight, lastFailedAt, now }: Showing): boolean {
  if (inFlight) return false;
  // No download is running, so an earlier run of the app has left this state.
  if (state === "downloading") return true;
  if (state !== "missing" && state !== "failed") return false;
  // A wrong clock may have been put back since.
  const hasJustFailed = lastFailedAt !== undefined && Math.abs(now - lastFailedAt) < SHOW_RETRY_AFTER_MS;
  return !hasJustFailed && shouldAutoDownload(media);
}

/** A date that cannot be read never expires. */
export function isBlobExpired({ expiresAt = "" }: Pick<MediaDescriptor, "expiresAt">, now: number): boolean {
  return Date.parse(expiresAt) <= now;
}

/** The stated size is the sender's word, so a "small" photo must not bring in a blob of any size. */
export function downloadLimitBytes(statedSize = 0): number {
  return Math.max(statedSize, AUTO_DOWNLOAD_MAX_BYTES);
}

/** Long downloads always leave a place to short ones. */
export function nextDownload(waiting: readonly Turn[], running: readonly Turn[]): Turn | undefined {
  if (running.length >= DOWNLOADS_AT_ONCE) return undefined;
  const mayBeLong = running.filter(({ isLong }) => isLong).length < DOWNLOADS_AT_ONCE - 1;
  const hasPlace = ({ isLong, address }: Turn) =>
    (mayBeLong || !isLong) && running.every((other) => other.address !== address);
  return waiting.filter(hasPlace).toSorted(byUrgency)[0];
}

export function moreUrgent(a: Wish, b: Wish): Wish {
  return WISHES.indexOf(a) < WISHES.indexOf(b) ? a : b;
}

function byUrgency(a: Turn, b: Turn): number {
  return WISHES.indexOf(a.wish) - WISHES.indexOf(b.wish) || b.order - a.order;
}
