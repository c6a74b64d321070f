/*
 * Turns the waiting requests of an account into the state that one of its devices may see. The
 * caller's role selects the request, and the rest of the answer says which ways of confirming are
 * open at present.
 */
import type { PrimarySwitchState, SwitchDevice } from "../../src/wire/account";
import type { PhoneMethod } from "../../src/wire/phoneCheck";
import { currentPin } from "../accounts/pin";
import type { Backend, Caller } from "../backend";
import { iso } from "../core/time";
import { offeredPhoneMethods, vouchingNumber } from "../phoneChecks/numbers";
import { primaryOf } from "../sessions/devices";
import type { Account, Device } from "../state/account";
import { isHandedOver, waitingPhones, waitOf } from "./requests";

/**
 * Without a number that vouches for the account, no phone method is offered.
 */
export const phoneMethodsOf = (backend: Backend, account: Account): PhoneMethod[] =>
  vouchingNumber(backend, account) ? offeredPhoneMethods(backend) : [];

function describe(device: Device | undefined): SwitchDevice | null {
  const registration = device?.session?.registration;
  return registration ? { platform: registration.platform, deviceName: registration.deviceName } : null;
}

/** A waiting phone sees its own request, the primary one the oldest, and a linked device none. */
export function switchSeenBy({ backend, account, device, session }: Caller): PrimarySwitchState {
  const all = waitingPhones(account);
  const waiting = session.role === "primary" ? all[0] : waitOf(account, device);
  if (!waiting) return { type: "primarySwitchNone" };

  const { request } = waiting;
  // May be missing once the old phone has signed out, and the old device is then given as null.
  const primary = primaryOf(account);
  // While two phones wait, neither may use the PIN, even if the account has one. The phone methods
  // remain on offer.
  const contested = all.length > 1;
  return {
    type: "primarySwitchPending",
    switchId: request.id,
    isNewDevice: session.role !== "primary",
    transferKey: request.transferKey ?? null,
    newDevice: describe(waiting.device),
    oldDevice: describe(primary),
    createdAt: iso(request.createdAt),
    autoCompleteAt: iso(request.autoCompleteAt),
    contested,
    phoneMethods: phoneMethodsOf(backend, account),
    pinAvailable: !contested && currentPin(backend, account) !== undefined,
    isHandedOver: isHandedOver(backend, request),
  };
}
