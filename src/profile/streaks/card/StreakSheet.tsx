import { t } from "../../../foundation/i18n/translate";
import { ScrollView } from "../../../foundation/trackedToolkit";
import { BottomSheet } from "../../../uikit/modals/BottomSheet";
import { SheetTitle } from "../../../uikit/modals/SheetTitle";
import { StreakCardBody } from "./StreakCardBody";
import type { StreakCardProps } from "./useStreakCard";

interface StreakSheetProps extends StreakCardProps {
  visible: boolean;
  onClose(): void;
  style?: string;
}

export function StreakSheet({ visible, onClose, animate, ...card }: StreakSheetProps) {
  return (
    <BottomSheet visible={visible} onClose={onClose} animationType="fade">
      <SheetTitle text={t("streak.card.title")} />
      <ScrollView>
        <StreakCardBody {...card} animate={visible && animate} />
      </ScrollView>
    </BottomSheet>
  );
}
