import type { RichTextValue } from "../rich/value";

/** UTF-16 units in one message. */
export const MAX_MESSAGE_LENGTH = 4096;

/** Messages that one send may become. */
export const MAX_MESSAGE_PARTS = 3;

export type MessageTooLongCode = "MESSAGE_TOO_LONG" | "MESSAGE_EDIT_TOO_LONG";

/** Its message is an error body in JSON, so it is read and shown like an error of the hub. */
export class MessageTooLongError extends Error {
  override readonly name = "MessageTooLongError";
  readonly code: MessageTooLongCode;
  /** The length of the whole body. */
  readonly n: number;
  readonly max: number;

  constructor(code: MessageTooLongCode, n: number, max: number) {
    super(JSON.stringify({ type: "error", error: code, message: "Сообщение слишком длинное.", n, max }));
    this.code = code;
    this.n = n;
    this.max = max;
  }
}

/** An edit replaces one message, so it cannot be split. */
export function assertEditFits({ body }: RichTextValue): void {
  if (body.length > MAX_MESSAGE_LENGTH) {
    throw new MessageTooLongError("MESSAGE_EDIT_TOO_LONG", body.length, MAX_MESSAGE_LENGTH);
  }
}
