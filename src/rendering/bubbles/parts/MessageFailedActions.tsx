import { t } from "../../../foundation/i18n/translate";
import { makeStyles, radius, spacing, useTheme } from "../../../foundation/theme";
import { Pressable, View } from "../../../foundation/trackedToolkit";
import { IconClose, IconRefresh } from "../../../uikit/UiKit";

const BUTTON_SIZE = 44;
const ICON_SIZE = 18;
/** How much of the tray hides under the bubble. */
const TUCKED = 11;

interface MessageFailedActionsProps {
  onRetry(): void;
  onCancel(): void;
  /** Of the bubble above; 0 until that is measured. */
  width: number;
}

export function MessageFailedActions({ onRetry, onCancel, width }: MessageFailedActionsProps) {
  const styles = useStyles();
  const { colors } = useTheme();
  return (
    <View style={[styles.tray, width > 0 && { width }]}>
      <Pressable
        role="button"
        accessibilityLabel={t("chats.actions.retrySend")}
        onPress={onRetry}
        style={styles.button}
      >
        <IconRefresh color={colors.brand} size={ICON_SIZE} />
      </Pressable>
      <Pressable
        role="button"
        accessibilityLabel={t("chats.actions.cancelSend")}
        onPress={onCancel}
        style={styles.button}
      >
        <IconClose color={colors.danger} size={ICON_SIZE} />
      </Pressable>
    </View>
  );
}

const useStyles = makeStyles(({ colors }) => ({
  tray: {
    flexDirection: "row",
    justifyContent: "space-evenly",
    minWidth: 2 * (BUTTON_SIZE + spacing.sm),
    marginTop: -TUCKED,
    paddingTop: TUCKED,
    borderBottomLeftRadius: radius.lg,
    borderBottomRightRadius: radius.lg,
    backgroundColor: colors.brandHalf,
  },
  button: { width: BUTTON_SIZE, height: BUTTON_SIZE, alignItems: "center", justifyContent: "center" },
}));
