export const FRANKING_VERSION = 2;

/** What the recipient learns by checking a plaintext against its commitment. */
export interface OpenedFranking {
  key: string;
  /** The id and the text that the sender has committed to. The envelope may have members of both names that do not show. */
  msgId: string;
  body: string;
  bodyDigest: string;
  attachment: string;
}

export interface EditFranking {
  key: string;
  commitment: string;
  tag: string;
  bodyDigest: string;
}

/** The evidence kept with a received message. Before version 2 it had only `key`, `commitment` and `tag`. */
export interface FrankingRecord {
  v?: number;
  key: string;
  commitment: string;
  tag: string;
  bodyDigest?: string;
  attachment?: string;
  /** This is the evidence for the latest edit. */
  edit?: EditFranking;
}

export function frankingRecord(opened: OpenedFranking, commitment: string, tag: string): FrankingRecord {
  const { key, bodyDigest, attachment } = opened;
  return { v: FRANKING_VERSION, key, commitment, tag, bodyDigest, attachment };
}

/**
 * Keeps the evidence of the original message, and replaces that of any earlier edit. After an edit without evidence there is
 * none: what remained would speak of another text, and the reader who reports the message would seem to have forged it.
 */
export function frankingAfterEdit(
  stored: FrankingRecord | undefined,
  edit: FrankingRecord | undefined,
): FrankingRecord | undefined {
  if (stored?.v !== FRANKING_VERSION || !edit?.bodyDigest) return edit;
  const { key, commitment, tag, bodyDigest } = edit;
  return { ...stored, edit: { key, commitment, tag, bodyDigest } };
}
