import { useState } from "react";
import { t } from "../../foundation/i18n/translate";
import { openStorePage } from "../../session/device/storePage";

export interface StoreOpening {
  /** Why the last attempt failed, for the user. */
  error: string | undefined;
  open(storeUrl: string, onOpened?: () => void): Promise<void>;
}

/** Tells whether the page has opened. An empty address stands for the platform's own store page. */
export async function tryOpenStore(storeUrl: string): Promise<boolean> {
  try {
    await openStorePage(storeUrl || undefined);
    return true;
  } catch (failure) {
    console.warn("[update] не открылась страница магазина:", failure);
    return false;
  }
}

export function useOpenStore(): StoreOpening {
  const [error, setError] = useState<string>();

  async function open(storeUrl: string, onOpened?: () => void) {
    setError(undefined);
    if (await tryOpenStore(storeUrl)) onOpened?.();
    else setError(t("update.openFailed"));
  }

  return { error, open };
}
