import { quietly } from "../../foundation/async/quietly";
import { isRecord } from "../../foundation/json";
import type { AccountLimits } from "../../wire/account";
import { type ApiTransport, apiTransport } from "../transport/apiTransport";
import { createAccountStore } from "./accountStore";
import { accountItem, keepForAccount } from "./keepForAccount";
import { currentStay } from "./stay";

export function createLimitsApi({ get }: ApiTransport) {
  return { getLimits: async () => (await get("/api/account.getLimits")).data };
}

export const limitsApi = createLimitsApi(apiTransport);

const parseLimits = (stored: unknown): Partial<AccountLimits> | null => (isRecord(stored) ? stored : null);

interface LimitsState {
  /** The limits are kept as the server sent them, now or in an earlier run; each reader has its own fallback. */
  limits: Partial<AccountLimits> | null;
  /** The server has announced a newer configuration since the last refresh, or that has failed. */
  stale: boolean;
  hydrate(): Promise<unknown>;
  refresh(): Promise<void>;
  markStale(): void;
  refreshIfStale(): Promise<void>;
}

export const useLimitsStore = createAccountStore<LimitsState>((set, get) => {
  const kept = keepForAccount(accountItem("account.limits"), parseLimits, (limits) => set({ limits }));
  return {
    limits: null,
    stale: false,
    hydrate: () => quietly(kept().read()),
    async refresh() {
      const stay = currentStay();
      try {
        const limits = await limitsApi.getLimits();
        set({ stale: false });
        void kept().change(() => limits);
      } catch (error) {
        console.warn("[limits] account.getLimits не удался:", error);
        if (!stay.isOver) get().markStale();
      }
    },
    markStale: () => set({ stale: true }),
    async refreshIfStale() {
      if (get().stale) await get().refresh();
    },
  };
});
