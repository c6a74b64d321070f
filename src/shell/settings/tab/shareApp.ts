/*
 * Opens the share dialog with a translated message carrying the configured link.
 */
import { t } from "../../../foundation/i18n/translate";
import { Share } from "../../../foundation/trackedToolkit";
import { appConfig } from "../../../session/config/appConfigStore";

export async function buildShareMessage(): Promise<string> {
  return t("common.shareMessage", { url: appConfig().shareUrl });
}

/** Never rejects. */
export async function shareApp(): Promise<void> {
  try {
    // The message is built inside the try as well, so a failure there is logged too instead of
    // reaching the caller.
    await Share.share({ message: await buildShareMessage() });
  } catch (error) {
    console.warn("[share] не удалось открыть окно «Поделиться»:", error);
  }
}
