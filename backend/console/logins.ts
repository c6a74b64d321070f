// This folder stands in for the admin console. It can only be signed in to: a browser shows a code, and an
// administrator approves it on the primary phone.

import { ADMIN_CODE_PREFIX, type AdminLoginRequest, type TokenOrCode } from "../../src/wire/linking";
import type { Backend, Caller } from "../backend";
import { refuse } from "../core/refusal";
import { randomToken } from "../core/secrets";
import { findUnexpired, HOUR_MS, MINUTE_MS } from "../core/time";
import { randomCode } from "../linking/codes";
import { requirePrimary } from "../sessions/authenticate";
import type { ConsoleLogin } from "../state/moreDevices";

const REQUEST_LIFE_MS = 5 * MINUTE_MS;
const APPROVED_LIFE_MS = HOUR_MS;

/**
 * The three random values have separate uses. The id names the request in the browser's address
 * and in the approval, while the token and the code are two ways to find it from the phone.
 * consoleLoginRequest hands out the id in exchange for either.
 */
export function startConsoleLogin(
  backend: Backend,
  browser: Pick<ConsoleLogin, "userAgent" | "ip">,
): ConsoleLogin {
  const login = {
    ...browser,
    id: randomToken(),
    token: randomToken(),
    code: `${ADMIN_CODE_PREFIX}-${randomCode()}`,
    expiresAt: backend.now() + REQUEST_LIFE_MS,
  };
  backend.state.consoleLogins.set(login.id, login);
  return login;
}

export const findConsoleLogin = ({ state, now }: Backend, id: string) =>
  findUnexpired(state.consoleLogins, id, now());

/**
 * The role is checked before the device, so an account without an admin role gets the same refusal
 * on whichever device it asks.
 */
function requireApprover(caller: Caller): void {
  const { role } = caller.account;
  if (role !== "Admin" && role !== "SuperAdmin") refuse("ADMIN_ROLE_REQUIRED");
  requirePrimary(caller);
}

export function consoleLoginRequest(caller: Caller, query: TokenOrCode): AdminLoginRequest {
  requireApprover(caller);
  const { state, now } = caller.backend;
  const login = [...state.consoleLogins.values()].find(({ token, code }) =>
    "token" in query ? token === query.token : code === query.code,
  );
  // An approved login stays stored for longer, but its token and code stop working here as soon as
  // somebody has approved it.
  if (!login || login.approvedBy || login.expiresAt <= now()) refuse("ADMIN_LOGIN_INVALID");
  return { requestId: login.id, userAgent: login.userAgent, ip: login.ip };
}

export function approveConsoleLogin(caller: Caller, requestId: string): void {
  const { backend, account } = caller;
  requireApprover(caller);
  const login = findConsoleLogin(backend, requestId);
  // With no approver yet, the caller's own id fills the gap and the comparison passes. The same
  // administrator may therefore repeat the approval, while a second one is refused.
  if (!login || (login.approvedBy ?? account.id) !== account.id) refuse("ADMIN_LOGIN_INVALID");
  login.approvedBy = account.id;
  // The hour runs from the approval and replaces the five minutes of the request: started at 12:00
  // and approved at 12:04, it ends at 13:04 and not at 12:05.
  login.expiresAt = backend.now() + APPROVED_LIFE_MS;
}
