import { isRecord, parseJson } from "../../../foundation/json";
import { getCredential, removeCredential, setCredential } from "../../../platform/credentialStore";
import { createSerialQueue } from "../../../platform/serialQueue";
import { doubted, NEVER_SHOWN, NO_RECOVERY_KEY, type RecoveryKeyRecord, seen, shown } from "./recoveryKey";

// The record outlives a sign-out and a wipe. Whoever cannot read it waits: the user may have written its key down.

const serviceOf = (kind: string, userId: string) => `com.dozezer.backup.${kind}.${userId}`;
const RECORD = "recovery";

/** An earlier build kept the key and each of its marks as an entry of its own. */
const OLD_ENTRIES = ["rk", "rk-held", "rk-new", "rk-doubted"] as const;

async function load(kind: string, userId: string): Promise<string | undefined> {
  return (await getCredential(serviceOf(kind, userId)))?.password;
}

/** What cannot be understood is no reason to say that the user has no key. */
export function parseRecoveryKeyRecord(text: string): RecoveryKeyRecord {
  const parsed = parseJson(text);
  const { key, standing, news, replaced, mayBeWrittenDown } = isRecord(parsed) ? parsed : {};
  return {
    key: typeof key === "string" ? key : undefined,
    standing: standing === "confirmed" || standing === "held" ? standing : "doubted",
    news: news === "added" || news === "replaced" ? news : "known",
    replaced: Array.isArray(replaced) ? replaced.filter((hash) => typeof hash === "string") : [],
    mayBeWrittenDown: mayBeWrittenDown !== false,
  };
}

async function readOldEntries(userId: string): Promise<RecoveryKeyRecord> {
  const [key, isHeld, isNew, isDoubted] = await Promise.all(OLD_ENTRIES.map((kind) => load(kind, userId)));
  const record: RecoveryKeyRecord = {
    ...NO_RECOVERY_KEY,
    key,
    // A phone that knows of no key cannot tell whether another has shown one.
    standing: key ? (isHeld ? "held" : "confirmed") : "doubted",
    news: isNew ? "added" : "known",
  };
  return isDoubted ? doubted(record) : record;
}

export async function readRecoveryKeyRecord(userId: string): Promise<RecoveryKeyRecord> {
  const stored = await load(RECORD, userId);
  return stored === undefined ? readOldEntries(userId) : parseRecoveryKeyRecord(stored);
}

export const readRecoveryKey = async (userId: string) => (await readRecoveryKeyRecord(userId)).key;

const inTurn = createSerialQueue();

/** Gives the new record once it is stored. */
export function changeRecoveryKey<Next extends RecoveryKeyRecord>(
  userId: string,
  rule: (record: RecoveryKeyRecord) => Next,
): Promise<Next> {
  return inTurn(async () => {
    const next = rule(await readRecoveryKeyRecord(userId));
    await setCredential(serviceOf(RECORD, userId), RECORD, JSON.stringify(next));
    for (const kind of OLD_ENTRIES)
      await removeCredential(serviceOf(kind, userId)).catch((error) =>
        console.warn("[backup] прежняя запись о ключе не удалилась:", error),
      );
    return next;
  });
}

/** Another phone has the account now. */
export const doubtRecoveryKey = async (userId: string) => void (await changeRecoveryKey(userId, doubted));

/** These never fail. */
const note = (rule: (record: RecoveryKeyRecord) => RecoveryKeyRecord) => async (userId: string) => {
  await changeRecoveryKey(userId, rule).catch((error) =>
    console.warn("[backup] показ ключа восстановления не отмечен:", error),
  );
};
export const noteRecoveryKeyShown = note(shown);
export const noteRecoveryKeySeen = note(seen);
/** The account has just been opened on this phone. */
export const noteNoRecoveryKeyShown = note(() => NEVER_SHOWN);

/** It never fails: the next read tells. */
export const isRecoveryKeyNew = (userId: string): Promise<boolean> =>
  readRecoveryKeyRecord(userId).then(
    ({ news }) => news !== "known",
    (error) => {
      console.warn("[backup] запись о ключе восстановления не прочиталась:", error);
      return false;
    },
  );
