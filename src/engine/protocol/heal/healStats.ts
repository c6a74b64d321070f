/*
 * Counts messages that could not be read and how they ended, and prints the counts as one log
 * line. The counts lie together as one text under a single key of the database, so each change
 * takes the whole record before it and gives back a whole new one. The summary adds a number that
 * is not kept here: how many messages wait now, counted in the database when the line is made.
 */
import type { ChatDb } from "../../../chatdata/db/chatDb";
import { isFiniteNumber } from "../../../content/envelope/members";
import { quietly } from "../../../foundation/async/quietly";
import { isRecord } from "../../../foundation/json";
import { keepValue } from "../../../foundation/keepValue";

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
  const place = {
    name: STATS_KEY,
    read: () => db.getKv(STATS_KEY),
    write: (text: string) => db.setKv(STATS_KEY, text),
  };
  const stats = keepValue(place, (stored): HealStats => {
    // Only finite numbers survive, and they are spread last, over the defaults. A stored {
    // occurred: 3, givenUp: "x" } thus gives occurred 3 and givenUp 0, and since becomes the
    // present time.
    const numbers = Object.entries(isRecord(stored) ? stored : {}).filter(([, value]) =>
      isFiniteNumber(value),
    );
    const zero = { occurred: 0, hiddenService: 0, healedByKey: 0, healedByResend: 0, givenUp: 0 };
    return { since: now(), ...zero, ...Object.fromEntries(numbers) };
  });

  return {
    readHealStats: stats.read,

    /** Never fails. */
    async recordHealStat(name: Exclude<keyof HealStats, "since">, n = 1): Promise<void> {
      // A count of zero causes no write.
      if (n > 0) await quietly(stats.change((before) => ({ ...before, [name]: before[name] + n })));
    },

    async logHealSummary(): Promise<void> {
      try {
        console.log(summaryOf(await stats.read(), await db.countAllUndecryptable()));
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
