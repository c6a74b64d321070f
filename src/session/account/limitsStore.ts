import { isRecord } from "../../foundation/json";
import { create } from "../../platform/store";
import type { AccountLimits } from "../../wire/account";
import { type ApiTransport, apiTransport } from "../transport/apiTransport";
import { getAccountItem, setAccountItem } from "./accountScope";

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
  /** The stored snapshot stays, for the next sign-in of the same account. */
  clear(): void;
}

/**
 * Clears are counted so that an answer requested before a sign-out does not become the limits of the next
 * account.
 */
let clears = 0;

export const useLimitsStore = create<LimitsState>()((set, get) => ({
  limits: null,
  stale: false,
  async hydrate() {
    const clearsAtStart = clears;
    try {
      const stored: unknown = JSON.parse((await getAccountItem("account.limits")) ?? "null");
      if (isRecord(stored) && !get().limits && clears === clearsAtStart) set({ limits: stored });
    } catch (error) {
      console.warn("[limits] не удалось прочитать сохранённый снимок:", error);
    }
  },
  async refresh() {
    const clearsAtStart = clears;
    try {
      const limits = await limitsApi.getLimits();
      if (clears !== clearsAtStart) return;
      set({ limits, stale: false });
      await setAccountItem("account.limits", JSON.stringify(limits));
    } catch (error) {
      console.warn("[limits] account.getLimits не удался:", error);
      if (clears === clearsAtStart) get().markStale();
    }
  },
  markStale: () => set({ stale: true }),
  async refreshIfStale() {
    if (get().stale) await get().refresh();
  },
  clear() {
    clears += 1;
    set({ limits: null, stale: false });
  },
}));
