// An account has one primary phone. This folder hands that role to another: the new phone waits until the user
// has confirmed it, and the old one is asked whether to send its chats over.

import { syncE2eeStatus } from "../../engine/chatEngine";
import { createRetries } from "../../foundation/async/retries";
import { useAuthStore } from "../../session/account/authStore";
import { switchView } from "../../session/account/primarySwitchView";
import { currentStay } from "../../session/account/stay";
import { refreshAuthorizationNow } from "../../session/transport/refreshGate";
import { useDevicesStore } from "../devices/devicesStore";
import { usePrimarySwitchStore } from "./primarySwitchStore";

const NEW_ROLE = "role";
const retries = createRetries();

/** Reads the switch anew, and moves this phone on when it has become the primary one. It never rejects. */
export async function refreshPrimarySwitch(): Promise<void> {
  const isPending = useAuthStore.getState().deviceRole === "pending";
  const { state: before, refresh } = usePrimarySwitchStore.getState();
  const [after] = await Promise.all([refresh(), isPending || refreshDevices()]);
  if (after?.type !== "primarySwitchNone") return;

  const hasJustCompleted = switchView(before).kind === "waiting";
  if (isPending) {
    // With nothing read before, the switch may have completed while the app was closed.
    if (hasJustCompleted || before === null) await learnNewRole();
  } else if (hasJustCompleted) {
    await syncE2eeStatus().catch((error) => console.warn("[primary] чаты не включились:", error));
  }
}

function refreshDevices(): Promise<void> {
  return useDevicesStore
    .getState()
    .refresh({ silent: true })
    .catch((error) => console.warn("[primary] список устройств не обновился:", error));
}

/** Until this phone has heard that it was let in, it has no screen but the one on which it waits. */
async function learnNewRole(stay = currentStay()): Promise<void> {
  if (stay.isOver) return;
  try {
    await refreshAuthorizationNow();
    retries.forget(NEW_ROLE);
  } catch (error) {
    console.warn(
      "[primary] рефреш после смены основного не удался:",
      error instanceof Error ? error.message : error,
    );
    retries.later(NEW_ROLE, () => void learnNewRole(stay));
  }
}
