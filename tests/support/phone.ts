import { vi } from "vitest";
import { createSerialQueue } from "../../src/platform/serialQueue";

export interface PhoneOptions<Extra> {
  /** `API_BASE_URL` and the other build values. */
  build?: Record<string, string>;
  /**
   * Imports more of this phone's modules, before the app starts; what it returns becomes part of the phone.
   * Any later import would get the modules of whichever phone was started last.
   */
  load?: () => Promise<Extra>;
}

/** The module registry and the profile's name belong to the process, so phones start one at a time. */
const oneAtATime = createSerialQueue();
const running = new Map<string, () => void>();

async function importSession() {
  return {
    ...(await import("../../src/platform/testing")),
    ...(await import("../../src/foundation/i18n/registerAllBundles")),
    ...(await import("../../src/session/ports")),
    ...(await import("../../src/session/account/accountScope")),
    ...(await import("../../src/session/account/authHooks")),
    ...(await import("../../src/session/account/authStore")),
    ...(await import("../../src/session/account/limitsStore")),
    ...(await import("../../src/session/account/stay")),
    ...(await import("../../src/session/config/appConfigStore")),
    ...(await import("../../src/session/config/configVersion")),
    ...(await import("../../src/session/device/deviceId")),
    ...(await import("../../src/session/device/devicesApi")),
    ...(await import("../../src/session/signIn/authApi")),
    ...(await import("../../src/session/signIn/authResult")),
    ...(await import("../../src/session/transport/apiClient")),
    ...(await import("../../src/session/transport/apiTransport")),
    ...(await import("../../src/session/transport/endpointStore")),
    ...(await import("../../src/session/transport/endpointSwitcher")),
    ...(await import("../../src/session/transport/refreshGate")),
  };
}

/**
 * Starts the app on a phone and restores its session. The same name again is a restart: the app that ran
 * there is killed, and its storage is still there.
 */
export function startPhone<Extra extends object = object>(name: string, options: PhoneOptions<Extra> = {}) {
  return oneAtATime(async () => {
    running.get(name)?.();
    vi.resetModules();
    process.env.PLATFORM_PROFILE = name;

    const app = await importSession();
    for (const [key, value] of Object.entries(options.build ?? {})) app.testPlatform.build.set(key, value);
    app.registerAllBundles();
    const extra = await options.load?.();

    const stops = [
      app.installApiInterceptors(),
      app.installAuthHooks(),
      app.startEndpointSwitcher(),
      app.installConfigVersionTracking(),
    ];
    running.set(name, () => {
      app.testPlatform.kill();
      for (const stop of stops) stop();
    });
    await app.useAuthStore.getState().initialize();

    return Object.assign({ ...app, name, auth: app.useAuthStore.getState }, extra);
  });
}

export type Phone<Extra extends object = object> = Awaited<ReturnType<typeof startPhone<Extra>>>;

/** Kills every app; the phones keep their storage. For `afterEach` or `afterAll`. */
export function stopPhones(): void {
  for (const stop of running.values()) stop();
  running.clear();
}
