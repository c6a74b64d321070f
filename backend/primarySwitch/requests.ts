// A phone that signs in beside a primary one waits, until the user confirms it or a day has passed. This folder
// keeps those requests, and the ways in which they end.

import { randomUUID } from "node:crypto";
import type { Backend } from "../backend";
import { countTry } from "../core/flood";
import { DAY_MS, MINUTE_MS, SECOND_MS } from "../core/time";
import { pushToDevice } from "../push/pushes";
import { addressOf, devicesWithRole, primaryOf } from "../sessions/devices";
import type { Account, Device } from "../state/account";
import type { SwitchRequest } from "../state/moreDevices";
import { appendUpdate } from "../updates/log";

const SWITCH_WAIT_MS = DAY_MS;
const DENIABLE_AFTER_END_MS = DAY_MS;
/** The old phone may be silent for this long while it prepares its history. */
const PREPARATION_MS = 5 * MINUTE_MS;
/** A phone that uploads fewer bytes in a second counts as gone. */
const SLOWEST_UPLOAD = 64 * 1024;

export interface WaitingPhone {
  device: Device;
  request: SwitchRequest;
}

/** The one that has waited longest comes first. Two or more contest each other. */
export function waitingPhones(account: Account): WaitingPhone[] {
  return devicesWithRole(account, "pending")
    .flatMap((device) => {
      const request = device.switchRequest;
      return request && !request.isGranted ? [{ device, request }] : [];
    })
    .sort((a, b) => a.request.createdAt - b.request.createdAt);
}

export const waitOf = (account: Account, device: Device): WaitingPhone | undefined =>
  waitingPhones(account).find((waiting) => waiting.device.id === device.id);

export function announceSwitch(backend: Backend, account: Account): void {
  appendUpdate(backend, account, { type: "updatePrimarySwitch" });
}

export function restartWaits(backend: Backend, account: Account, waiting = waitingPhones(account)): void {
  for (const { request } of waiting) request.autoCompleteAt = backend.now() + SWITCH_WAIT_MS;
}

/**
 * Must be called before a phone asks. Whoever is refused knows the password and may be the owner, so nobody gets the
 * account by waiting until the owner may ask again.
 */
export function countRequest(backend: Backend, account: Account, whose: string): void {
  restartWaits(backend, account);
  countTry(backend, "switch", whose);
}

export function openSwitch(backend: Backend, account: Account, device: Device): void {
  const [id, now] = [randomUUID(), backend.now()] as const;
  device.switchRequest = { id, createdAt: now, autoCompleteAt: now + SWITCH_WAIT_MS, parcel: {} };
  announceSwitch(backend, account);
  const primary = primaryOf(account);
  if (primary) pushToDevice(backend, primary, { type: "primary_switch", switchId: id });
}

/** Another confirmation would now leave the chats behind. */
export const isHandedOver = ({ now }: Backend, { handedOverUntil = 0 }: SwitchRequest): boolean =>
  handedOverUntil > now();

export function beginHandOver(
  backend: Backend,
  account: Account,
  request: SwitchRequest,
  size: number,
): void {
  const wasKnown = isHandedOver(backend, request);
  request.handedOverUntil = backend.now() + PREPARATION_MS + (size / SLOWEST_UPLOAD) * SECOND_MS;
  if (!wasKnown) announceSwitch(backend, account);
}

export function endHandOver(backend: Backend, account: Account, request: SwitchRequest): void {
  request.handedOverUntil = undefined;
  announceSwitch(backend, account);
}

/** A rival's wait begins anew, or an owner who steps back for a moment would hand the account to an intruder. */
export function closeSwitch(backend: Backend, account: Account, device: Device): void {
  const waiting = waitOf(account, device);
  if (!waiting || !device.session) return;
  const { entry = { type: "entryPassword" }, createdAt: signedInAt } = device.session;
  backend.state.endedSwitches.set(waiting.request.id, {
    ...addressOf(device),
    entry,
    signedInAt,
    expiresAt: backend.now() + DENIABLE_AFTER_END_MS,
  });
  device.switchRequest = undefined;
  restartWaits(backend, account);
  announceSwitch(backend, account);
}
