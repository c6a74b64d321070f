export const MEDIA_KINDS = ["photo", "video", "file", "audio", "voice", "videoNote"] as const;

export type MediaKind = (typeof MEDIA_KINDS)[number];

/** The kinds that carry a poster `thumb`. */
export function isVideoKind(mediaKind: string | null | undefined): boolean {
  return mediaKind === "video" || mediaKind === "videoNote";
}

/** A poster, encrypted with the key of its media under an IV of its own. */
export interface MediaThumb {
  blobId: string;
  iv: string;
  sha256: string;
  size: number;
}

/**
 * Of a received descriptor only the types are known. `blobId` and `fileName` may be any text, and the
 * numbers may be zero, negative (`size` excepted) or infinite: guard them before use as a path or a length.
 */
export interface MediaDescriptor {
  mediaKind: MediaKind;
  blobId: string;
  /** The key, `iv` and `sha256` are in Base64. */
  key: string;
  iv: string;
  sha256: string;
  mime: string;
  /** Bytes of the encrypted blob. */
  size: number;
  fileName?: string;
  width?: number;
  height?: number;
  durationMs?: number;
  /** At most 100 levels from 0 to 1. */
  waveform?: number[];
  blurhash?: string;
  thumb?: MediaThumb;
  /** ISO-8601. */
  expiresAt?: string;
}

export interface QuoteRef {
  text: string;
  /** Where the quoted text begins in the body of the replied message. */
  offset: number;
}

export interface ReplyRef {
  msgId: string;
  senderId: string;
  excerpt?: string;
  quote?: QuoteRef;
}

/** Even an empty record marks its message as forwarded. */
export interface ForwardRef {
  senderId?: string;
  senderName?: string;
  sentAt?: number;
}

export interface StickerRef {
  pack: string;
  id: string;
}

export interface ContactCard {
  displayName: string;
  phones: string[];
  userId?: string;
  userName?: string;
}

export interface MessageLocation {
  lat: number;
  lon: number;
  /** A radius in metres. */
  accuracy?: number;
  address?: string;
}

export interface ReactionTarget {
  senderId: string;
  msgId: string;
}

export interface ResentItem {
  sentAt: number;
  /** The whole envelope text of one earlier message. */
  envelope: string;
}
