import { ApiErrorCode, httpErrorCode } from "../../foundation/errors/errorBody";
import type { E2eeStatus } from "../../wire/e2ee";
import type { ProtocolContext } from "./context";
import type { ProtocolE2ee } from "./deps";

/** Makes this device's keys agree with those that the server has for it. Never fails. */
export async function syncE2eeStatus({ e2ee, sink }: ProtocolContext): Promise<void> {
  try {
    const status = await statusWithKeys(e2ee);
    if (status === "not-primary") return sink.e2eeState("pending-switch");
    sink.e2eeState(status.enabled ? "this-device" : "disabled");
    await e2ee.topUpOneTimeKeysIfNeeded(status);
  } catch (error) {
    console.warn("[chat] не удалось синхронизировать статус E2EE:", error);
  }
}

async function statusWithKeys(e2ee: ProtocolE2ee): Promise<E2eeStatus | "not-primary"> {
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
