import type { ChatMessage } from "../../../chatdata/model/message";
import { t } from "../../../foundation/i18n/translate";

/** What stands before the time of an edited message. */
export function editedMark(message: ChatMessage): string | undefined {
  return message.editedAt ? `${t("chats.editedMark")} ` : undefined;
}
