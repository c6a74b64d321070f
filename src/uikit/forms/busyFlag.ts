import { useState } from "react";
import { StayOverError } from "../../foundation/errors/stayOverError";

/** Set while a request runs. Everything that shares one flag is inert meanwhile. */
export interface BusyFlag {
  loading: boolean;
  setLoading(loading: boolean): void;
}

export function useBusyFlag(): BusyFlag {
  const [loading, setLoading] = useState(false);
  return { loading, setLoading };
}

/** Holds the flag for as long as `request` runs, and hands its failure to `onFailure`, unless the user has left. */
export async function whileBusy(
  setLoading: BusyFlag["setLoading"],
  request: () => Promise<unknown>,
  onFailure: (error: unknown) => void,
): Promise<void> {
  setLoading(true);
  try {
    await request();
  } catch (error) {
    if (!(error instanceof StayOverError)) onFailure(error);
  } finally {
    setLoading(false);
  }
}
