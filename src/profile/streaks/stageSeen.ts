import { bestEffort } from "../../foundation/async/bestEffort";
import { isRecord, parseJson } from "../../foundation/json";
import { setTimer } from "../../platform/clock";
import { getItem, setItem } from "../../platform/keyValueStore";
import {
  accountStorageKeyFor,
  ensureAccountScope,
  getActiveAccount,
} from "../../session/account/accountScope";

const SAVE_DELAY_MS = 1000;
/** A row's avatar and glyph ask one after the other, and both are to learn of the same rise. */
const RECENT_RISE_MS = 2000;

/** The last stage that was shown, by conversation id. */
type StageSeen = Readonly<Record<string, number>>;

export function parseStageSeen(text: string | null | undefined): StageSeen {
  const stored = parseJson(text);
  const entries = isRecord(stored) ? Object.entries(stored) : [];
  return Object.fromEntries(entries.filter((entry): entry is [string, number] => Number.isFinite(entry[1])));
}

/** The first sight of a streak and a drop are only recorded; a climb is `reached`. */
export function nextStageSeen(seen: StageSeen, conversationId: string, stage: number) {
  const previous = seen[conversationId];
  if (stage === (previous ?? 0)) return { seen, reached: false };
  return { seen: { ...seen, [conversationId]: stage }, reached: previous !== undefined && stage > previous };
}

let loaded: { accountId: string; record: Promise<{ seen: StageSeen }> } | undefined;
let cancelSave: (() => void) | undefined;
const recentRises = new Map<string, number>();

const itemOf = (accountId: string) => accountStorageKeyFor("streakStageSeen", accountId);

function recordOf(accountId: string) {
  if (loaded?.accountId !== accountId) {
    const stored = getItem(itemOf(accountId)).catch((error) => {
      console.warn("[streak] не удалось прочитать увиденные ступени:", error);
      return null;
    });
    loaded = { accountId, record: stored.then((text) => ({ seen: parseStageSeen(text) })) };
  }
  return loaded.record;
}

function scheduleSave(accountId: string, seen: StageSeen): void {
  cancelSave?.();
  cancelSave = setTimer(() => {
    // After a sign-out the item may have been wiped, and must not come back.
    if (loaded?.accountId !== accountId || getActiveAccount() !== accountId) return;
    bestEffort(
      setItem(itemOf(accountId), JSON.stringify(seen)),
      "[streak] не удалось сохранить увиденные ступени:",
    );
  }, SAVE_DELAY_MS);
}

/** Records that the stage is being shown, and tells whether it has just been reached. */
export async function noteStageSeen(conversationId: string, stage: number): Promise<boolean> {
  const accountId = await ensureAccountScope();
  if (!accountId) return false;
  const record = await recordOf(accountId);
  const { seen, reached } = nextStageSeen(record.seen, conversationId, stage);
  if (seen !== record.seen) scheduleSave(accountId, seen);
  record.seen = seen;

  const mark = `${accountId}:${conversationId}`;
  if (reached) {
    recentRises.set(mark, stage);
    setTimer(() => recentRises.delete(mark), RECENT_RISE_MS);
  }
  return recentRises.get(mark) === stage;
}
