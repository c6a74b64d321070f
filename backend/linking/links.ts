// This folder lets a tablet into an account. The tablet shows a token, the primary phone accepts it, and the
// tablet collects its session with a secret that only it knows.

import { randomUUID } from "node:crypto";
import type { DeviceRegistration } from "../../src/wire/account";
import type { AnswerOf, InputOf } from "../../src/wire/api";
import type {
  LinkApplication,
  LinkRequest,
  LinkState,
  LinkToken,
  LinkTransfer,
  TokenOrCode,
} from "../../src/wire/linking";
import { accountOf } from "../accounts/accounts";
import type { Backend, Caller } from "../backend";
import { refuse } from "../core/refusal";
import { digest, randomToken, sameSecret } from "../core/secrets";
import { DAY_MS, findUnexpired, iso, MINUTE_MS } from "../core/time";
import { isListed } from "../messaging/keys";
import { requirePrimary } from "../sessions/authenticate";
import { devicesWithRole, liveSession, primaryOf } from "../sessions/devices";
import { authorizationOf, startSession } from "../sessions/lifecycle";
import type { Link, Parcel } from "../state/moreDevices";
import { PARCEL_LIFE_MS, readyTransfer } from "../transfers/parcels";
import { randomCode } from "./codes";

/**
 * Granted twice: once for the phone to accept the token, and afresh on acceptance for the tablet
 * to collect its session. A token accepted after 1:50 can thus be collected until 3:50.
 */
const TOKEN_LIFE_MS = 2 * MINUTE_MS;
/** For this long the tablet may collect its session again, since the answer may have been lost. */
const REPEAT_WINDOW_MS = MINUTE_MS;
/** After this the tablet is told that nothing has come. A phone that is opened later still sends its history. */
const HISTORY_WAIT_MS = DAY_MS;
const MAX_LINKED_DEVICES = 3;

/**
 * Skips links that have run out but does not remove them. A link is gone at the very instant of
 * expiresAt, not just after it.
 */
const livingLinks = ({ state, now }: Backend) =>
  [...state.links.values()].filter(({ expiresAt }) => expiresAt > now());

export function exportLink(backend: Backend, application: LinkApplication): LinkToken {
  const [id, token, secret, code] = [randomUUID(), randomToken(), randomToken(), randomCode()] as const;
  const expiresAt = backend.now() + TOKEN_LIFE_MS;
  // Only digests of the token and the secret are stored, so the answer below is the one place
  // where the tablet can get them. The code is kept as it is.
  const digests = { tokenDigest: digest(token), secretDigest: digest(secret) };
  // The application is spread first, so none of its fields can replace those set here. The empty
  // parcel means that the phone has not yet decided about the history.
  backend.state.links.set(id, { ...application, ...digests, id, code, expiresAt, parcel: {} });
  return { token, secret, code, expiresAt: iso(expiresAt) };
}

function findLink(backend: Backend, query: TokenOrCode): Link | undefined {
  if ("code" in query) return livingLinks(backend).find(({ code }) => code === query.code);
  const wanted = digest(query.token);
  return livingLinks(backend).find(({ tokenDigest }) => tokenDigest === wanted);
}

export function linkRequest(caller: Caller, query: TokenOrCode): LinkRequest {
  requirePrimary(caller);
  const link = findLink(caller.backend, query);
  // A link that has been accepted is refused here even to the account that accepted it.
  if (!link || link.userId) refuse("LINK_TOKEN_INVALID");
  return {
    linkId: link.id,
    publicKey: link.publicKey,
    device: { kind: link.kind, deviceName: link.deviceName },
  };
}

export function acceptLink(caller: Caller, linkId: string): void {
  const { backend, account, device } = caller;
  requirePrimary(caller);
  const link = findUnexpired(backend.state.links, linkId, backend.now());
  // A phone that lost the first answer may accept again. That succeeds, but does not extend the
  // link's life.
  if (link?.userId === account.id) return;
  // Under the phone's own device id the tablet would take over the phone's session.
  if (!link || link.userId || link.deviceId === device.id) refuse("LINK_TOKEN_INVALID");

  // Accepted links whose tablet has not collected its session. The others are left out, since
  // their devices are already on the account.
  const joining = livingLinks(backend).filter(({ userId, linkedAt }) => userId === account.id && !linkedAt);
  // A set, so that a device linking anew counts once: with a, b and c linked, another link for b
  // still makes three and passes, while d makes four and is refused.
  const deviceIds = new Set([
    ...devicesWithRole(account, "linked").map(({ id }) => id),
    ...[...joining, link].map(({ deviceId }) => deviceId),
  ]);
  if (deviceIds.size > MAX_LINKED_DEVICES) refuse("LINKED_DEVICES_LIMIT", { limit: MAX_LINKED_DEVICES });
  link.userId = account.id;
  link.expiresAt = backend.now() + TOKEN_LIFE_MS;
}

