import type { ChatDb } from "../../../chatdata/db/chatDb";
import { isFiniteNumber } from "../../../content/envelope/members";
import { isRecord, parseJson } from "../../../foundation/json";
import { createSerialQueue } from "../../../platform/serialQueue";

const STATS_KEY = "heal.stats";

export interface HealStats {
  /** When the first counter was written. */
  since: number;
  /** Messages that were stored as placeholders. */
  occurred: number;
  /** Unreadable edits, deletions and reactions, which get no placeholder. */
  hiddenService: number;
  healedByKey: number;
  healedByResend: number;
  givenUp: number;
}

export interface HealDeps {
  db: ChatDb;
  now(): number;
}

export function createHealStats({ db, now }: HealDeps) {
  const writes = createSerialQueue();

  async function readHealStats(): Promise<HealStats> {
    const text = await db.getKv(STATS_KEY).catch(() => null);
    const stored = parseJson(text);
    const numbers = Object.entries(isRecord(stored) ? stored : {}).filter(([, value]) =>
      isFiniteNumber(value),
    );
    const zero = { occurred: 0, hiddenService: 0, healedByKey: 0, healedByResend: 0, givenUp: 0 };
    return { since: now(), ...zero, ...Object.fromEntries(numbers) };
  }

  return {
    readHealStats,

    /** Never fails. */
    async recordHealStat(name: Exclude<keyof HealStats, "since">, n = 1): Promise<void> {
      if (n <= 0) return;
      await writes(async () => {
        const stats = await readHealStats();
        await db.setKv(STATS_KEY, JSON.stringify({ ...stats, [name]: stats[name] + n }));
      }).catch((error) => console.warn("[heal] счётчик не записан:", error));
    },

    async logHealSummary(): Promise<void> {
      try {
        const stats = await writes(readHealStats);
        console.log(summaryOf(stats, await db.countAllUndecryptable()));
      } catch (error) {
        console.warn("[heal] сводка не собрана:", error);
      }
    },
  };
}

function summaryOf(stats: HealStats, waiting: number): string {
  const { since, occurred, hiddenService, healedByKey, healedByResend, givenUp } = stats;
  return [
    `[heal] сводка с ${new Date(since).toISOString()}: нечитаемых ${occurred} (служебных скрыто ${hiddenService})`,
    `починено ${healedByKey + healedByResend} (ключом ${healedByKey}, повтором ${healedByResend})`,
    `недоступно ${givenUp}`,
    `ждут сейчас ${waiting}`,
  ].join(", ");
}
