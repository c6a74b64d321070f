import { useState } from "react";
import { t } from "../../foundation/i18n/translate";
import { openStorePage } from "../../session/device/storePage";

export interface StoreOpening {
  /** Why the last attempt failed, for the user. */
  error: string | undefined;
  /** An empty address stands for the platform's own store page. */
  open(storeUrl: string, onOpened?: () => void): Promise<void>;
}

export function useOpenStore(): StoreOpening {
  const [error, setError] = useState<string>();

  async function open(storeUrl: string, onOpened?: () => void) {
    setError(undefined);
    try {
      await openStorePage(storeUrl || undefined);
      onOpened?.();
    } catch (failure) {
      console.warn("[update] не открылась страница магазина:", failure);
      setError(t("update.openFailed"));
    }
  }

  return { error, open };
}
