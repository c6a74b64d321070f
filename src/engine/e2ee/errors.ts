import { errorMessageOf } from "../../foundation/errors/errorMessage";
import { ApiErrorCode } from "../../wire/errors";

type E2eeErrorCode =
  | "NOT_SIGNED_IN"
  | "NOT_ACTIVATED"
  | "UNKNOWN_ALGORITHM"
  | "MALFORMED_PAYLOAD"
  | "NO_OLM_SESSION"
  | "NO_OUTBOUND_GROUP_SESSION"
  | "NO_GROUP_KEY"
  | "BAD_ROOM_KEY"
  | "WRONG_SENDER"
  | "INDEX_TOO_EARLY";

/** The engine's own failures. Those of libolm, the server and the storage reach the caller unchanged. */
export class E2eeError extends Error {
  override readonly name = "E2eeError";

  constructor(
    readonly code: E2eeErrorCode,
    message: string,
  ) {
    super(message);
  }
}

export const notActivated = () => new E2eeError("NOT_ACTIVATED", "e2ee: устройство не активировано");

export const malformedPayload = () =>
  new E2eeError("MALFORMED_PAYLOAD", "e2ee: шифртекст или ключ повреждён");

export const wrongSender = () => new E2eeError("WRONG_SENDER", "e2ee: ключ отправителя принадлежит другому");

export const isWrongSender = (error: unknown) => error instanceof E2eeError && error.code === "WRONG_SENDER";

const DATA_ERRORS = [E2eeError, SyntaxError, RangeError, URIError, WebAssembly.RuntimeError];

/** The ciphertext or the keys are at fault, and not the storage: another attempt would end the same way. */
export const isFinalFailure = (error: unknown) =>
  DATA_ERRORS.some((kind) => error instanceof kind) || errorMessageOf(error).startsWith("OLM.");

const PEER_NOT_ENABLED_TEXT = "Собеседник ещё не включил защищённые чаты.";

/** Shaped like the server's refusal for the same reason, so that callers need not tell the two apart. */
export class PeerNotEnabledError extends Error {
  override readonly name = "PeerNotEnabledError";
  readonly response = {
    status: 409,
    data: { error: ApiErrorCode.E2eePeerNotEnabled, message: PEER_NOT_ENABLED_TEXT },
  };

  constructor() {
    super(PEER_NOT_ENABLED_TEXT);
  }
}
