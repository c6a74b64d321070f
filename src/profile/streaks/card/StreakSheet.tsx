/*
 * Shows the streak card under a title in a bottom sheet that can scroll.
 */
import { t } from "../../../foundation/i18n/translate";
import { BottomSheet } from "../../../uikit/modals/BottomSheet";
import { SheetScrollView } from "../../../uikit/modals/SheetScrollView";
import { SheetTitle } from "../../../uikit/modals/SheetTitle";
import { StreakCardBody } from "./StreakCardBody";
import type { StreakCardProps } from "./useStreakCard";

interface StreakSheetProps extends StreakCardProps {
  visible: boolean;
  onClose(): void;
  style?: string;
}

/**
 * The animate flag is taken out of the card props and joined with visible, so the body gets false
 * while the sheet is closed. The style stays inside the rest props.
 */
export function StreakSheet({ visible, onClose, animate, ...card }: StreakSheetProps) {
  return (
    <BottomSheet visible={visible} onClose={onClose} animationType="fade">
      <SheetTitle text={t("streak.card.title")} />
      <SheetScrollView>
        <StreakCardBody {...card} animate={visible && animate} />
      </SheetScrollView>
    </BottomSheet>
  );
}
