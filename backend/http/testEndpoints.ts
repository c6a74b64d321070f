/*
 * Lets a test on this machine look into the running backend and change it: read sent codes and
 * pushes, move the clock, patch accounts and sessions, cut connections or start afresh.
 * serveTestEndpoint looks up method and path in one map, reads the input and runs the entry found.
 * An entry made by endpoint first puts the input through its check, so the function behind it sees
 * only checked values. Those functions work directly on the backend's state, which they share with
 * the rest of the server.
 */
import type { AccountLimits } from "../../src/wire/account";
import { accountOf } from "../accounts/accounts";
import { patchAppConfig, raiseConfigVersion } from "../accounts/configuration";
import { announcePeerSecurity } from "../accounts/peerSecurity";
import type { Backend } from "../backend";
import { startConsoleLogin } from "../console/logins";
import {
  type Check,
  flag,
  id,
  integer,
  list,
  longText,
  nothing,
  object,
  oneOf,
  optional,
  record,
  text,
  time,
} from "../core/checks";
import { refuse } from "../core/refusal";
import { iso } from "../core/time";
import { sweep } from "../housekeeping";
import { moderate } from "../moderation/measures";
import { postNotice } from "../notices/notices";
import { placeCall } from "../phoneChecks/challenge";
import { e164, linkPhoneNumber } from "../phoneChecks/numbers";
import { ensureDevice, signedInDevices } from "../sessions/devices";
import { changeRole, revokeSession } from "../sessions/lifecycle";
import type { Account } from "../state/account";
import { emptyState } from "../state/state";
import { appendUpdate } from "../updates/log";
import { type Exchange, MAX_JSON_BYTES, readInput, sendJson } from "./exchange";
import { isFromThisMachine } from "./origins";

type Endpoint = (backend: Backend, input: unknown) => unknown;

/**
 * Ties a check to the function that takes its result. The input's type stays inside, so that
 * entries with different inputs fit into one map.
 */
const endpoint =
  <T>(check: Check<T>, run: (backend: Backend, input: T) => unknown): Endpoint =>
  (backend, input) =>
    run(backend, check(input));

/** `true`, `false`, or what the refusal is to say. */
const ban: Check<Account["ban"] | false> = (value) => {
  // `true` becomes an empty object, a ban with neither reason nor end. `false` stays as it is, and
  // patchAccount lifts the ban on it.
  if (typeof value === "boolean") return value && {};
  return object({ reason: optional(text), blockedUntil: optional(time) })(value);
};

const accountPatch = object({
  userId: id,
  role: optional(oneOf("User", "Review", "Admin", "SuperAdmin")),
  calmDowns: optional(list(object({ kind: oneOf("chatCreate", "messageSend"), until: time }))),
  // Unchecked on purpose: a test may want to see what the client makes of nonsense.
  limits: optional<Partial<AccountLimits>>(record),
  premium: optional(flag),
  phoneNumber: optional(e164),
  pinRequired: optional(flag),
  blocked: optional(ban),
});

/**
 * What the patch leaves out stays as it was. `false` and an empty list count as given, since `??`
 * passes over only null and undefined.
 */
function patchAccount(backend: Backend, patch: ReturnType<typeof accountPatch>): void {
  const account = accountOf(backend, patch.userId);
  account.role = patch.role ?? account.role;
  account.calmDowns = patch.calmDowns ?? account.calmDowns;
  account.pinRequired = patch.pinRequired ?? account.pinRequired;
  // Merged one level deep: a limit that is named replaces the old one whole, the others remain.
  account.limits = { ...account.limits, ...patch.limits };
  if (patch.phoneNumber) linkPhoneNumber(backend, account, patch.phoneNumber);
  // Comes after the merge, so `premium` wins over a `premium` inside `limits`. It is compared with
  // undefined because `false` has work to do as well: it makes the account inactive.
  if (patch.premium !== undefined) {
    account.limits.premium = patch.premium
      ? { type: "premiumActive", source: "admin" }
      : { type: "premiumInactive" };
    appendUpdate(backend, account, { type: "updatePremium" });
  }
  // Raised once, after both kinds of change to the limits are in place.
  if (patch.limits || patch.premium !== undefined) raiseConfigVersion(backend);
  // Three cases: left out keeps the present ban, `false` removes it, an object sets it.
  if (patch.blocked !== undefined) account.ban = patch.blocked || undefined;
  // The empty object of a plain `true` is truthy too, so that ban also ends the sessions. By then
  // the ban is already on the account.
  if (patch.blocked) for (const device of signedInDevices(account)) revokeSession(backend, device);
}

const sessionPatch = object({
  userId: id,
  deviceId: id,
  role: optional(oneOf("primary", "linked", "pending")),
  /** The reason; empty for a plain removal. */
  end: optional(text),
});

/** A role holds for the running session and for every later sign-in of the device. */
function patchSession(
  backend: Backend,
  { userId, deviceId, role, end }: ReturnType<typeof sessionPatch>,
): void {
  const device = ensureDevice(accountOf(backend, userId), deviceId);
  if (role) {
    device.forcedRole = role;
    changeRole(backend, device, role);
  }
  // With "" the session ends and revokeSession gets no reason; with the field left out the session
  // goes on.
  if (end !== undefined) revokeSession(backend, device, end || undefined);
}

