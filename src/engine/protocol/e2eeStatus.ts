import { ApiErrorCode, httpErrorCode } from "../../foundation/errors/errorBody";
import type { E2eeStatus } from "../../wire/e2ee";
import type { Period } from "./period";

const STATUS_RETRY = "e2eeStatus";

/** Makes the keys that the server has for this device agree with its own, and publishes them if there are none. */
export async function publishKeys({ e2ee }: Period): Promise<E2eeStatus | "not-primary"> {
  const status = await e2ee.fetchStatus();
  if (status.enabled) return (await e2ee.repairMissingLocalKeys(status)) ? e2ee.fetchStatus() : status;
  try {
    await e2ee.activateThisDevice();
  } catch (error) {
    if (httpErrorCode(error) === ApiErrorCode.E2eeNotPrimary) return "not-primary";
    throw error;
  }
  console.log("[chat] E2EE активирован автоматически");
  return e2ee.fetchStatus();
}

/** Never fails, and repeats what did. */
export async function syncE2eeStatus(
  period: Period,
  publish: () => ReturnType<typeof publishKeys>,
): Promise<void> {
  const { e2ee, sink, retries } = period;
  try {
    const status = await publish();
    if (status === "not-primary") return sink.e2eeState("pending-switch");
    sink.e2eeState(status.enabled ? "this-device" : "disabled");
    await e2ee.topUpOneTimeKeysIfNeeded(status);
    retries.forget(STATUS_RETRY);
  } catch (error) {
    console.warn("[chat] не удалось синхронизировать статус E2EE:", error);
    if (!period.isOver()) retries.later(STATUS_RETRY, () => void syncE2eeStatus(period, publish));
  }
}
