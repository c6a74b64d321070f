import type { DeviceRole } from "../../wire/records";

/** The API client reports through these hooks to the stores that are built on it, which it cannot import. */
interface ApiHooks {
  /** The server ended the session; `reason` is its own word for why. */
  authFailure: ((reason?: string) => void) | null;
  deviceRole: ((role: DeviceRole) => void) | null;
  afterRefresh: (() => void) | null;
  configVersion: ((headerValue: unknown) => void) | null;
}

export const apiHooks: ApiHooks = {
  authFailure: null,
  deviceRole: null,
  afterRefresh: null,
  configVersion: null,
};

export function setAuthFailureHandler(handler: ApiHooks["authFailure"]): void {
  apiHooks.authFailure = handler;
}

export function setDeviceRoleHandler(handler: ApiHooks["deviceRole"]): void {
  apiHooks.deviceRole = handler;
}

export function setAfterRefreshHandler(handler: ApiHooks["afterRefresh"]): void {
  apiHooks.afterRefresh = handler;
}

export function setConfigVersionObserver(observer: ApiHooks["configVersion"]): void {
  apiHooks.configVersion = observer;
}
