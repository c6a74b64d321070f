/*
 * Draws a tick box with its label as one pressable row, so that a press on the label toggles it
 * too. The box holds no state: it shows `checked` as given and reports presses, and the tick moves
 * only when the caller passes a new value.
 */
import type { ReactNode } from "react";
import {
  fontSize,
  lineHeight,
  makeStyles,
  spacing,
  useScaledLineHeight,
  useTheme,
} from "../../foundation/theme";
import { Pressable, Text, View } from "../../foundation/trackedToolkit";
import { IconCheck } from "../icons/actions";

interface CheckboxProps {
  checked: boolean;
  onToggle(): unknown;
  /**
   * Colours the border of an unticked box. The checked style comes later in the style list and
   * wins, so a ticked box looks the same either way.
   */
  invalid?: boolean;
  /** The label: a plain text, or elements that bring their own style. */
  children?: ReactNode;
  accessibilityLabel?: string;
}

/**
 * Used both for the box and for centring it on the first line: with a scaled line height of 30,
 * the top margin is (30 - 20) / 2 = 5.
 */
const BOX_SIZE = 20;

export function Checkbox({ checked, onToggle, invalid, children, accessibilityLabel }: CheckboxProps) {
  const { colors } = useTheme();
  const styles = useStyles();
  // Level with the first line of the label, however large its type.
  const marginTop = (useScaledLineHeight(lineHeight.md) - BOX_SIZE) / 2;
  return (
    <Pressable
      accessibilityRole="checkbox"
      accessibilityLabel={accessibilityLabel}
      accessibilityState={{ checked }}
      hitSlop={{ top: 4, bottom: 4 }}
      onPress={onToggle}
      style={styles.row}
    >
      <View style={[styles.box, { marginTop }, invalid && styles.invalid, checked && styles.checked]}>
        {checked && <IconCheck color={colors.onAccent} size={14} />}
      </View>
      <View style={styles.label}>
        {typeof children === "string" ? <Text style={styles.text}>{children}</Text> : children}
      </View>
    </Pressable>
  );
}

/**
 * The row aligns to the top, so that a label of several lines leaves the box beside its first
 * line.
 */
const useStyles = makeStyles(({ colors }) => ({
  row: { flexDirection: "row", alignItems: "flex-start", gap: spacing.md },
  box: {
    width: BOX_SIZE,
    height: BOX_SIZE,
    borderWidth: 1.5,
    borderRadius: 5,
    borderColor: colors.muted,
    alignItems: "center",
    justifyContent: "center",
  },
  invalid: { borderColor: colors.danger },
  checked: { borderColor: colors.brand, backgroundColor: colors.brand },
  label: { flex: 1 },
  text: { color: colors.ink, fontSize: fontSize.sm, lineHeight: lineHeight.md },
}));