/** The list of devices shows this until the tablet has registered itself. */
function registrationOf({ deviceId, deviceName, platform, appVersion }: Link): DeviceRegistration {
  const noPushes = { push: null, voipPushToken: null, pushDiagnostics: null };
  return { ...noPushes, deviceId, deviceName, appVersion, platform: platform === "ios" ? "Ios" : "Android" };
}

/**
 * The tablet polls this. It hears that it must wait until the phone accepts, then gets its
 * session. An unknown link and a wrong secret both look like an expired one.
 */
export function importLink(
  backend: Backend,
  { token, secret }: InputOf<"auth.importLinkToken">,
  fingerprint: string | undefined,
): AnswerOf<"auth.importLinkToken"> {
  const expired = { type: "auth.linkTokenExpired" } as const;
  const link = findLink(backend, { token });
  if (!link || !sameSecret(digest(secret), link.secretDigest)) return expired;
  if (!link.userId) return { type: "auth.linkTokenWaiting" };

  const account = accountOf(backend, link.userId);
  if (link.linkedAt) {
    const device = account.devices.get(link.deviceId);
    const session = device && liveSession(device);
    // The device may have been linked again since, so its live session must still stem from this
    // link. With linkedAt at 12:00:00, a repeat at 12:00:59 passes and one at 12:01:00 does not.
    const mayRepeat = session?.linkId === link.id && backend.now() < link.linkedAt + REPEAT_WINDOW_MS;
    // Answers for the session that exists; startSession is not called a second time.
    return device && mayRepeat ? authorizationOf(backend, device, session) : expired;
  }

  // The phone may have left the account since it accepted.
  const primary = primaryOf(account);
  // The id is compared again because the primary phone may have changed since acceptLink looked at
  // it.
  if (!primary || primary.id === link.deviceId) return expired;
  const authorization = startSession(backend, account, link.deviceId, {
    role: "linked",
    linkId: link.id,
    fingerprint,
    registration: registrationOf(link),
  });
  // Set only once the session has started: if startSession throws, the next poll may try again.
  // From here the link lives as long as a parcel, because it holds the parcel.
  link.linkedAt = backend.now();
  link.expiresAt = link.linkedAt + PARCEL_LIFE_MS;
  return authorization;
}

/**
 * Gives undefined for a link that is unknown or has run out, but refuses one that exists without
 * belonging to this account, including one that nobody has accepted.
 */
function acceptedLink(caller: Caller, linkId: string): Link | undefined {
  requirePrimary(caller);
  const link = findUnexpired(caller.backend.state.links, linkId, caller.backend.now());
  return link && link.userId !== caller.account.id ? refuse("LINK_TOKEN_INVALID") : link;
}

export function linkState(caller: Caller, linkId: string): LinkState {
  const link = acceptedLink(caller, linkId);
  if (!link?.linkedAt) return { status: link ? "waiting" : "expired", keysReady: false };
  const device = caller.account.devices.get(link.deviceId);
  // If the tablet has signed out, or its session now comes from a newer link, this link reports
  // itself as expired.
  if (!device || liveSession(device)?.linkId !== linkId) return { status: "expired", keysReady: false };
  return { status: "linked", keysReady: isListed(device) };
}

/** Once the phone has said that no history will come, none is taken. */
export function openParcelOf(caller: Caller, linkId: string): Parcel {
  const parcel = acceptedLink(caller, linkId)?.parcel;
  // Content is undefined while the phone has not decided and null once it has declined. Only null
  // closes the parcel; a missing link is refused in the same way.
  return parcel && parcel.content !== null ? parcel : refuse("LINK_TOKEN_INVALID");
}

export function linkTransfer({ backend, session }: Caller, origin: string): LinkTransfer {
  const link = findUnexpired(backend.state.links, session.linkId ?? "", backend.now());
  // Limits only the waiting answer. For a tablet linked on Monday, Wednesday's answer is that
  // nothing has come, yet a history sent on Thursday is still handed out, because the parcel is
  // looked at regardless.
  const isAwaited = link?.linkedAt && backend.now() < link.linkedAt + HISTORY_WAIT_MS;
  if (isAwaited && link.parcel.content === undefined) return { type: "account.linkTransferWaiting" };
  const ready = link && readyTransfer(backend, origin, link.parcel);
  return ready ? { type: "account.linkTransfer", ...ready } : { type: "account.linkTransferNone" };
}
