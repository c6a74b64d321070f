import { createRetries } from "../../../foundation/async/retries";
import { errorMessageOf } from "../../../foundation/errors/errorMessage";
import { setTimer } from "../../../platform/clock";
import {
  type BootstrapPhase,
  type BootstrapStepStatus,
  useBootstrapStore,
} from "../../../session/account/bootstrapStore";
import { currentStay, type Stay } from "../../../session/account/stay";
import { readCompletionMark, writeCompletionMark } from "./completionMark";
import { BOOTSTRAP_STEPS, type BootstrapContext, type BootstrapStep, REGISTRY_VERSION } from "./steps";

/** After this long the overlay offers to go on offline. The steps are not stopped. */
export const REQUIRED_TIMEOUT_MS = 12_000;

interface Run {
  stay: Stay;
  steps: readonly BootstrapStep[];
  context: BootstrapContext;
}

const REPEAT = "unfinished steps";

const retries = createRetries();
let currentRun: Run | undefined;

const progress = () => useBootstrapStore.getState();

/** The overlay covers the screen while the run goes on, and after it has failed. */
export const isBootstrapBusy = ({ phase }: { phase: BootstrapPhase }) =>
  phase === "running" || phase === "failed";

export const useIsBootstrapBusy = () => useBootstrapStore(isBootstrapBusy);

/** True from the start of this user's run until sign-out. */
export function isBootstrapHandling(userId: string): boolean {
  return progress().ownerId === userId;
}

/** Raises the overlay at once, before it is known whether this is a repeat login. */
export function markBootstrapStarting(userId: string): void {
  begin(BOOTSTRAP_STEPS, { userId, isRepeatLogin: false });
}

/** Gathers the data of an account that has just signed in. Never rejects. */
export async function startBootstrap(userId: string, steps = BOOTSTRAP_STEPS): Promise<void> {
  console.log("[bootstrap] старт для", userId);
  const stay = currentStay();
  const mark = await readCompletionMark();
  // After a sign-out during the read, the overlay would rise over the sign-in screen.
  if (stay.isOver) return;

  const run = { stay, steps, context: { userId, isRepeatLogin: mark >= REGISTRY_VERSION } };
  currentRun = run;
  retries.forget(REPEAT);
  console.log(
    `[bootstrap] отметка=${mark}, повторный вход=${run.context.isRepeatLogin}, шагов=${steps.length}`,
  );
  begin(steps, run.context);

  const cancelStall = setTimer(() => isCurrent(run) && progress().markStalled(), REQUIRED_TIMEOUT_MS);
  await runSteps(run, steps);
  cancelStall();
  console.log(`[bootstrap] финал: фаза=${progress().phase}, ${describeSteps()}`);
  await finish(run);
}

/** Runs the failed and the skipped steps again, which also happens by itself. */
export async function retryBootstrap(): Promise<void> {
  const run = currentRun;
  const unfinished = run && isCurrent(run) ? unfinishedOf(run) : [];
  if (!run || unfinished.length === 0) return;

  for (const step of unfinished) report(run, step, "pending");
  await runSteps(run, unfinished);
  await finish(run);
}

function unfinishedOf(run: Run): BootstrapStep[] {
  return run.steps.filter(({ id }) => {
    const status = progress().steps[id]?.status;
    return status === "failed" || status === "skipped";
  });
}

/** Lets the user in without the missing steps; the next sign-in counts as a repeat login all the same. */
export async function dismissBootstrap(): Promise<void> {
  progress().dismiss();
  await writeCompletionMark();
}

function begin(steps: readonly BootstrapStep[], context: BootstrapContext): void {
  const planned = steps.map(({ id, required }) => ({
    id,
    required: typeof required === "function" ? required(context) : required,
  }));
  progress().begin(context.userId, planned);
}

/** A run goes on after a sign-out, or when another has begun, but does not speak any more. */
function isCurrent(run: Run): boolean {
  return run === currentRun && !run.stay.isOver;
}

function report(run: Run, step: BootstrapStep, status: BootstrapStepStatus, error?: string): void {
  if (!isCurrent(run)) return;
  progress().markStep(step.id, status, error);
  if (status === "done" || status === "failed") progress().settle();
}

/** All start at once; a step waits for its `after` only when that one is among `steps`. */
async function runSteps(run: Run, steps: readonly BootstrapStep[]): Promise<void> {
  const endings = new Map<BootstrapStep, Promise<BootstrapStepStatus>>();

  function endingOf(step: BootstrapStep): Promise<BootstrapStepStatus> {
    const awaited = steps.find(({ id }) => id === step.after);
    const ending = endings.get(step) ?? runStep(run, step, awaited && endingOf(awaited));
    endings.set(step, ending);
    return ending;
  }

  await Promise.all(steps.map(endingOf));
  if (isCurrent(run)) progress().settle();
}

async function runStep(
  run: Run,
  step: BootstrapStep,
  awaited: Promise<BootstrapStepStatus> | undefined,
): Promise<BootstrapStepStatus> {
  if ((await awaited) === "failed") {
    report(run, step, "skipped");
    return "skipped";
  }
  report(run, step, "running");
  try {
    await step.run(run.context);
    report(run, step, "done");
    return "done";
  } catch (error) {
    report(run, step, "failed", errorMessageOf(error));
    return "failed";
  }
}

async function finish(run: Run): Promise<void> {
  if (!isCurrent(run)) return;
  if (unfinishedOf(run).length > 0) retries.later(REPEAT, () => void retryBootstrap());
  else retries.forget(REPEAT);
  if (progress().phase === "ready") await writeCompletionMark();
}

function describeSteps(): string {
  return Object.entries(progress().steps)
    .map(([id, { status, required }]) => `${id}=${status}${required ? "*" : ""}`)
    .join(" ");
}
