import type { ApiErrorBody, ApiErrorCode, ApiErrorParams } from "../../src/wire/errors";

/** Beside the codes that the client knows by name, those that it only shows by their text. */
export type RefusalCode =
  | ApiErrorCode
  | "ADMIN_LOGIN_INVALID"
  | "ADMIN_ROLE_REQUIRED"
  | "AVATAR_TOO_LARGE"
  | "CALL_NOT_ALLOWED"
  | "CALL_NOT_FOUND"
  | "CALL_PEER_INVALID"
  | "CONTACT_SELF_FORBIDDEN"
  | "CONTACTS_BLOCKED"
  | "EMAIL_INVALID"
  | "EXTERNAL_TOKEN_INVALID"
  | "FORBIDDEN"
  | "IMPORT_HASH_INVALID"
  | "INTERNAL"
  | "MOOD_PHOTO_NOT_FOUND"
  | "MOOD_PHOTOS_DISABLED"
  | "MOOD_SLOTS_FULL"
  | "NOT_FOUND"
  | "PRIMARY_SWITCH_HANDED_OVER"
  | "USER_ID_INVALID"
  | "USERNAME_INVALID";

/** Every other code is a 400, wrong passwords and PINs too: a 401 would make the client refresh its token. */
const STATUS_BY_CODE: Partial<Record<RefusalCode, number>> = {
  UNAUTHORIZED: 401,
  SESSION_PROOF_REQUIRED: 401,
  SESSION_PROOF_INVALID: 401,
  SESSION_REVOKED: 403,
  DEVICE_PENDING: 403,
  USER_BLOCKED: 403,
  REGISTRATION_CLOSED: 403,
  PASSWORD_REVOKED: 403,
  EXTERNAL_LOGIN_DISABLED: 403,
  E2EE_DEVICE_MISMATCH: 403,
  FORBIDDEN: 403,
  NOT_FOUND: 404,
  SESSION_KEY_ALREADY_BOUND: 409,
  E2EE_PEER_NOT_ENABLED: 409,
  UPGRADE_REQUIRED: 426,
  FLOOD_WAIT: 429,
  PRIMARY_SWITCH_LIMIT_EXCEEDED: 429,
  EMAIL_CODE_LIMIT_EXCEEDED: 429,
  PHONE_CODE_LIMIT_EXCEEDED: 429,
  PASSWORD_RECOVERY_LIMIT_EXCEEDED: 429,
  REPORT_LIMIT_EXCEEDED: 429,
  INTERNAL: 500,
};

/**
 * A refusal is an error that is meant for the client. Anything else that is thrown is a crash, whose details
 * the client never sees.
 */
export class Refusal extends Error {
  readonly body: ApiErrorBody;
  readonly status: number;

  constructor(code: RefusalCode, params: ApiErrorParams = {}, status = STATUS_BY_CODE[code] ?? 400) {
    super(code);
    this.body = { error: code, ...params };
    this.status = status;
  }
}

export function refuse(code: RefusalCode, params?: ApiErrorParams, status?: number): never {
  throw new Refusal(code, params, status);
}

export const describeCrash = (error: unknown) => (error instanceof Error && error.stack) || String(error);

export function asRefusal(error: unknown, log: (line: string) => void): Refusal {
  if (error instanceof Refusal) return error;
  log(`crash: ${describeCrash(error)}`);
  return new Refusal("INTERNAL");
}
