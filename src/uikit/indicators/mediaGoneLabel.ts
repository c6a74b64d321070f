import { isMediaGone, type MediaState } from "../../chatdata/model/message";
import { t } from "../../foundation/i18n/translate";

/** Why a file is gone for good; nothing while it is here or can still be fetched. */
export function mediaGoneLabel(state: MediaState | undefined): string | undefined {
  if (!isMediaGone(state)) return undefined;
  if (state === "deleted") return t("chats.media.deletedByAuthor");
  return t(state === "unavailable" ? "chats.media.unavailable" : "chats.media.expired");
}
