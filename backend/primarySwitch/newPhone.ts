import type { PhoneMethod, SentCode } from "../../src/wire/phoneCheck";
import type { SwitchConfirmation } from "../../src/wire/primarySwitch";
import { verifyPin } from "../accounts/pin";
import type { Caller } from "../backend";
import { countDeviceChange } from "../core/flood";
import { refuse } from "../core/refusal";
import {
  callStatus,
  checkSmsCode,
  closePhoneChallenge,
  phoneChallengeOf,
  startPhoneChallenge,
} from "../phoneChecks/challenge";
import { vouchingNumber } from "../phoneChecks/numbers";
import { changeRole, completeSwitch, mustWait } from "../sessions/lifecycle";
import {
  announceSwitch,
  countRequest,
  isHandedOver,
  openSwitch,
  type WaitingPhone,
  waitingPhones,
  waitOf,
} from "./requests";
import { phoneMethodsOf } from "./views";

const COMPLETED = { type: "primarySwitchCompleted" } as const;

/** Without an id it is whichever request the caller has open. */
export function ownWait({ account, device }: Caller, switchId?: string): WaitingPhone {
  const waiting = waitOf(account, device);
  return waiting && waiting.request.id === (switchId ?? waiting.request.id)
    ? waiting
    : refuse("PRIMARY_SWITCH_NOT_FOUND");
}

/** The answer that told of it may have been lost, and then the phone confirms again. */
const hasCompleted = ({ session }: Caller) => session.role === "primary";

/** Only the old phone's approval completes a switch whose chats are on their way. */
function confirmableWait(caller: Caller, switchId?: string): WaitingPhone {
  const waiting = ownWait(caller, switchId);
  return isHandedOver(caller.backend, waiting.request) ? refuse("PRIMARY_SWITCH_HANDED_OVER") : waiting;
}

export function requestSwitch({ backend, account, device, session }: Caller): void {
  if (session.role === "linked") refuse("DEVICE_NOT_PRIMARY");
  if (session.role === "primary" || waitOf(account, device)) return;
  if (mustWait(account, device)) {
    // Apart from the sign-ins, or a thief's phone that asks again and again would lock out the owner's new one.
    countRequest(backend, account, `${account.id}:${device.id}`);
    openSwitch(backend, account, device);
  } else {
    changeRole(backend, device, "primary");
  }
}

export function setTransferKey(caller: Caller, switchId: string, publicKey: string): void {
  const { request } = ownWait(caller, switchId);
  if (request.transferKey === publicKey) return;
  countDeviceChange(caller);
  request.transferKey = publicKey;
  announceSwitch(caller.backend, caller.account);
}

export async function confirmByPin(
  caller: Caller,
  switchId: string,
  pin: string,
): Promise<SwitchConfirmation> {
  const uncontestedWait = () => {
    const waiting = confirmableWait(caller, switchId);
    return waitingPhones(caller.account).length > 1 ? refuse("PRIMARY_SWITCH_CONTESTED") : waiting;
  };
  if (hasCompleted(caller)) return COMPLETED;
  uncontestedWait();
  await verifyPin(caller.backend, caller.account, pin, "newcomer");
  // The switch may have been denied or contested while the hash was computed.
  completeSwitch(caller.backend, uncontestedWait(), "confirmed");
  return COMPLETED;
}

export function sendSwitchCode(caller: Caller, method: PhoneMethod): SentCode {
  const { backend, account, device } = caller;
  ownWait(caller);
  const phoneNumber = vouchingNumber(backend, account);
  if (!phoneNumber || !phoneMethodsOf(backend, account).includes(method)) refuse("PHONE_METHOD_UNAVAILABLE");
  const subject = { userId: account.id, deviceId: device.id, phoneNumber };
  return startPhoneChallenge(backend, { ...subject, method, purpose: "primarySwitch" });
}

/** A challenge to a number that the account has given up since then proves nothing. */
function challengeOf(caller: Caller, authHash: string) {
  const challenge = phoneChallengeOf(caller, authHash, "primarySwitch");
  return challenge.phoneNumber === vouchingNumber(caller.backend, caller.account)
    ? challenge
    : refuse("AUTH_HASH_INVALID");
}

function confirmByNumber(caller: Caller, authHash: string): SwitchConfirmation {
  const waiting = confirmableWait(caller);
  closePhoneChallenge(caller.backend, authHash);
  completeSwitch(caller.backend, waiting, "confirmed");
  return COMPLETED;
}

export function confirmBySms(caller: Caller, authHash: string, code: string): SwitchConfirmation {
  if (hasCompleted(caller)) return COMPLETED;
  confirmableWait(caller);
  checkSmsCode(caller.backend, challengeOf(caller, authHash), code);
  return confirmByNumber(caller, authHash);
}

export function awaitedCallStatus(caller: Caller, authHash: string): SwitchConfirmation {
  if (hasCompleted(caller)) return COMPLETED;
  const status = callStatus(caller.backend, challengeOf(caller, authHash));
  // A call that has come meanwhile still counts should the chats not arrive.
  const isHeld = isHandedOver(caller.backend, ownWait(caller).request);
  if (status === "arrived" && !isHeld) return confirmByNumber(caller, authHash);
  return { type: status === "expired" ? "phoneStatusExpired" : "phoneStatusPending" };
}