const peerRisk = object({
  userId: id,
  event: oneOf("phoneChanged", "accountCompromised"),
  level: oneOf("unconfirmed", "confirmed", "compromised"),
  from: optional(time),
  to: optional(time),
});

const measures = object({
  conversationId: id,
  closed: optional(flag),
  messages: optional(list(object({ senderId: id, msgId: id }))),
  notice: optional(oneOf("law", "copyright", "rules", "")),
  blobIds: optional(list(id)),
});

/**
 * Only the user is required. The endpoint fills in "markdown" when `kind` is left out and passes
 * the rest on to postNotice.
 */
const notice = object({
  userId: id,
  kind: optional(id),
  eventKey: optional(text),
  eventArgs: optional(text),
  body: optional(longText),
  summary: optional(text),
  expiresAt: optional(time),
});

/**
 * The order counts. The file names are collected first, because the fresh state no longer lists
 * them. The state is then overwritten in place, with its secrets handed on, so that whoever holds
 * the object sees the new content. The lists of codes and pushes are emptied in place for the same
 * reason. The files themselves go last.
 */
async function reset(backend: Backend): Promise<void> {
  const { state, sent, connections, blobs } = backend;
  const fileNames = [...state.blobs.keys()];
  Object.assign(state, emptyState(state.secrets));
  for (const connection of connections.values()) connection.cut();
  connections.clear();
  sent?.codes.splice(0);
  sent?.pushes.splice(0);
  raiseConfigVersion(backend);
  await Promise.all(fileNames.map((fileName) => blobs.remove(fileName)));
}

/**
 * The keys must be spelled just as serveTestEndpoint puts them together: method, one space, path.
 * A slash at the end is already another key.
 */
const endpoints = new Map<string, Endpoint>(
  Object.entries({
    "GET /test/codes": endpoint(object({ to: optional(text) }), ({ sent }, { to }) => ({
      codes: sent?.codes.filter((code) => !to || code.to === to.toLowerCase()).reverse(),
    })),
    "GET /test/pushes": endpoint(object({ token: id }), ({ sent, now }, { token }) =>
      sent?.pushes
        .filter((push) => push.token === token && push.at <= now())
        .map((push) => ({ id: push.id, at: iso(push.at), data: push.data }))
        .reverse(),
    ),
    "POST /test/phoneCall": endpoint(object({ authHash: id }), (backend, { authHash }) =>
      placeCall(backend, backend.state.phoneChallenges.get(authHash)),
    ),
    // The offset is from the real clock, not from the last offset.
    "POST /test/time": endpoint(object({ offsetMs: integer }), (backend, { offsetMs }) => {
      // Set before the sweep, so that the sweep runs under the new offset.
      backend.state.clockOffsetMs = offsetMs;
      return sweep(backend);
    }),
    "POST /test/config": endpoint(record, (backend, { refuseBelow, ...patch }) => {
      // Taken out of the patch because it lives in the state and not in the app's configuration. 0
      // counts as a value; only a missing one keeps the old.
      backend.state.refuseBelow = optional(integer)(refuseBelow) ?? backend.state.refuseBelow;
      patchAppConfig(backend, patch);
    }),
    "POST /test/user": endpoint(accountPatch, patchAccount),
    "POST /test/session": endpoint(sessionPatch, patchSession),
    "POST /test/peerSecurity": endpoint(peerRisk, (backend, { userId, ...risk }) =>
      announcePeerSecurity(backend, accountOf(backend, userId), risk),
    ),
    "POST /test/adminLogin": endpoint(
      object({ userAgent: optional(text), ip: optional(text) }),
      (backend, browser) => {
        const { token, code } = startConsoleLogin(backend, browser);
        return { token, code };
      },
    ),
    "POST /test/moderate": endpoint(measures, moderate),
    "GET /test/reports": endpoint(nothing, ({ state }) => ({ reports: [...state.reports.values()] })),
    "POST /test/service": endpoint(notice, (backend, { userId, kind = "markdown", ...draft }) =>
      postNotice(backend, accountOf(backend, userId), { kind, ...draft }),
    ),
    // Drops hub connections as a bad network would: all, a user's, or one device's.
    "POST /test/cut": endpoint(
      object({ userId: optional(id), deviceId: optional(id) }),
      (backend, wanted) => {
        // A filter that is left out is compared with the connection's own value and so fits: {}
        // cuts all, a `userId` alone cuts that user's devices.
        for (const [{ userId, id: deviceId }, connection] of backend.connections) {
          if (userId === (wanted.userId ?? userId) && deviceId === (wanted.deviceId ?? deviceId))
            connection.cut();
        }
      },
    ),
    "POST /test/reset": endpoint(nothing, reset),
  }),
);

export async function serveTestEndpoint(backend: Backend, exchange: Exchange): Promise<void> {
  const { request, response, url } = exchange;
  const run = endpoints.get(`${request.method} ${url.pathname}`);
  // An unknown endpoint and a caller from elsewhere get the same answer, before the body is read.
  if (!run || !isFromThisMachine(exchange)) refuse("NOT_FOUND");
  // The input is read in full before the endpoint starts. One that gives nothing back is answered
  // with {}.
  sendJson(response, 200, (await run(backend, await readInput(exchange, MAX_JSON_BYTES))) ?? {});
}
