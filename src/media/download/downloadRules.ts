import type { MediaState } from "../../chatdata/model/message";
import type { MediaDescriptor, MediaKind } from "../../content/envelope/payloads";

export const AUTO_DOWNLOAD_MAX_BYTES = 10 * 1024 * 1024;
export const SHOW_RETRY_AFTER_MS = 30_000;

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
  const hasJustFailed = lastFailedAt !== undefined && now - lastFailedAt < SHOW_RETRY_AFTER_MS;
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
