import { sha256Hex } from "../../../platform/sha256";

// The user writes the recovery key down, and may have nothing else left that opens their backups. So this phone keeps what
// the user relies on beside the key. These rules alone decide which key comes next, and whether the user must see it.

export interface RecoveryKeyRecord {
  /** It is absent while this phone has neither made nor learned one. */
  key?: string;
  /**
   * - "confirmed": no other key is known to count.
   * - "held": the user relies on this one, though the server may have another.
   * - "doubted": another phone may have given the user a newer one.
   */
  standing: "confirmed" | "held" | "doubted";
  /** What the user has to hear with the key until they have seen it. */
  news: KeyNews;
  /** The digests of the keys that others have taken the place of. None of them ever comes back, whoever offers it. */
  replaced: readonly string[];
  /** False while it is certain that no device has ever shown the user a key. Then none is news to them. */
  mayBeWrittenDown: boolean;
}

/**
 * - "added": the user may have written down another key, which still opens the older backups.
 * - "replaced": the key that they have written down opens nothing any more.
 */
export type KeyNews = "known" | "added" | "replaced";

/** The recovery key of the backup that the server has. It is absent when this phone cannot tell it. */
export interface SavedKey {
  key?: string;
}

export const NO_RECOVERY_KEY: RecoveryKeyRecord = {
  standing: "confirmed",
  news: "known",
  replaced: [],
  mayBeWrittenDown: true,
};

/** For somebody who has just opened their account. */
export const NEVER_SHOWN: RecoveryKeyRecord = { ...NO_RECOVERY_KEY, mayBeWrittenDown: false };

const isReplaced = ({ replaced }: RecoveryKeyRecord, key: string) => replaced.includes(sha256Hex(key));

function withKey(record: RecoveryKeyRecord, key: string): RecoveryKeyRecord {
  if (key === record.key || isReplaced(record, key)) return record;
  return { ...record, key, replaced: [...record.replaced, ...(record.key ? [sha256Hex(record.key)] : [])] };
}

/** Gives nothing when the user has a key that this phone does not know, or none was made yet. */
export function keyInForce(record: RecoveryKeyRecord, saved: SavedKey | undefined): string | undefined {
  if (!saved || record.standing === "held") return record.key;
  return saved.key && withKey(record, saved.key).key;
}

/** Chooses the key for the next backup. */
export const chosen = (saved: SavedKey | undefined, freshKey: string) => (record: RecoveryKeyRecord) => {
  const inForce = keyInForce(record, saved);
  const isNews = record.mayBeWrittenDown && (saved ? !inForce : record.standing === "doubted");
  const key = inForce ?? record.key ?? freshKey;
  return { ...withKey(record, key), key, news: isNews ? "added" : record.news } as const;
};

/** The server has wrapped the backups under this key. */
export const confirmed = (key: string) => (record: RecoveryKeyRecord) =>
  ({ ...withKey(record, key), standing: "confirmed" }) as const;

/**
 * The server is about to be told of a new key, and its answer may be lost. The user then goes on with the key that they
 * have, and only without one with the new key.
 */
export const held = (newKey: string) => (record: RecoveryKeyRecord) =>
  ({
    ...record,
    key: record.key ?? newKey,
    standing: "held",
    news: record.key ? record.news : "added",
  }) as const;

export const replacedBy = (newKey: string) => (record: RecoveryKeyRecord) =>
  ({ ...confirmed(newKey)(shown(record)), news: "replaced" }) as const;

/** The user has opened a backup with it. It may be an older one, so the phone's own key is not void. */
export const typed = (key: string) => (record: RecoveryKeyRecord) =>
  isReplaced(record, key) ? record : ({ ...shown(record), key, standing: "confirmed" } as const);

/** The account was on another phone. Whatever key comes out of that, a user who held on to this one has to see it. */
export const doubted = (record: RecoveryKeyRecord) =>
  ({
    ...shown(record),
    standing: "doubted",
    news: record.standing === "held" ? "added" : record.news,
  }) as const;

/** The key is on the screen. */
export const shown = (record: RecoveryKeyRecord): RecoveryKeyRecord => ({
  ...record,
  mayBeWrittenDown: true,
});

/** The user has put the key away again. */
export const seen = (record: RecoveryKeyRecord): RecoveryKeyRecord => ({
  ...shown(record),
  standing: record.standing === "held" ? "held" : "confirmed",
  news: "known",
});

/**
 * The phone from which the account has come hands its record over. It may come late, when this phone has shown the user a
 * key of its own or saved a backup under it.
 */
export const inherited = (given: RecoveryKeyRecord) => (record: RecoveryKeyRecord) => {
  if (record.standing !== "doubted") return record;
  const { key, replaced } = given.key ? withKey(record, given.key) : record;
  return { ...given, key, replaced: [...new Set([...replaced, ...given.replaced])] };
};
