// Follows the server's update log for one account at a time. It knows no kind of update, and it treats
// positions as opaque: stored, sent back and compared for equality.

import { UPDATES_DIFFERENCE_LIMIT, type UpdatesApi } from "../../chatdata/updates/updatesApi";
import { Lifetime } from "../../foundation/async/lifetime";
import { createRetries } from "../../foundation/async/retries";
import { noteUnknownVariant, variantLabel } from "../../foundation/errors/unknownVariant";
import type { DifferencePage } from "../../wire/updates";
import { createBatchRunner, type UpdatesApplier } from "./batchRunner";

/** Pages in one pass. The rest of a longer backlog waits for the next trigger. */
export const MAX_DIFFERENCE_PAGES = 50;

const FAILED_PASS = "pass";

export type CatchUpReason = "start" | "foreground" | "channel" | "push" | "mutation" | "manual";

interface Cursor {
  load(owner: string): Promise<string | null>;
  save(owner: string, pts: string): Promise<void>;
}

export interface UpdatesEngineDeps<Effects> {
  api: UpdatesApi;
  cursor: Cursor;
  applier: UpdatesApplier<Effects>;
  /** Reads everything anew, when the gap is too long to page. If it fails, the cursor stays. */
  resync(): Promise<void>;
  /** Before every pass: repeats what an earlier resync had to leave undone. Must not fail. */
  finishResync?(): Promise<void>;
  /**
   * For an account that has no cursor yet: reads anew what may have changed before its first position. If it fails, the
   * cursor is not set.
   */
  initialSync?(): Promise<void>;
  onUnsupportedPage?(label: string): void;
  ack(pts: string): Promise<void>;
}

/** A page that is already in hand, with the cursor that it was asked from. */
interface FirstPage {
  from: string | null;
  page: DifferencePage;
}

export interface UpdatesEngine {
  /**
   * Starts no catch-up. Before another owner is given, or a phone that waits has been let in, the engine must be stopped.
   */
  start(owner: string, isWaiting?: boolean): void;
  stop(): void;
  owner(): string | undefined;
  /** Never fails. Requests that arrive during a pass share one further pass, and their pages are not used. */
  catchUp(reason: CatchUpReason, firstPage?: FirstPage): Promise<void>;
  /** Catches up unless the cursor stands at `pts`. */
  notePts(pts: string, reason: CatchUpReason): Promise<void>;
  /** Never fails. */
  notePushPts(pts: string | null | undefined): Promise<void>;
}

/** Follows one log at a time. The run of an account that has left may still be winding down, and the next waits for it. */
export function createUpdatesEngine<Effects>(deps: UpdatesEngineDeps<Effects>): UpdatesEngine {
  let follower: ReturnType<typeof followLog> | undefined;
  let lastRun = Promise.resolve();

  async function notePts(pts: string, reason: CatchUpReason): Promise<void> {
    await follower?.notePts(pts, reason);
  }

  return {
    start(owner, isWaiting = false) {
      const cursor = isWaiting ? keptInPlace(deps.cursor) : deps.cursor;
      follower = followLog({ ...deps, cursor }, owner, lastRun);
    },
    stop() {
      if (follower) lastRun = follower.stop();
      follower = undefined;
    },
    owner: () => follower?.owner,
    catchUp: async (reason, firstPage) => follower?.catchUp(reason, firstPage),
    notePts,
    async notePushPts(pts) {
      if (!pts) return;
      await notePts(pts, "push").catch((error) => console.warn("[updates] догон по пушу не прошёл:", error));
    },
  };
}

/**
 * A phone that waits to be let in is shown nothing of the log but its own switch. So it follows the log in memory, and the
 * stored position stays where the wait began: from there the phone reads on once it is in.
 */
function keptInPlace(stored: Cursor): Cursor {
  let reached: string | undefined;
  return {
    load: async (owner) => reached ?? stored.load(owner),
    async save(owner, pts) {
      if ((await stored.load(owner)) === null) await stored.save(owner, pts);
      reached = pts;
    },
  };
}

