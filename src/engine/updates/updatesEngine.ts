// Follows the server's update log for one account at a time. It knows no kind of update, and it treats
// positions as opaque: stored, sent back and compared for equality.

import { UPDATES_DIFFERENCE_LIMIT, type UpdatesApi } from "../../chatdata/updates/updatesApi";
import { createRetries } from "../../foundation/async/retries";
import { noteUnknownVariant, variantLabel } from "../../foundation/errors/unknownVariant";
import type { DifferencePage } from "../../wire/updates";
import { createBatchRunner, type UpdatesApplier } from "./batchRunner";

/** Pages in one pass. The rest of a longer backlog waits for the next trigger. */
export const MAX_DIFFERENCE_PAGES = 50;

const FAILED_PASS = "pass";

export type CatchUpReason = "start" | "foreground" | "channel" | "push" | "mutation" | "manual";

export interface UpdatesEngineDeps<Effects> {
  api: UpdatesApi;
  cursor: {
    load(owner: string): Promise<string | null>;
    save(owner: string, pts: string): Promise<void>;
  };
  applier: UpdatesApplier<Effects>;
  /** Reads everything anew, when the gap is too long to page. If it fails, the cursor stays. */
  resync(owner: string): Promise<void>;
  /** Before every pass: repeats what an earlier resync had to leave undone. Must not fail. */
  finishResync?(owner: string): Promise<void>;
  /** Once, for an account that has no cursor yet. */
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
  /** Starts no catch-up. Before another owner is given, the engine must be stopped. */
  start(owner: string): void;
  stop(): void;
  owner(): string | undefined;
  /** Never fails. Requests that arrive during a pass share one further pass, and their pages are not used. */
  catchUp(reason: CatchUpReason, firstPage?: FirstPage): Promise<void>;
  /** Catches up unless the cursor stands at `pts`. */
  notePts(pts: string, reason: CatchUpReason): Promise<void>;
  /** Never fails. */
  notePushPts(pts: string | null | undefined): Promise<void>;
}

interface CatchUpRun {
  owner: string;
  /** False from the engine's next stop on. */
  isAlive(): boolean;
  rerun: boolean;
}

export function createUpdatesEngine<Effects>(deps: UpdatesEngineDeps<Effects>): UpdatesEngine {
  const { api, cursor } = deps;
  const retries = createRetries();
  const batches = createBatchRunner(deps.applier, () => void catchUp("manual"));
  let owner: string | undefined;
  let epoch = 0;
  let currentRun: CatchUpRun | undefined;
  let runEnded = Promise.resolve();
  /** The position that was saved last. Every message comes with a push, which mostly names this one. */
  let savedPts: string | undefined;

  async function catchUp(reason: CatchUpReason, firstPage?: FirstPage): Promise<void> {
    if (owner === undefined) return;
    if (currentRun?.isAlive()) {
      currentRun.rerun = true;
      return runEnded;
    }
    const startedIn = epoch;
    const run: CatchUpRun = {
      owner,
      rerun: false,
      isAlive: () => epoch === startedIn && owner === run.owner,
    };
    currentRun = run;
    // The run of a stopped account may still be winding down.
    runEnded = runEnded.then(() => makePasses(run, reason, firstPage));
    return runEnded;
  }

  async function makePasses(run: CatchUpRun, reason: CatchUpReason, firstPage?: FirstPage): Promise<void> {
    try {
      let inHand = firstPage;
      while (run.isAlive()) {
        run.rerun = false;
        await makePass(run, inHand);
        retries.forget(FAILED_PASS);
        inHand = undefined;
        // A stalled page is asked for again by its timer, so that its attempts are spread out.
        if (!run.rerun || batches.isStalled()) break;
      }
    } catch (error) {
      console.warn(`[updates] догон (${reason}) не прошёл:`, error);
      // The server announces an update once, so nothing else would bring this one before the next.
      if (run.isAlive()) retries.later(FAILED_PASS, () => void catchUp("manual"));
    }
    if (currentRun === run) currentRun = undefined;
  }

  async function makePass(run: CatchUpRun, firstPage?: FirstPage): Promise<void> {
    await deps.finishResync?.(run.owner);
    let from = await cursor.load(run.owner);
    // While that page was on its way, another run may have applied the same updates and moved on.
    let inHand = firstPage?.from === from ? firstPage.page : undefined;
    if (from === null && !inHand) return beginAtPresent(run);

    for (let pages = 0; pages < MAX_DIFFERENCE_PAGES; pages++) {
      if (!run.isAlive()) return;
      const page: DifferencePage = inHand ?? (await api.getDifference(from, UPDATES_DIFFERENCE_LIMIT));
      inHand = undefined;
      if (!run.isAlive() || !(await applyPage(run, page, from))) return;
      from = page.state.pts;
    }
    console.warn(
      `[updates] догон прерван после ${MAX_DIFFERENCE_PAGES} страниц — продолжу при следующем поводе`,
    );
  }

  async function beginAtPresent(run: CatchUpRun): Promise<void> {
    const { pts } = await api.getState();
    if (!run.isAlive()) return;
    await deps.initialSync?.().catch((error) => console.warn("[updates] первая сверка не удалась:", error));
    if (run.isAlive()) await moveCursor(run, pts);
  }

  /** True when the next page is due. */
  async function applyPage(run: CatchUpRun, page: DifferencePage, from: string | null): Promise<boolean> {
    switch (page.type) {
      case "updates.difference":
        if ((await batches.run(page, from, run.isAlive)) !== "done") return false;
        await commit(run, page.state.pts);
        return page.hasMore;
      case "updates.differenceEmpty":
        await moveCursor(run, page.state.pts);
        return false;
      case "updates.differenceTooLong":
        await deps.resync(run.owner);
        if (run.isAlive()) await commit(run, page.state.pts);
        return false;
      default:
        reportUnsupported(variantLabel(page));
        return false;
    }
  }

  async function moveCursor(run: CatchUpRun, pts: string): Promise<void> {
    batches.forgetStall();
    await cursor.save(run.owner, pts);
    if (run.isAlive()) savedPts = pts;
  }

  async function commit(run: CatchUpRun, pts: string): Promise<void> {
    await moveCursor(run, pts);
    if (!run.isAlive()) return;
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

  async function notePts(pts: string, reason: CatchUpReason): Promise<void> {
    if (owner === undefined || pts === savedPts) return;
    if ((await cursor.load(owner)) !== pts) await catchUp(reason);
  }

  return {
    start(userId) {
      owner = userId;
    },
    stop() {
      owner = undefined;
      savedPts = undefined;
      epoch += 1;
      batches.forgetStall();
      retries.forgetAll();
    },
    owner: () => owner,
    catchUp,
    notePts,
    async notePushPts(pts) {
      if (!pts) return;
      await notePts(pts, "push").catch((error) => console.warn("[updates] догон по пушу не прошёл:", error));
    },
  };
}
