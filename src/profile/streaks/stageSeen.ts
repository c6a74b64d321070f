import { bestEffort } from "../../foundation/async/bestEffort";
import { isRecord, parseJson } from "../../foundation/json";
import { setTimer } from "../../platform/clock";
import { getAccountItem, setAccountItem } from "../../session/account/accountScope";
import { currentStay, readOncePerStay } from "../../session/account/stay";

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

const seenRecord = readOncePerStay(async () => ({
  seen: parseStageSeen(await getAccountItem("streakStageSeen")),
}));

let cancelSave: (() => void) | undefined;
const recentRises = new Map<string, number>();

function scheduleSave(seen: StageSeen): void {
  const stay = currentStay();
  cancelSave?.();
  cancelSave = setTimer(() => {
    // After a sign-out the item may have been wiped, and must not come back.
    if (stay.isOver) return;
    bestEffort(
      setAccountItem("streakStageSeen", JSON.stringify(seen)),
      "[streak] не удалось сохранить увиденные ступени:",
    );
  }, SAVE_DELAY_MS);
}

/** Records that the stage is being shown, and tells whether it has just been reached. */
export async function noteStageSeen(conversationId: string, stage: number): Promise<boolean> {
  const record = await currentStay().within(seenRecord());
  const { seen, reached } = nextStageSeen(record.seen, conversationId, stage);
  if (seen !== record.seen) scheduleSave(seen);
  record.seen = seen;

  if (reached) {
    recentRises.set(conversationId, stage);
    setTimer(() => recentRises.delete(conversationId), RECENT_RISE_MS);
  }
  return recentRises.get(conversationId) === stage;
}
