/*
 * Tells the server which push token reaches this device, and repeats that when the token changes.
 * A registration needs a session, then takes the device id and the resolved token, and goes out
 * through devicesApi. One gate for the whole module lets simultaneous callers share a job and
 * holds the key of the last registration that succeeded, so an equal one is skipped.
 * keepPushRegistered adds retries and starts over at each token renewal.
 */
import { untilDone } from "../../foundation/async/retries";
import type { Stop } from "../../foundation/async/stop";
import { getStatus } from "../../foundation/errors/apiError";
import { errorBodyOf } from "../../foundation/errors/errorBody";
import { errorMessageOf } from "../../foundation/errors/errorMessage";
import { os } from "../../platform/device";
import { Messaging } from "../../platform/push";
import type { DeviceRegistration } from "../../wire/account";
import { getAppVersionName } from "../device/appBuild";
import { deviceTitleForServer, resolveSessionDeviceId } from "../device/deviceId";
import { devicesApi } from "../device/devicesApi";
import { readAccessToken } from "../transport/tokenStorage";
import { type PushResolution, resolvePushRegistration } from "./pushToken";
import { PushRegistrationGate } from "./registrationGate";

const gate = new PushRegistrationGate();

/**
 * Either push or pushDiagnostics is filled, not both; an empty token counts as none.
 */
function buildRegistration(deviceId: string, resolution: PushResolution): DeviceRegistration {
  const { provider, pushToken, diagnostics } = resolution;
  return {
    deviceId,
    push: pushToken ? { type: provider === "Hms" ? "pushHms" : "pushFcm", token: pushToken } : null,
    voipPushToken: null,
    platform: os === "ios" ? "Ios" : "Android",
    deviceName: deviceTitleForServer(),
    appVersion: getAppVersionName(),
    pushDiagnostics: pushToken ? null : diagnostics,
  };
}

/**
 * Sorting by field name makes the key depend on the values and not on the order in which the
 * object was built: { b: 1, a: 2 } gives [["a",2],["b",1]].
 */
function registrationKey(registration: DeviceRegistration): string {
  return JSON.stringify(Object.entries(registration).sort(([a], [b]) => (a < b ? -1 : 1)));
}

async function send(registration: DeviceRegistration, { provider }: PushResolution): Promise<void> {
  try {
    await devicesApi.updateMe(registration);
    console.log(`[call] upsert push OK: provider=${provider} deviceId=${registration.deviceId.slice(0, 8)}…`);
  } catch (error) {
    console.warn(
      `[call] upsert push FAILED status=${getStatus(error) ?? "—"} provider=${provider}`,
      errorBodyOf(error) ?? errorMessageOf(error),
    );
    // The error has to go on: it keeps the caller from marking the key as sent and lets
    // keepPushRegistered try again.
    throw error;
  }
}

async function upsertPushRegistrationOnce(markSent: (key: string) => void): Promise<void> {
  // Checked first, so that without a session neither a device id nor a push token is asked for.
  // This counts as success, so it is not retried.
  if (!(await readAccessToken())) return console.log("[call] upsert push пропущен: активной сессии нет");
  const deviceId = await resolveSessionDeviceId();
  const resolution = await resolvePushRegistration();
  const registration = buildRegistration(deviceId, resolution);

  if (!registration.push) {
    console.warn(
      "[call] push-токен не получен — на это устройство ЗВОНИТЬ НЕЛЬЗЯ " +
        `(сервер ответит «собеседник недоступен»). Диагностика: ${resolution.diagnostics}`,
    );
    // Leaves before the gate is asked or marked, so a registration without a token is sent on
    // every run.
    return send(registration, resolution);
  }
  const key = registrationKey(registration);
  if (!gate.shouldSend(key))
    return console.log("[call] upsert push пропущен: та же регистрация уже отправлена");
  await send(registration, resolution);
  // Only after the server has accepted it; marked any earlier, a failed registration would be
  // skipped by its own retry.
  markSent(key);
}

/** Tells the server how to wake this device, unless it has been told the same already. */
export function upsertPushRegistration(): Promise<void> {
  return gate.run(upsertPushRegistrationOnce);
}

/** A registration that is under way may belong to the previous session or token, so a new one is made after it. */
export async function registerAnew(): Promise<void> {
  await gate.whenIdle();
  await upsertPushRegistration();
}

/**
 * No call reaches a hidden app whose token the server does not know, so the server is told of each until it has
 * answered.
 */
export function keepPushRegistered(permissionAsked: Promise<void>): Stop {
  const register = () =>
    untilDone(() => permissionAsked.then(registerAnew), "upsertPushRegistration failed:");
  let stopRegistering = register();
  const stopFollowing = Messaging.onTokenRefresh(() => {
    // The loop for the former token ends before the next one starts, so two do not run side by
    // side.
    stopRegistering();
    stopRegistering = register();
  });
  return () => {
    stopFollowing();
    // Read at the time of stopping, so this ends the loop of the latest renewal and not just the
    // first one.
    stopRegistering();
  };
}

/**
 * The next job sends even an unchanged registration.
 */
export function resetPushRegistration(): void {
  gate.reset();
}
