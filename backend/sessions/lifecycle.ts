import { randomUUID } from "node:crypto";
import type { DeviceRegistration } from "../../src/wire/account";
import type { Authorization } from "../../src/wire/auth";
import type { SignInEntry } from "../../src/wire/primarySwitch";
import type { DeviceRole } from "../../src/wire/records";
import { accountOf, requireNoBan } from "../accounts/accounts";
import { ownFullUser } from "../accounts/cards";
import { announcePeerSecurity } from "../accounts/peerSecurity";
import type { Backend, Caller } from "../backend";
import { hangUpFor } from "../calls/directCalls";
import { countDeviceChange, hasTryLeft, newsCountOf } from "../core/flood";
import { refuse } from "../core/refusal";
import { announceKeys } from "../messaging/keys";
import { passOnQueue } from "../messaging/queue";
import { forgetUndelivered } from "../messaging/repeats";
import {
  announceSwitch,
  closeSwitch,
  countRequest,
  openSwitch,
  type WaitingPhone,
  waitingPhones,
  waitOf,
} from "../primarySwitch/requests";
import { claimPushToken, pushToDevice, releasePushToken } from "../push/pushes";
import { putOutDevice } from "../rooms/rooms";
import type { Account, Device, Session } from "../state/account";
import { appendUpdate } from "../updates/log";
import { devicesWithRole, ensureDevice, isAdmitted, liveSession, primaryOf } from "./devices";
import { handOverGrants, issueTokens, retireGrants } from "./refresh";

function announceDevice(backend: Backend, device: Device, type: "added" | "changed" | "revoked"): void {
  // A device that read of its own revocation after its next sign-in would sign out again, every time.
  const hiddenFrom = type === "revoked" ? device.id : undefined;
  const update = { type: "updateDevice", deviceId: device.id, action: { type } } as const;
  appendUpdate(backend, accountOf(backend, device.userId), update, hiddenFrom);
}

const siblingsWithRole = (backend: Backend, device: Device, role: DeviceRole) =>
  devicesWithRole(accountOf(backend, device.userId), role).filter((other) => other !== device);

/** An account has one primary phone. Linked devices stay. */
function dethroneOthers(backend: Backend, device: Device): void {
  accountOf(backend, device.userId).oustedPhone = undefined;
  for (const other of siblingsWithRole(backend, device, "primary")) revokeSession(backend, other, "replaced");
}

/** This is what a phone says of itself when it signs in. */
export interface Applicant {
  deviceId: string;
  fingerprint?: string;
}

/**
 * Contacts can read a device's id, so the id alone gives no right to that device's session, nor to its place in the
 * account when it was signed out from elsewhere. Other hardware, or one that does not tell, is another phone, and
 * gets an id of its own, which it learns from its token.
 */
function deviceIdFor(account: Account, { deviceId, fingerprint }: Applicant): string {
  const holder = account.devices.get(deviceId)?.session;
  const isSameHardware = fingerprint !== undefined && fingerprint === holder?.fingerprint;
  return !holder || isSameHardware ? deviceId : randomUUID();
}

function rememberHardware(account: Account, { role, fingerprint }: Session): void {
  if (fingerprint && role !== "pending")
    account.knownHardware = new Set(account.knownHardware).add(fingerprint);
}

/**
 * The account belongs to its primary phone, also after that was signed out from another device: whoever has stolen a
 * tablet must not clear the way for a phone of their own.
 */
const owningPhone = (account: Account): Device | undefined =>
  primaryOf(account) ?? account.devices.get(account.oustedPhone ?? "");

/** Beside the phone that owns the account, another one has to wait until it is confirmed. */
export const mustWait = (account: Account, device: Device): boolean =>
  (owningPhone(account) ?? device).id !== device.id;

export function signIn(
  backend: Backend,
  account: Account,
  applicant: Applicant,
  entry: SignInEntry,
): Authorization {
  requireNoBan(backend, account);
  if (entry.type === "entryExternal" && account.disabledProviders?.has(entry.provider))
    refuse("EXTERNAL_LOGIN_DISABLED");
  const device = ensureDevice(account, deviceIdFor(account, applicant));
  const admit = (role: DeviceRole) =>
    startSession(backend, account, device.id, { role, entry, fingerprint: applicant.fingerprint });
  if (device.forcedRole || !mustWait(account, device)) return admit(device.forcedRole ?? "primary");

  if (entry.type === "entryRecovery") {
    // The password with which they came is gone, so they contest the owner no longer.
    for (const rival of siblingsWithRole(backend, device, "pending"))
      if (rival.session?.entry?.type === "entryPassword") revokeSession(backend, rival, "superseded");
  } else {
    countRequest(backend, account, account.id);
  }
  const authorization = admit("pending");
  openSwitch(backend, account, device);
  return authorization;
}

