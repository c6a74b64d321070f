import { isRecord } from "../../foundation/json";
import type { AccountLimits } from "../../wire/account";
import { type ApiTransport, apiTransport } from "../transport/apiTransport";
import { getAccountItem, setAccountItem } from "./accountScope";
import { createAccountStore } from "./accountStore";
import { currentStay } from "./stay";

export function createLimitsApi({ get }: ApiTransport) {
  return { getLimits: async () => (await get("/api/account.getLimits")).data };
}

export const limitsApi = createLimitsApi(apiTransport);

interface LimitsState {
  /** The limits are kept as the server sent them, now or in an earlier run; each reader has its own fallback. */
  limits: Partial<AccountLimits> | null;
  /** The server has announced a newer configuration since the last refresh, or that has failed. */
  stale: boolean;
  hydrate(): Promise<void>;
  refresh(): Promise<void>;
  markStale(): void;
  refreshIfStale(): Promise<void>;
}

export const useLimitsStore = createAccountStore<LimitsState>((set, get) => ({
  limits: null,
  stale: false,
  async hydrate() {
    try {
      const text = await currentStay().within(getAccountItem("account.limits"));
      const stored: unknown = JSON.parse(text ?? "null");
      if (isRecord(stored) && !get().limits) set({ limits: stored });
    } catch (error) {
      console.warn("[limits] не удалось прочитать сохранённый снимок:", error);
    }
  },
  async refresh() {
    const stay = currentStay();
    try {
      const limits = await limitsApi.getLimits();
      set({ limits, stale: false });
      await setAccountItem("account.limits", JSON.stringify(limits));
    } catch (error) {
      console.warn("[limits] account.getLimits не удался:", error);
      if (!stay.isOver) get().markStale();
    }
  },
  markStale: () => set({ stale: true }),
  async refreshIfStale() {
    if (get().stale) await get().refresh();
  },
}));
