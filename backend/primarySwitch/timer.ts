/*
 * Completes a switch by the mere passing of time. It concerns an account with exactly one waiting
 * phone, and the result is marked as unconfirmed because nobody proved anything.
 */
import type { Backend } from "../backend";
import { completeSwitch } from "../sessions/lifecycle";
import type { Account } from "../state/account";
import { isHandedOver, type WaitingPhone, waitingPhones } from "./requests";

/** Waiting decides nothing between phones that contest each other. */
export function loneWaitingPhone(account: Account): WaitingPhone | undefined {
  const [first, rival] = waitingPhones(account);
  return rival ? undefined : first;
}

export function endSwitchWait(backend: Backend, account: Account): void {
  const waiting = loneWaitingPhone(account);
  if (waiting) completeSwitch(backend, waiting, "unconfirmed");
}

export function completeDueSwitch(backend: Backend, account: Account): void {
  const request = loneWaitingPhone(account)?.request;
  // A wait that ends this very millisecond is due. A running hand-over postpones completion until
  // a later check.
  if (request && request.autoCompleteAt <= backend.now() && !isHandedOver(backend, request))
    endSwitchWait(backend, account);
}
