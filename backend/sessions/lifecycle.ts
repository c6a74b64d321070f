import { randomUUID } from "node:crypto";
import type { DeviceRegistration } from "../../src/wire/account";
import type { Authorization } from "../../src/wire/auth";
import type { DeviceRole } from "../../src/wire/records";
import { accountOf, requireNoBan } from "../accounts/accounts";
import { ownFullUser } from "../accounts/cards";
import type { Backend, Caller } from "../backend";
import { refuse } from "../core/refusal";
import { announceKeys } from "../messaging/keys";
import { claimPushToken, releasePushToken } from "../push/pushes";
import { putOutDevice } from "../rooms/rooms";
import type { Account, Device, Session } from "../state/account";
import { appendUpdate } from "../updates/log";
import { ensureDevice, isAdmitted, liveSession, signedInDevices } from "./devices";
import { handOverGrants, issueTokens } from "./refresh";

function announceDevice(backend: Backend, device: Device, type: "added" | "changed" | "revoked"): void {
  // A device that read of its own revocation after its next sign-in would sign out again, every time.
  const hiddenFrom = type === "revoked" ? device.id : undefined;
  const update = { type: "updateDevice", deviceId: device.id, action: { type } } as const;
  appendUpdate(backend, accountOf(backend, device.userId), update, hiddenFrom);
}

const siblingsWithRole = (backend: Backend, device: Device, role: DeviceRole) =>
  signedInDevices(accountOf(backend, device.userId)).filter(
    (other) => other !== device && other.session?.role === role,
  );

/** A new phone takes over from the old one at once; linked devices stay. */
function dethroneOthers(backend: Backend, device: Device): void {
  for (const other of siblingsWithRole(backend, device, "primary")) revokeSession(backend, other, "replaced");
}

/** Always a new session without a bound key, also on a device that has one. */
export function signIn(backend: Backend, account: Account, deviceId: string): Authorization {
  requireNoBan(backend, account);
  const device = ensureDevice(account, deviceId);
  const replaced = liveSession(device);
  const role = device.forcedRole ?? "primary";
  if (role === "primary") dethroneOthers(backend, device);

  const now = backend.now();
  const registration = replaced?.registration;
  const session: Session = { id: randomUUID(), role, createdAt: now, lastSeenAt: now, registration };
  if (replaced) handOverGrants(backend, replaced, session);
  // A connection that lingers from an ended session has not been sent the queue.
  else backend.connections.get(device)?.cut();
  device.session = session;
  putOutDevice(backend, device.userId, device.id);

  announceDevice(backend, device, replaced ? "changed" : "added");
  if (!replaced && device.published && isAdmitted(device)) announceKeys(backend, account);
  const tokens = issueTokens(backend, device, session);
  return { type: "auth.authorization", user: ownFullUser(backend, account), tokens, deviceRole: role };
}

/** The device keeps its keys and its queue. */
export function revokeSession(backend: Backend, device: Device, reason?: string): void {
  const session = liveSession(device);
  if (!session) return;
  releasePushToken(backend, device);
  session.revoked = { reason };
  putOutDevice(backend, device.userId, device.id);
  announceDevice(backend, device, "revoked");
  backend.connections.get(device)?.dismiss();

  if (session.role !== "primary" || reason === "replaced") return;
  for (const linked of siblingsWithRole(backend, device, "linked"))
    revokeSession(backend, linked, "primary_gone");
}

export function logOut({ backend, device }: Caller): void {
  // It knows why, and needs no nudge to find out.
  backend.connections.get(device)?.close();
  revokeSession(backend, device);
  device.session = undefined;
}

export function changeRole(backend: Backend, device: Device, role: DeviceRole): void {
  const session = liveSession(device);
  if (!session || session.role === role) return;
  if (role === "primary") dethroneOthers(backend, device);
  // Its queue was held back; the next connection begins with it.
  if (session.role === "pending") backend.connections.get(device)?.cut();
  session.role = role;
  announceDevice(backend, device, "changed");
}

export function registerDevice({ backend, device, session }: Caller, registration: DeviceRegistration): void {
  if (registration.deviceId !== device.id) refuse("E2EE_DEVICE_MISMATCH");
  if (JSON.stringify(registration) === JSON.stringify(session.registration)) return;

  if (registration.push?.token !== session.registration?.push?.token) {
    releasePushToken(backend, device);
    if (registration.push) claimPushToken(backend, device, registration.push.token);
  }
  session.registration = registration;
  announceDevice(backend, device, "changed");
}
