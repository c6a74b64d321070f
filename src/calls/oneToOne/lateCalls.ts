import { now as currentTime } from "../../platform/clock";
import { usePendingNavStore } from "../../routes/pendingNavigation";
import { appConfig } from "../../session/config/appConfigStore";
import type { PhoneCallOf } from "../../wire/phone";
import { isLateDiscovery } from "../state/ringTime";
import { markVendorPromptShown, shouldPromptVendorSetup } from "../vendor/vendorSetup";

/** The callers, by call id, of the calls that this device heard of only after they had stopped ringing. */
const lateCallers = new Map<string, string>();

/** True when it is too late to ring. */
export function noteRequestedViaUpdate(
  call: PhoneCallOf<"phoneCallRequested">,
  now = currentTime(),
): boolean {
  const isLate = isLateDiscovery(call.date, appConfig().callRingTimeoutSec, now);
  if (isLate) lateCallers.set(call.id, call.adminId);
  return isLate;
}

/** A late call that rang out shows that no push woke the phone, which its settings may be able to cure. */
export async function noteCallEnded(callId: string, reason: string | undefined): Promise<void> {
  const callerId = lateCallers.get(callId);
  lateCallers.delete(callId);
  if (callerId === undefined || reason !== "missed" || !(await shouldPromptVendorSetup())) return;
  await markVendorPromptShown();
  usePendingNavStore.getState().setTarget({ kind: "missedWake", callerId });
}
