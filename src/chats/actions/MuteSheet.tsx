import { t } from "../../foundation/i18n/translate";
import { fontSize, fontWeight, makeStyles, spacing } from "../../foundation/theme";
import { Text } from "../../foundation/trackedToolkit";
import { BottomSheet } from "../../uikit/modals/BottomSheet";
import { SheetItem } from "../../uikit/modals/SheetItem";
import { IconBellOff, IconClock, IconClose } from "../../uikit/UiKit";
import { MUTE_OPTIONS, type MuteOption, muteOptionLabel } from "./mute";

interface MuteSheetProps {
  visible: boolean;
  /** Does not close the sheet. */
  onPick(option: MuteOption): unknown;
  onClose(): unknown;
}

export function MuteSheet({ visible, onPick, onClose }: MuteSheetProps) {
  const styles = useStyles();
  return (
    <BottomSheet visible={visible} onClose={onClose} animationType="fade">
      <Text accessibilityRole="header" style={styles.title}>
        {t("chats.mute.title")}
      </Text>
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

const useStyles = makeStyles(({ colors }) => ({
  title: {
    paddingHorizontal: spacing.lg,
    paddingVertical: spacing.sm,
    color: colors.muted,
    fontSize: fontSize.sm,
    fontWeight: fontWeight.semibold,
  },
}));
