/*
 * Draws one round icon button with its caption below, for a row of actions on a hero.
 */
import type { ReactNode } from "react";
import { fontSize, fontWeight, makeStyles, spacing } from "../../foundation/theme";
import { Text, View } from "../../foundation/trackedToolkit";
import { IconButton } from "../../uikit/UiKit";

const BUTTON_SIZE = 48;

interface HeroActionProps {
  label: string;
  onPress(): unknown;
  /** The icon. */
  children: ReactNode;
}

/**
 * The label names the button for screen readers, so the visible caption is hidden from them;
 * otherwise it would be read twice.
 */
export function HeroAction({ label, onPress, children }: HeroActionProps) {
  const styles = useStyles();
  return (
    <View style={styles.column}>
      <IconButton round tone="hero" size={BUTTON_SIZE} accessibilityLabel={label} onPress={onPress}>
        {children}
      </IconButton>
      <Text aria-hidden numberOfLines={1} style={styles.label}>
        {label}
      </Text>
    </View>
  );
}

/**
 * Columns may shrink to 88 but no further; a longer caption is cut to one line.
 */
const useStyles = makeStyles(({ colors }) => ({
  column: { minWidth: 88, flexShrink: 1, alignItems: "center", gap: spacing.xs },
  label: { color: colors.onHero, fontSize: fontSize.xs, fontWeight: fontWeight.medium },
}));
