import { createAccountStore } from "../session/account/accountStore";

export type PendingNavTarget =
  | { kind: "chat"; conversationId: string; title?: string }
  | { kind: "calls" }
  | { kind: "serviceChat" }
  /** A call was missed because the phone slept. */
  | { kind: "missedWake"; callerId: string }
  | { kind: "sharePicker" }
  | { kind: "userByName"; userName: string };

interface PendingNavState {
  target: PendingNavTarget | undefined;
  /** There is no queue: a new target replaces one that is still waiting. */
  setTarget(target: PendingNavTarget): void;
  clear(): void;
}

/**
 * Code without a screen never navigates. A tapped notification, a link or a share leaves its target here,
 * and the root navigator goes there as soon as the main screens show.
 */
export const usePendingNavStore = createAccountStore<PendingNavState>((set) => ({
  target: undefined,
  setTarget: (target) => set({ target }),
  clear: () => set({ target: undefined }),
}));
