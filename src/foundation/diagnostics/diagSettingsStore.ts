import { getItem } from "../../platform/keyValueStore";
import { create } from "../../platform/store";
import { DIAG_ENABLED_STORAGE_KEY, setDiagLogEnabled } from "./diagLog";

interface DiagSettingsState {
  enabled: boolean;
  hydrate(): Promise<void>;
  setEnabled(enabled: boolean): Promise<void>;
}

/** Mirrors the log's switch for the screens. It belongs to the device, so it survives sign-out. */
export const useDiagSettingsStore = create<DiagSettingsState>()((set) => ({
  enabled: false,
  async hydrate() {
    try {
      const stored = await getItem(DIAG_ENABLED_STORAGE_KEY);
      if (stored === "true" || stored === "false") set({ enabled: stored === "true" });
    } catch (error) {
      console.warn("[diag] не удалось прочитать настройку enabled:", error);
    }
  },
  async setEnabled(enabled) {
    set({ enabled });
    setDiagLogEnabled(enabled);
  },
}));
