import { StayOverError } from "../../foundation/errors/stayOverError";
import { isStorageFailure } from "../../foundation/errors/storageFailure";
import { setTimer } from "../../platform/clock";
import type { UserCard } from "../../wire/records";
import type { Update } from "../../wire/updates";

/**
 * An update that fails this often is skipped: one bad entry must not hold up the log for ever. When the storage
 * fails the entry is not at fault, and skipping it could leave a removed member's key in use.
 */
export const MAX_UPDATE_ATTEMPTS = 3;
/** The wait after the first failure in a row, and after each later one. */
export const UPDATE_RETRY_DELAYS_MS = [2000, 10000] as const;

export interface UpdatesApplier<Effects> {
  /** Creates the record in which a batch collects the work that it puts off to its end. */
  begin(): Effects;
  users(cards: readonly UserCard[]): void;
  /**
   * A page is applied again when the app dies before the cursor has moved. `place` is the update's place in
   * the log, the same both times: what must not happen twice goes by it.
   */
  apply(update: Update, effects: Effects, place: string): Promise<void>;
  flush(effects: Effects): Promise<void>;
}

export interface Batch {
  updates: readonly Update[];
  users: readonly UserCard[];
}

/** Where a batch broke off. The server gives the same page again for the same cursor. */
interface UpdateStall {
  from: string | null;
  /** How many updates of the page need not be applied again. */
  applied: number;
  /** This counts the failures of the next update, the first that is not applied yet. */
  failures: number;
}

/** Applies the updates of one page in order, and resumes a page at the update that failed. */
export function createBatchRunner<Effects>(applier: UpdatesApplier<Effects>, retry: () => void) {
  let stall: UpdateStall | undefined;
  let cancelRetry: (() => void) | undefined;

  function scheduleRetry(failures: number) {
    cancelRetry?.();
    cancelRetry = setTimer(retry, UPDATE_RETRY_DELAYS_MS[failures > 1 ? 1 : 0]);
  }

  /** False when the update is to be tried again. */
  function giveUpOn(update: Update, error: unknown, at: UpdateStall): boolean {
    if (at.failures >= MAX_UPDATE_ATTEMPTS && !isStorageFailure(error)) {
      console.warn(`[updates] апдейт ${update.type} пропущен после ${at.failures} попыток:`, error);
      return true;
    }
    console.warn(`[updates] апдейт ${update.type} не применился (попытка ${at.failures}) — повторю:`, error);
    return false;
  }

  return {
    /**
     * `from` is the cursor that the page was asked from. Only after "done" may the cursor move. After a flush that has
     * failed, the same updates are applied again, or what they had put off would be lost.
     */
    async run({ updates, users }: Batch, from: string | null): Promise<"done" | "stalled"> {
      if (users.length > 0) applier.users(users);
      const effects = applier.begin();
      const resumed = stall?.from === from ? stall : undefined;

      for (const [index, update] of updates.entries()) {
        if (index < (resumed?.applied ?? 0)) continue;
        try {
          await applier.apply(update, effects, `${from}+${index}`);
        } catch (error) {
          if (error instanceof StayOverError) throw error;
          const failures = 1 + (resumed?.applied === index ? resumed.failures : 0);
          const here = { from, applied: index, failures };
          if (giveUpOn(update, error, here)) continue;
          await applier.flush(effects);
          stall = here;
          scheduleRetry(failures);
          return "stalled";
        }
      }

      await applier.flush(effects);
      stall = undefined;
      return "done";
    },

    isStalled: () => stall !== undefined,

    /** Drops the stall and its retry: the cursor has moved past that page, or its account has left. */
    forgetStall() {
      stall = undefined;
      cancelRetry?.();
      cancelRetry = undefined;
    },
  };
}
