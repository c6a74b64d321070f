// An account has one primary phone. This folder hands that role to another: the new phone waits until the user
// has confirmed it, and the old one is asked whether to send its chats over.

import { syncE2eeStatus } from "../../engine/chatEngine";
import { useAuthStore } from "../../session/account/authStore";
import { switchView } from "../../session/account/primarySwitchView";
import { currentStay, readUntilKnown } from "../../session/account/stay";
import { refreshAuthorizationNow } from "../../session/transport/refreshGate";
import type { PrimarySwitchState } from "../../wire/account";
import { useDevicesStore } from "../devices/devicesStore";
import { usePrimarySwitchStore } from "./primarySwitchStore";

/**
 * Reads the switch anew, and moves this phone on when it has become the primary one. It never rejects, and repeats
 * itself: an unread request could not be denied, and would give the account away.
 */
export const refreshPrimarySwitch = readUntilKnown(async () => {
  const isPending = useAuthStore.getState().deviceRole === "pending";
  const { state: before, refresh } = usePrimarySwitchStore.getState();
  const [after] = await Promise.all([refresh(), isPending || refreshDevices()]);
  if (after.type !== "primarySwitchNone") return;

  const hasJustCompleted = switchView(before).kind === "waiting";
  if (isPending) {
    // With nothing read before, the switch may have completed while the app was closed.
    if (hasJustCompleted || before === null) await learnNewRole(after);
  } else if (hasJustCompleted) {
    await syncE2eeStatus().catch((error) => console.warn("[primary] чаты не включились:", error));
  }
}, "[primary] не удалось прочитать заявку на смену основного:");

function refreshDevices(): Promise<void> {
  return useDevicesStore
    .getState()
    .refresh({ silent: true })
    .catch((error) => console.warn("[primary] список устройств не обновился:", error));
}

/** Until this phone has heard that it was let in, its only screen would offer to make it the primary one. */
async function learnNewRole(state: PrimarySwitchState): Promise<void> {
  usePrimarySwitchStore.setState({ state: null });
  await currentStay().within(refreshAuthorizationNow);
  usePrimarySwitchStore.setState({ state });
}
