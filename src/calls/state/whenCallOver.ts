/*
 * Resolves once the store's active call is no longer `callId`, immediately if none or another is
 * active; the subscription ends with the first such change.
 */
import { useCallStore } from "./callStore";

export function whenCallOver(callId: string): Promise<void> {
  const isOver = () => useCallStore.getState().activeCall?.id !== callId;
  return new Promise((resolve) => {
    if (isOver()) return resolve();
    const stop = useCallStore.subscribe(() => {
      if (!isOver()) return;
      stop();
      resolve();
    });
  });
}
