import { AppState, type AppStateStatus } from "../../foundation/trackedToolkit";
import { now } from "../../platform/clock";
import { DeviceLock } from "../../platform/deviceLock";

/** A confirmation survives a stay in the background that is shorter than this. */
export const LOCK_BACKGROUND_GRACE_MS = 60_000;

export const dropsConfirmation = (state: AppStateStatus) => state === "background";

export function shouldPrompt({ available, confirmed }: { available: boolean; confirmed: boolean }): boolean {
  return available && !confirmed;
}

/** Remembers that the owner has passed the device's lock, so that they are not asked again at every screen. */
export function createDeviceLockSession(clock = now) {
  let confirmed = false;
  let leftAt: number | undefined;

  function settle(isConfirmed: boolean): void {
    confirmed = isConfirmed;
    leftAt = undefined;
  }

  return {
    isConfirmed: () => confirmed,
    confirm: () => settle(true),
    reset: () => settle(false),
    onAppState(state: AppStateStatus): void {
      if (dropsConfirmation(state)) leftAt ??= clock();
      if (state === "active" && leftAt !== undefined) {
        settle(confirmed && clock() - leftAt < LOCK_BACKGROUND_GRACE_MS);
      }
    },
  };
}

export const deviceLockSession = createDeviceLockSession();

/** It starts before any screen, so that a screen that hears of the app's return finds the confirmation lapsed. */
export function startDeviceLock(): () => void {
  const subscription = AppState.addEventListener("change", deviceLockSession.onAppState);
  return () => subscription.remove();
}

export async function isDeviceLockAvailable(): Promise<boolean> {
  return (await DeviceLock.get()?.isAvailable().catch(warn)) === true;
}

export async function confirmWithDeviceLock(reason: string): Promise<boolean> {
  return (await DeviceLock.get()?.authenticate(reason).catch(warn)) === true;
}

function warn(error: unknown): void {
  console.warn("[security] блокировка устройства не ответила:", error);
}
