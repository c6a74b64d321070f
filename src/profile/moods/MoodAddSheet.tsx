/*
 * Offers the two sources of a new mood, a recorded clip or a picture from the gallery. Recording
 * is listed first, and only where mood videos are supported; otherwise the picture is the single
 * choice.
 */
import { t } from "../../foundation/i18n/translate";
import { isMoodVideoSupported } from "../../media/videoNote/videoNoteFiles";
import { ChoiceSheet } from "../../uikit/modals/ChoiceSheet";
import { IconCamera, IconImage } from "../../uikit/UiKit";

interface MoodAddSheetProps {
  visible: boolean;
  onClose(): void;
  onRecord(): unknown;
  onPickPhoto(): unknown;
}

export function MoodAddSheet({ onRecord, onPickPhoto, ...sheet }: MoodAddSheetProps) {
  const record = {
    key: "record",
    label: `${t("mood.record")} · ${t("mood.recordHint")}`,
    Icon: IconCamera,
    onPress: onRecord,
  };
  const pick = { key: "pick", label: t("mood.pickPhoto"), Icon: IconImage, onPress: onPickPhoto };
  return (
    <ChoiceSheet {...sheet} title={t("mood.add")} items={isMoodVideoSupported() ? [record, pick] : [pick]} />
  );
}
