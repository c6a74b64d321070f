export const FRANKING_VERSION = 2;

/** What the recipient learns by checking a plaintext against its commitment. */
export interface OpenedFranking {
  key: string;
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
  /** Of the latest edit. */
  edit?: EditFranking;
}

export function frankingRecord(opened: OpenedFranking, commitment: string, tag: string): FrankingRecord {
  const { key, bodyDigest, attachment } = opened;
  return { v: FRANKING_VERSION, key, commitment, tag, bodyDigest, attachment };
}

/** The evidence of the message as first received always stays; that of an earlier edit never does. */
export function frankingAfterEdit(
  stored: FrankingRecord | undefined,
  edit: FrankingRecord | undefined,
): FrankingRecord | undefined {
  if (stored?.v !== FRANKING_VERSION) return edit;
  const { edit: _earlierEdit, ...original } = stored;
  if (!edit?.bodyDigest) return original;
  const { key, commitment, tag, bodyDigest } = edit;
  return { ...original, edit: { key, commitment, tag, bodyDigest } };
}
