import { alertError } from "../foundation/errors/alertFailure";
import { t } from "../foundation/i18n/translate";
import { useLimitsStore } from "../session/account/limitsStore";

export class MediaTooLargeError extends Error {
  override readonly name = "MediaTooLargeError";

  constructor() {
    super("CHAT_MEDIA_TOO_LARGE_LOCAL");
  }
}

/** The limit is on the plaintext. It is unknown until the account's limits are loaded. */
export function accountLimitBytes(): number | undefined {
  return useLimitsStore.getState().limits?.chatMediaMaxBytes;
}

export function isOverAccountLimit(bytes: number): boolean {
  return bytes > (accountLimitBytes() ?? Number.POSITIVE_INFINITY);
}

export function alertMediaTooLarge(): void {
  alertError(t("chats.media.tooLarge"));
}

/** For photos and videos that cannot be decoded here, so nobody could look at them in the chat. */
export function alertOnlyAsFile(fileNames: readonly string[]): void {
  alertError(t("chats.media.onlyAsFile", { names: fileNames.join(", ") }));
}
