import { alertError } from "../../foundation/errors/alertFailure";
import { t } from "../../foundation/i18n/translate";
import { viewFile } from "../../platform/documents";

/** Hands the file to the system, under the sender's name for it. Never rejects: a failure ends in an alert. */
export async function openMediaFile(path: string, mime?: string, fileName?: string): Promise<void> {
  try {
    await viewFile(path, mime || "application/octet-stream", fileName);
  } catch (error) {
    console.warn("[chat] не удалось открыть файл:", error);
    alertError(t("chats.media.openFailed"));
  }
}
