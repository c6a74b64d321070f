import type { PrimarySwitchDenial } from "../../src/wire/primarySwitch";
import type { TransferEnvelope } from "../../src/wire/transfer";
import type { Caller } from "../backend";
import { refuse } from "../core/refusal";
import { announceKeys } from "../messaging/keys";
import { requirePrimary } from "../sessions/authenticate";
import { completeSwitch, revokeSession } from "../sessions/lifecycle";
import { announceParcel } from "../transfers/parcels";
import { beginHandOver, type WaitingPhone, waitingPhones } from "./requests";

export function askingPhone(caller: Caller, switchId: string): WaitingPhone {
  requirePrimary(caller);
  const waiting = waitingPhones(caller.account).find(({ request }) => request.id === switchId);
  return waiting ?? refuse("PRIMARY_SWITCH_NOT_FOUND");
}

/** Who asks where to put the history is about to hand the account over. */
export function expectPhone(
  { backend, account }: Caller,
  { device, request }: WaitingPhone,
  size: number,
): void {
  beginHandOver(backend, account, request, size);
  if (request.isExpected) return;
  request.isExpected = true;
  if (device.published) announceKeys(backend, account);
}

export function approveSwitch(caller: Caller, switchId: string, transfer: TransferEnvelope | null): void {
  const waiting = askingPhone(caller, switchId);
  announceParcel(caller.backend, waiting.request.parcel, transfer);
  completeSwitch(caller.backend, waiting, "confirmed");
}

/** The way by which the intruder got in stops working. An owner who got no answer asks again, and learns the same. */
export function denySwitch(caller: Caller, switchId: string): PrimarySwitchDenial {
  const { backend, account } = caller;
  requirePrimary(caller);
  if (account.latestDenial?.switchId === switchId)
    return { type: "primarySwitchDenied", entry: account.latestDenial.entry };
  const { device } = askingPhone(caller, switchId);
  const entry = device.session?.entry ?? { type: "entryPassword" };
  if (entry.type === "entryExternal")
    account.disabledProviders = new Set(account.disabledProviders).add(entry.provider);
  else account.isPasswordRevoked = true;
  account.latestDenial = { switchId, entry };
  revokeSession(backend, device, "denied");
  return { type: "primarySwitchDenied", entry };
}