/** Follows one account's log until it is stopped. All that it calls fails from then on. */
function followLog<Effects>(deps: UpdatesEngineDeps<Effects>, owner: string, earlierRun: Promise<void>) {
  const lifetime = new Lifetime();
  const retries = createRetries();
  const api = lifetime.guardAnswers(deps.api);
  const cursor = lifetime.guardAnswers(deps.cursor);
  const { begin, users } = deps.applier;
  const { apply, flush } = lifetime.guardAnswers(deps.applier);
  const batches = createBatchRunner({ begin, users, apply, flush }, () => void catchUp("manual"));
  let isRunning = false;
  let isRerunDue = false;
  let runEnded = earlierRun;
  /** The position that was saved last. Every message comes with a push, which mostly names this one. */
  let savedPts: string | undefined;

  async function catchUp(reason: CatchUpReason, firstPage?: FirstPage): Promise<void> {
    if (isRunning) isRerunDue = true;
    else {
      isRunning = true;
      runEnded = runEnded.then(() => makePasses(reason, firstPage));
    }
    return runEnded;
  }

  async function makePasses(reason: CatchUpReason, firstPage?: FirstPage): Promise<void> {
    try {
      let inHand = firstPage;
      do {
        isRerunDue = false;
        await makePass(inHand);
        retries.forget(FAILED_PASS);
        inHand = undefined;
        // A stalled page is asked for again by its timer, so that its attempts are spread out.
      } while (isRerunDue && !batches.isStalled());
    } catch (error) {
      console.warn(`[updates] догон (${reason}) не прошёл:`, error);
      // The server announces an update once, so nothing else would bring this one before the next.
      if (!lifetime.isOver) retries.later(FAILED_PASS, () => void catchUp("manual"));
    }
    isRunning = false;
  }

  async function makePass(firstPage?: FirstPage): Promise<void> {
    lifetime.check();
    await deps.finishResync?.();
    let from = await cursor.load(owner);
    // While that page was on its way, another run may have applied the same updates and moved on.
    let inHand = firstPage?.from === from ? firstPage.page : undefined;
    if (from === null && (!inHand || inHand.type === "updates.differenceEmpty")) {
      return beginAtPresent(inHand?.state ?? (await api.getState()));
    }

    for (let pages = 0; pages < MAX_DIFFERENCE_PAGES; pages++) {
      const page: DifferencePage = inHand ?? (await api.getDifference(from, UPDATES_DIFFERENCE_LIMIT));
      inHand = undefined;
      if (!(await applyPage(page, from))) return;
      from = page.state.pts;
    }
    console.warn(
      `[updates] догон прерван после ${MAX_DIFFERENCE_PAGES} страниц — продолжу при следующем поводе`,
    );
  }

  async function beginAtPresent({ pts }: { pts: string }): Promise<void> {
    await deps.initialSync?.();
    await moveCursor(pts);
  }

  /** True when the next page is due. */
  async function applyPage(page: DifferencePage, from: string | null): Promise<boolean> {
    switch (page.type) {
      case "updates.difference":
        if ((await batches.run(page, from)) !== "done") return false;
        await commit(page.state.pts);
        return page.hasMore;
      case "updates.differenceEmpty":
        await moveCursor(page.state.pts);
        return false;
      case "updates.differenceTooLong":
        await lifetime.within(deps.resync());
        await commit(page.state.pts);
        return false;
      default:
        reportUnsupported(variantLabel(page));
        return false;
    }
  }

  async function moveCursor(pts: string): Promise<void> {
    batches.forgetStall();
    await cursor.save(owner, pts);
    savedPts = pts;
  }

  async function commit(pts: string): Promise<void> {
    await moveCursor(pts);
    await deps.ack(pts).catch((error) => console.warn("[updates] ACK не прошёл:", error));
  }

  function reportUnsupported(label: string): void {
    noteUnknownVariant("updates.page", label);
    try {
      deps.onUnsupportedPage?.(label);
    } catch (error) {
      console.warn("[updates] onUnsupportedPage упал:", error);
    }
  }

  return {
    owner,
    catchUp,

    async notePts(pts: string, reason: CatchUpReason): Promise<void> {
      if (pts !== savedPts && (await cursor.load(owner)) !== pts) await catchUp(reason);
    },

    /** Completes when the run that is under way has ended. */
    stop(): Promise<void> {
      lifetime.end();
      batches.forgetStall();
      retries.forgetAll();
      return runEnded;
    },
  };
}
