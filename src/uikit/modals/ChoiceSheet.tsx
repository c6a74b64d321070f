import { t } from "../../foundation/i18n/translate";
import { fontSize, fontWeight, makeStyles, spacing } from "../../foundation/theme";
import { ScrollView, Text } from "../../foundation/trackedToolkit";
import { IconClose } from "../icons/actions";
import { BottomSheet } from "./BottomSheet";
import { type SheetAction, SheetItem } from "./SheetItem";

export interface Choice extends Omit<SheetAction, "disabled"> {
  key: string;
}

interface ChoiceSheetProps {
  visible: boolean;
  title?: string;
  items: readonly Choice[];
  onClose(): unknown;
}

/** Closes itself before the chosen action runs. */
export function ChoiceSheet({ visible, title, items, onClose }: ChoiceSheetProps) {
  const styles = useStyles();
  return (
    <BottomSheet visible={visible} onClose={onClose} animationType="fade">
      {title ? (
        <Text accessibilityRole="header" style={styles.title}>
          {title}
        </Text>
      ) : null}
      <ScrollView bounces={false}>
        {items.map(({ key, onPress, ...item }) => (
          <SheetItem
            key={key}
            {...item}
            onPress={() => {
              onClose();
              onPress();
            }}
          />
        ))}
      </ScrollView>
      <SheetItem label={t("common.cancel")} Icon={IconClose} onPress={onClose} />
    </BottomSheet>
  );
}

const useStyles = makeStyles(({ colors }) => ({
  title: {
    paddingHorizontal: spacing.lg,
    paddingVertical: spacing.sm,
    color: colors.ink,
    fontSize: fontSize.sm,
    fontWeight: fontWeight.semibold,
  },
}));
