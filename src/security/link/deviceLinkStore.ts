// This folder links a tablet to an account. The tablet shows a code, the primary phone approves it, and then
// sends the history over.

import { createAccountStore } from "../../session/account/accountStore";
import type { BackupProgress } from "../backup/progress";
import type { WaitingTablet } from "./waitingTablet";

/** The tablet is linked, but has no history yet. */
export interface HistoryFailed extends WaitingTablet {
  kind: "historyFailed";
  reason: "noKeys" | "send";
}

export type LinkPhoneStage =
  | { kind: "idle" | "waitingDevice" | "sending" | "done" }
  | { kind: "failed"; message: string }
  | HistoryFailed;

/** It is overdue when the phone has not sent it for long. */
export type IncomingHistory = "idle" | "waiting" | "overdue" | "importing";

interface DeviceLinkStore {
  phoneStage: LinkPhoneStage;
  incoming: IncomingHistory;
  /** It serves the phone's send and the tablet's import: a device plays one side at a time. */
  progress: BackupProgress | null;

  setPhoneStage(stage: LinkPhoneStage): void;
  setIncoming(incoming: IncomingHistory): void;
  setProgress(progress: BackupProgress | null): void;
  reset(): void;
}

const IDLE = { phoneStage: { kind: "idle" }, incoming: "idle", progress: null } as const;

export const useDeviceLinkStore = createAccountStore<DeviceLinkStore>((set) => ({
  ...IDLE,
  setPhoneStage: (phoneStage) => set({ phoneStage }),
  setIncoming: (incoming) => set({ incoming }),
  setProgress: (progress) => set({ progress }),
  reset: () => set(IDLE),
}));

export const isLinkUnderWay = ({ kind }: LinkPhoneStage) => kind === "waitingDevice" || kind === "sending";