/** Always a new session without a bound key, also on a device that has one. */
export function startSession(
  backend: Backend,
  account: Account,
  deviceId: string,
  admission: Pick<Session, "role" | "entry" | "linkId" | "fingerprint" | "registration">,
): Authorization {
  requireNoBan(backend, account);
  const device = ensureDevice(account, deviceId);
  const replaced = liveSession(device);
  closeSwitch(backend, account, device);
  if (admission.role === "primary") dethroneOthers(backend, device);

  const now = backend.now();
  const registration = replaced?.registration ?? admission.registration;
  const session: Session = { ...admission, id: randomUUID(), createdAt: now, lastSeenAt: now, registration };
  if (replaced) {
    handOverGrants(backend, replaced, session);
    retireGrants(backend, session);
  }
  // A connection that lingers from an ended session has not been sent the queue.
  if (replaced?.role !== session.role) backend.connections.get(device)?.cut();
  device.session = session;
  rememberHardware(account, session);
  putOutDevice(backend, device.userId, device.id);

  announceDevice(backend, device, replaced ? "changed" : "added");
  // Whoever does not hear of it is told when they write next. So a device that comes and goes cannot fill their logs.
  const isBack = !replaced && device.published && isAdmitted(device);
  if (isBack && hasTryLeft(backend, "news", newsCountOf(account, session))) announceKeys(backend, account);
  return authorizationOf(backend, device, session);
}

export function authorizationOf(backend: Backend, device: Device, session: Session): Authorization {
  const user = ownFullUser(backend, accountOf(backend, device.userId));
  const tokens = issueTokens(backend, device, session);
  return { type: "auth.authorization", user, tokens, deviceRole: session.role };
}

/** The device keeps its keys and its queue. */
export function revokeSession(backend: Backend, device: Device, reason?: string): void {
  const session = liveSession(device);
  if (!session) return;
  const account = accountOf(backend, device.userId);
  closeSwitch(backend, account, device);
  releasePushToken(backend, device);
  session.revoked = { reason };
  hangUpFor(backend, device);
  putOutDevice(backend, device.userId, device.id);
  announceDevice(backend, device, "revoked");
  backend.connections.get(device)?.dismiss();

  if (session.role !== "primary" || reason === "replaced") return;
  for (const linked of siblingsWithRole(backend, device, "linked"))
    revokeSession(backend, linked, "primary_gone");
}

/** Only the primary phone judges a waiting one: with a stolen tablet, a thief would keep out the owner's new phone. */
export const maySignOut = ({ session }: Caller, device: Device): boolean =>
  session.role === "primary" || liveSession(device)?.role !== "pending";

export function signOutOther(caller: Caller, device: Device): void {
  const { backend, account } = caller;
  if (!maySignOut(caller, device)) refuse("DEVICE_NOT_PRIMARY");
  if (device !== caller.device && liveSession(device)?.role === "primary") account.oustedPhone = device.id;
  revokeSession(backend, device);
}

/** The waiting phone becomes the primary one. Its peers learn whether the user has vouched for it. */
export function completeSwitch(
  backend: Backend,
  { device, request }: WaitingPhone,
  level: "confirmed" | "unconfirmed",
): void {
  const account = accountOf(backend, device.userId);
  const old = owningPhone(account);
  // Whoever has merely sat out the wait may be a stranger, to whom nothing is owed. Friends may send it again.
  if (level === "unconfirmed") forgetUndelivered(backend, account, device);
  else if (old) passOnQueue(backend, old, device);
  request.isGranted = true;
  // Before the news of the keys: chats tell of the new phone first, and then what follows from it.
  announcePeerSecurity(backend, account, { event: "phoneChanged", level });
  changeRole(backend, device, "primary");
  for (const rival of waitingPhones(account)) revokeSession(backend, rival.device, "superseded");
  announceSwitch(backend, account);
  pushToDevice(backend, device, { type: "primary_switch", switchId: request.id });
}

/** A primary phone that leaves of its own accord makes room for the one that waits. */
export function logOut({ backend, account, device, session }: Caller): void {
  // It knows why, and needs no nudge to find out.
  backend.connections.get(device)?.close();
  revokeSession(backend, device);
  const [heir, rival] = session.role === "primary" ? waitingPhones(account) : [];
  if (rival) {
    // Either may be a thief's. The session stays, since the phone is recognised by its hardware when it returns.
    account.oustedPhone = device.id;
    return;
  }
  device.session = undefined;
  if (heir) completeSwitch(backend, heir, "unconfirmed");
}

export function changeRole(backend: Backend, device: Device, role: DeviceRole): void {
  const session = liveSession(device);
  if (!session || session.role === role) return;
  const account = accountOf(backend, device.userId);
  const hasWaited = session.role === "pending";
  closeSwitch(backend, account, device);
  if (role === "primary") dethroneOthers(backend, device);
  // Its queue was held back; the next connection begins with it.
  if (hasWaited) backend.connections.get(device)?.cut();
  session.role = role;
  rememberHardware(account, session);
  announceDevice(backend, device, "changed");
  // A phone that returns to the account has its keys already, and publishes none.
  if (hasWaited && device.published) announceKeys(backend, account);
}

export function registerDevice(caller: Caller, registration: DeviceRegistration): void {
  const { backend, account, device, session } = caller;
  if (registration.deviceId !== device.id) refuse("E2EE_DEVICE_MISMATCH");
  if (JSON.stringify(registration) === JSON.stringify(session.registration)) return;
  countDeviceChange(caller);

  if (registration.push?.token !== session.registration?.push?.token) {
    releasePushToken(backend, device);
    if (registration.push) claimPushToken(backend, device, registration.push.token);
  }
  session.registration = registration;
  announceDevice(backend, device, "changed");
  // The primary phone shows the name of the one that asks.
  if (waitOf(account, device)) announceSwitch(backend, account);
}
