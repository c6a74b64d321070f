import { setTimer } from "../../../platform/clock";
import { REQUESTS_PER_SENDER, SENDER_PAUSE_MS, STAGE_GAP_MS } from "./healRules";
import type { HealDeps } from "./healStats";
import { type HealEnvironment, runDue, type TickReason } from "./sweep";

/**
 * One pass at a time, and one timer for all requests, aimed at the earliest. Without a connection there is neither, and
 * the next connect starts a pass.
 */
export function createHealPasses({ db, now }: HealDeps) {
  let environment: HealEnvironment | undefined;
  let running: Promise<void> | undefined;
  let rerun = false;
  /** This is so nearly always, and then a message that arrives need not ask the database. */
  let nothingWaits = false;
  let cancelTimer: (() => void) | undefined;
  /** By sender. */
  const turns = new Map<string, { since: number; taken: number }>();

  function takeTurn(ownerId: string): boolean {
    const latest = turns.get(ownerId);
    const current = latest && now() - latest.since < SENDER_PAUSE_MS ? latest : { since: now(), taken: 0 };
    turns.set(ownerId, current);
    return current.taken++ < REQUESTS_PER_SENDER;
  }

  /** Starts a pass, or asks the running one for another sweep. Completes, and never fails, when it ends. */
  async function tick(reason: TickReason): Promise<void> {
    nothingWaits = false;
    if (!environment?.isConnected()) return;
    rerun = true;
    running ??= runPass(reason);
    return running;
  }

  async function runPass(reason: TickReason): Promise<void> {
    let soonestMs = 0;
    try {
      while (rerun && environment) {
        rerun = false;
        await runDue({ environment, db, now, reason, takeTurn });
      }
    } catch (error) {
      console.warn(`[heal] проход (${reason}) не удался:`, error);
      // The request that failed is still due: without a pause it would be sent again and again.
      soonestMs = STAGE_GAP_MS;
    }
    running = undefined;
    await scheduleTimer(soonestMs);
  }

  async function scheduleTimer(soonestMs: number): Promise<void> {
    cancelTimer?.();
    if (!environment?.isConnected()) return;
    try {
      const nextAt = await db.nextHealAt();
      nothingWaits = nextAt === null;
      cancelTimer?.();
      if (nextAt === null || !environment) return;
      cancelTimer = setTimer(() => void tick("timer"), Math.max(soonestMs, nextAt - now()));
    } catch (error) {
      console.warn("[heal] срок следующего прохода не прочитан:", error);
    }
  }

  return {
    tick,
    mayWait: () => !nothingWaits,

    configureSelfHeal(given: HealEnvironment): void {
      environment = given;
    },

    /** A sweep that is under way finishes with the environment it began with. */
    stopSelfHeal(): void {
      cancelTimer?.();
      environment = undefined;
      rerun = false;
    },
  };
}
