/*
 * Draws the tray with the two choices for a message that was not sent: try again or give up. It
 * keeps no state and only calls back. The caller supplies the measured width, the side and the
 * indent that line the tray up with its bubble.
 */
import { t } from "../../../foundation/i18n/translate";
import { makeStyles, radius, spacing, useTheme } from "../../../foundation/theme";
import { Pressable, View } from "../../../foundation/trackedToolkit";
import { IconClose, IconRefresh } from "../../../uikit/UiKit";
import type { UnderBubble } from "../../chrome/looks";

const BUTTON_SIZE = 44;
/**
 * Room for both buttons with one small gap each: 88 plus twice spacing.sm.
 */
export const FAILED_TRAY_MIN_WIDTH = 2 * (BUTTON_SIZE + spacing.sm);
const ICON_SIZE = 18;
/** How much of the tray hides under the bubble. */
const TUCKED = 11;

interface MessageFailedActionsProps extends UnderBubble {
  /** The tray's upper edge is tucked under a bubble. */
  tucked: boolean;
  onRetry(): void;
  onCancel(): void;
  /** This is the width of the bubble above, and 0 until that is measured. */
  width: number;
}

export function MessageFailedActions(props: MessageFailedActionsProps) {
  // Until the bubble is measured, width is 0 and is left out, so the tray takes its natural size.
  // A measured width below the minimum does not win: at 60 the tray still has
  // FAILED_TRAY_MIN_WIDTH.
  const { onRetry, onCancel, width, tucked, alignEnd, indent } = props;
  const styles = useStyles();
  const { colors } = useTheme();
  return (
    <View
      style={[
        styles.tray,
        tucked && styles.tucked,
        { alignSelf: alignEnd ? "flex-end" : "flex-start", marginHorizontal: indent },
        width > 0 && { width },
      ]}
    >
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

/**
 * The negative margin pulls the tray up under the bubble, and the equal padding pushes the buttons
 * back down into view. The tucked style must come after tray in the list, because it replaces its
 * marginTop.
 */
const useStyles = makeStyles(({ colors }) => ({
  tray: {
    flexDirection: "row",
    justifyContent: "space-evenly",
    minWidth: FAILED_TRAY_MIN_WIDTH,
    marginTop: spacing.xs,
    borderBottomLeftRadius: radius.lg,
    borderBottomRightRadius: radius.lg,
    backgroundColor: colors.brandHalf,
  },
  tucked: { marginTop: -TUCKED, paddingTop: TUCKED, zIndex: -1 },
  button: { width: BUTTON_SIZE, height: BUTTON_SIZE, alignItems: "center", justifyContent: "center" },
}));
