import { utf8Length } from "../../../foundation/utf8Length";
import { ApiErrorCode } from "../../../wire/errors";
import type { SendMessageRequest, SendRoomKeysRequest } from "../../../wire/hub";

/** UTF-16 units in one ciphertext. */
export const MAX_ENCRYPTED_PAYLOAD_CHARS = 36 * 1024;

export const MAX_HUB_MESSAGE_BYTES = 2 * 1024 * 1024;

/** Room for the frame that the hub protocol puts around a request. */
export const HUB_MESSAGE_MARGIN_BYTES = 256;

/** Its message has the form of a hub refusal, so it is read and shown like one. */
export class HubPayloadTooLargeError extends Error {
  override readonly name = "HubPayloadTooLargeError";
  readonly code = ApiErrorCode.ChatPayloadTooLarge;

  constructor(message = "Сообщение слишком длинное.") {
    super(JSON.stringify({ type: "error", error: ApiErrorCode.ChatPayloadTooLarge, message }));
  }
}

type HubRequest = SendMessageRequest | Pick<SendRoomKeysRequest, "keys">;

/** Refuses what the hub would not take, before any of it is sent. */
export function assertHubRequestFits(request: HubRequest): void {
  const fits =
    ciphertextsOf(request).every(
      ({ encryptedPayload }) => encryptedPayload.length <= MAX_ENCRYPTED_PAYLOAD_CHARS,
    ) && utf8Length(JSON.stringify(request)) + HUB_MESSAGE_MARGIN_BYTES <= MAX_HUB_MESSAGE_BYTES;
  if (!fits) throw new HubPayloadTooLargeError();
}

function ciphertextsOf(request: HubRequest): readonly { encryptedPayload: string }[] {
  if ("keys" in request) return request.keys;
  return request.envelopeKind === "olm_message" ? request.payloads : [request];
}
