import { isRecord } from "../../foundation/json";
import { setTimer } from "../../platform/clock";
import { accountItem, keepForAccount } from "../../session/account/keepForAccount";

/** A row's avatar and glyph ask one after the other, and both are to learn of the same rise. */
const RECENT_RISE_MS = 2000;

/** The last stage that was shown, by conversation id. */
type StageSeen = Readonly<Record<string, number>>;

function parseStageSeen(stored: unknown): StageSeen {
  const entries = isRecord(stored) ? Object.entries(stored) : [];
  return Object.fromEntries(entries.filter((entry): entry is [string, number] => Number.isFinite(entry[1])));
}

/** The first sight of a streak and a drop are only recorded; a climb is `reached`. */
export function nextStageSeen(seen: StageSeen, conversationId: string, stage: number) {
  const previous = seen[conversationId];
  if (stage === (previous ?? 0)) return { seen, reached: false };
  return { seen: { ...seen, [conversationId]: stage }, reached: previous !== undefined && stage > previous };
}

const seenInStay = keepForAccount(accountItem("streakStageSeen"), parseStageSeen);

const recentRises = new Map<string, number>();

/** Records that the stage is being shown, and tells whether it has just been reached. */
export async function noteStageSeen(conversationId: string, stage: number): Promise<boolean> {
  const record = seenInStay();
  await record.read();
  const { seen, reached } = nextStageSeen(record.known, conversationId, stage);
  void record.change(() => seen);

  if (reached) {
    recentRises.set(conversationId, stage);
    setTimer(() => recentRises.delete(conversationId), RECENT_RISE_MS);
  }
  return recentRises.get(conversationId) === stage;
}
