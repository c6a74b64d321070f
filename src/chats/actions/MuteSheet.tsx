/*
 * Shows the choices of `MUTE_OPTIONS` as rows of a bottom sheet, with a cancel row below them. It
 * holds no state: the owner sets `visible`, acts on the pick, and has to hide the sheet after a
 * pick as well as on `onClose`.
 */
import { t } from "../../foundation/i18n/translate";
import { BottomSheet } from "../../uikit/modals/BottomSheet";
import { SheetItem } from "../../uikit/modals/SheetItem";
import { SheetTitle } from "../../uikit/modals/SheetTitle";
import { IconBellOff, IconClock, IconClose } from "../../uikit/UiKit";
import { MUTE_OPTIONS, type MuteOption, muteOptionLabel } from "./mute";

interface MuteSheetProps {
  visible: boolean;
  /** Does not close the sheet. */
  onPick(option: MuteOption): unknown;
  /**
   * Shared by the cancel row and `BottomSheet`.
   */
  onClose(): unknown;
}

export function MuteSheet({ visible, onPick, onClose }: MuteSheetProps) {
  return (
    <BottomSheet visible={visible} onClose={onClose} animationType="fade">
      <SheetTitle text={t("chats.mute.title")} />
      {MUTE_OPTIONS.map((option) => (
        <SheetItem
          key={option}
          label={muteOptionLabel(option)}
          Icon={option === "forever" ? IconBellOff : IconClock}
          onPress={() => onPick(option)}
        />
      ))}
      <SheetItem label={t("common.cancel")} Icon={IconClose} onPress={onClose} />
    </BottomSheet>
  );
}
