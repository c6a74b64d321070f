import { currentAppState, onAppState } from "./internal/appState";
import { callRecords } from "./internal/callRecords";
import { isNode } from "./internal/runtime";

/** Keeps the display on until the returned function is called. */
export function keepAwake(): () => void {
  let lock: Promise<WakeLockSentinel | undefined> | undefined;
  const take = () => {
    if (isNode || currentAppState() !== "active") return;
    // A device that saves power refuses, and then only dims as it always does.
    lock = navigator.wakeLock?.request("screen").catch(() => undefined);
  };
  // The browser lets go of the lock whenever the page is hidden.
  const returns = onAppState(take);
  take();
  callRecords.wakeLocks += 1;
  return () => {
    callRecords.wakeLocks -= 1;
    returns.remove();
    void lock?.then((held) => held?.release());
  };
}
