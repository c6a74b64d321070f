/*
 * Holds the progress of one run of named steps and derives from them the phase of the whole.
 * `begin` lays out the steps, `markStep` records reports, and `settle` turns these into a phase. A
 * report alone leaves the phase as it was, so `settle` has to follow it.
 */
import { createAccountStore } from "./accountStore";

export type BootstrapPhase = "idle" | "running" | "failed" | "ready";
export type BootstrapStepStatus = "pending" | "running" | "done" | "failed" | "skipped";

export interface BootstrapStepState {
  status: BootstrapStepStatus;
  required: boolean;
  error?: string;
}

interface BootstrapProgress {
  ownerId: string | null;
  phase: BootstrapPhase;
  steps: Record<string, BootstrapStepState>;
  /** The run takes longer than expected. */
  stalled: boolean;
}

interface BootstrapState extends BootstrapProgress {
  begin(ownerId: string, steps: readonly { id: string; required: boolean }[]): void;
  markStep(id: string, status: BootstrapStepStatus, error?: string): void;
  settle(): void;
  markStalled(): void;
  /** The user goes on without waiting. */
  dismiss(): void;
}

/**
 * Failure is looked for first, so one failed required step decides even while others run. Optional
 * steps have no say, and a plan without required steps is ready at once.
 */
function phaseOf(steps: BootstrapProgress["steps"]): BootstrapPhase {
  const required = Object.values(steps).filter((step) => step.required);
  if (required.some(({ status }) => status === "failed")) return "failed";
  return required.every(({ status }) => status === "done" || status === "skipped") ? "ready" : "running";
}

/** The progress of the steps that follow a fresh sign-in. */
export const useBootstrapStore = createAccountStore<BootstrapState>((set, get) => ({
  ownerId: null,
  phase: "idle",
  steps: {},
  stalled: false,
  begin(ownerId, planned) {
    const steps: BootstrapProgress["steps"] = {};
    for (const { id, required } of planned) steps[id] = { status: "pending", required };
    set({ ownerId, phase: "running", steps, stalled: false });
  },
  markStep(id, status, error) {
    const { steps } = get();
    const step = steps[id];
    // Ids outside the plan are ignored. The error is replaced with each report, so a retry
    // reported without one clears the old text.
    if (step) set({ steps: { ...steps, [id]: { status, required: step.required, error } } });
  },
  settle() {
    // A failed run may still settle, which lets a successful repeat of its steps make it ready.
    // Idle and ready runs stay as they are.
    if (get().phase !== "running" && get().phase !== "failed") return;
    const phase = phaseOf(get().steps);
    // While a failed run is repeated, the user can still go on without it.
    if (phase !== "running") set(phase === "ready" ? { phase, stalled: false } : { phase });
  },
  markStalled() {
    if (get().phase === "running") set({ stalled: true });
  },
  dismiss: () => set({ phase: "ready", stalled: false }),
}));
