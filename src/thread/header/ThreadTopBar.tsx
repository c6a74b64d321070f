/*
 * Provides the frame of the thread's top row: a back button, a title that takes the free width and
 * an optional right slot. Content comes from the caller as nodes, and ThreadHeaderButtons spaces
 * several buttons within that slot.
 */
import type { ReactNode } from "react";
import { t } from "../../foundation/i18n/translate";
import { makeStyles, spacing, useTheme } from "../../foundation/theme";
import { Pressable, View } from "../../foundation/trackedToolkit";
import { useSafeAreaInsets } from "../../platform/safeArea";
import { IconBack } from "../../uikit/UiKit";

/**
 * Minimum height of the row alone; the top padding is added to it. An inset of 0 gives 6 + 56 =
 * 62, and one of 47 gives 103.
 */
export const THREAD_TOP_BAR_H = 56;
/** Without a status bar above it, the avatar would all but touch the edge. */
const MIN_TOP_INSET = 6;

interface ThreadTopBarProps {
  title: ReactNode;
  /**
   * Leaving it out also omits the wrapper and its margin. An element that itself renders null is
   * still truthy, so the margin stays.
   */
  right?: ReactNode;
  onBack(): void;
}

export function ThreadTopBar({ title, right, onBack }: ThreadTopBarProps) {
  const { colors } = useTheme();
  const styles = useStyles();
  return (
    <View style={[styles.bar, { paddingTop: Math.max(useSafeAreaInsets().top, MIN_TOP_INSET) }]}>
      <View style={styles.row}>
        <Pressable
          accessibilityRole="button"
          accessibilityLabel={t("common.back")}
          hitSlop={8}
          onPress={onBack}
          style={styles.back}
        >
          <IconBack color={colors.ink} size={26} />
        </Pressable>
        <View style={styles.title}>{title}</View>
        {right && <View style={styles.right}>{right}</View>}
      </View>
    </View>
  );
}

export function ThreadHeaderButtons({ children }: { children: ReactNode }) {
  return <View style={useStyles().buttons}>{children}</View>;
}

/**
 * minWidth 0 lets the title shrink below its content's width, so a long name is cut and does not
 * push the right slot out.
 */
const useStyles = makeStyles(({ colors }) => ({
  bar: { zIndex: 1, backgroundColor: colors.background },
  row: { flexDirection: "row", alignItems: "center", minHeight: THREAD_TOP_BAR_H, paddingRight: spacing.lg },
  back: { width: 48, height: THREAD_TOP_BAR_H, alignItems: "center", justifyContent: "center" },
  title: { flex: 1, minWidth: 0 },
  right: { marginLeft: spacing.md },
  buttons: { flexDirection: "row", alignItems: "center", gap: spacing.lg },
}));
