/*
 * Carries out what the primary phone answers to a phone that asks to take its place. An approval
 * finds the waiting request, announces the parcel and then completes the switch. A denial works
 * from the record that closeSwitch leaves behind, so it also reaches a request that has already
 * ended.
 */
import type { PrimarySwitchDenial } from "../../src/wire/primarySwitch";
import type { TransferEnvelope } from "../../src/wire/transfer";
import type { Caller } from "../backend";
import { refuse } from "../core/refusal";
import { findUnexpired } from "../core/time";
import { announceKeys } from "../messaging/keys";
import { requirePrimary } from "../sessions/authenticate";
import { findDevice, isAdmitted } from "../sessions/devices";
import { completeSwitch, revokeSession } from "../sessions/lifecycle";
import { announceParcel } from "../transfers/parcels";
import { beginHandOver, closeSwitch, type WaitingPhone, waitingPhones } from "./requests";

export function askingPhone(caller: Caller, switchId: string): WaitingPhone {
  requirePrimary(caller);
  // The search covers the caller's own account, so an id from another account is refused just like
  // an unknown one.
  const waiting = waitingPhones(caller.account).find(({ request }) => request.id === switchId);
  return waiting ?? refuse("PRIMARY_SWITCH_NOT_FOUND");
}

/** Who asks where to put the history is about to hand the account over. */
export function expectPhone(
  { backend, account }: Caller,
  { device, request }: WaitingPhone,
  size: number,
): void {
  // A repeated call extends the allowance for the new size, whereas the keys below are announced
  // once per request.
  beginHandOver(backend, account, request, size);
  if (request.isExpected) return;
  request.isExpected = true;
  if (device.published) announceKeys(backend, account);
}

export function approveSwitch(caller: Caller, switchId: string, transfer: TransferEnvelope | null): void {
  const waiting = askingPhone(caller, switchId);
  // Comes first, since a transfer that is rejected here must leave the switch open.
  announceParcel(caller.backend, waiting.request.parcel, transfer);
  completeSwitch(caller.backend, waiting, "confirmed");
}

/**
 * The way by which the intruder got in stops working, also when their phone has withdrawn meanwhile. An owner who got no
 * answer asks again, and learns the same.
 */
export function denySwitch(caller: Caller, switchId: string): PrimarySwitchDenial {
  const { backend, account } = caller;
  requirePrimary(caller);
  const waiting = waitingPhones(account).find(({ request }) => request.id === switchId);
  // Writes the record that the next line reads, so a request still open and one withdrawn earlier
  // take the same path from there.
  if (waiting) closeSwitch(backend, account, waiting.device);
  const ended = findUnexpired(backend.state.endedSwitches, switchId, backend.now());
  const device = ended && findDevice(backend, ended);
  if (!ended || device?.userId !== account.id || isAdmitted(device)) refuse("PRIMARY_SWITCH_NOT_FOUND");

  const { entry, signedInAt } = ended;
  const denial = { type: "primarySwitchDenied", entry } as const;
  // A repeated denial stops here, or it could void a password set since the first one.
  if (ended.isDenied) return denial;
  ended.isDenied = true;
  // A password is voided only if the session began no earlier than its last replacement: with a
  // sign-in at 1000 and a replacement at 2000, the new password stays in force.
  if (entry.type === "entryExternal")
    account.disabledProviders = new Set(account.disabledProviders).add(entry.provider);
  else if (signedInAt >= (account.passwordReplacedAt ?? 0)) account.isPasswordRevoked = true;
  revokeSession(backend, device, "denied");
  return denial;
}
