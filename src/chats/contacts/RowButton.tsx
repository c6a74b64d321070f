import { useState } from "react";
import { fontSize, fontWeight, makeStyles, radius, spacing, useTheme } from "../../foundation/theme";
import { ActivityIndicator, StyleSheet, Text } from "../../foundation/trackedToolkit";
import { PressableScale } from "../../uikit/UiKit";

interface RowButtonProps {
  title: string;
  /** The button is busy until this has ended. */
  onPress(): Promise<void>;
}

/** The small filled button at the end of a person's row. */
export function RowButton({ title, onPress }: RowButtonProps) {
  const { colors } = useTheme();
  const styles = useStyles();
  const [busy, setBusy] = useState(false);

  function press() {
    setBusy(true);
    return onPress().finally(() => setBusy(false));
  }

  return (
    <PressableScale
      accessibilityRole="button"
      accessibilityState={{ busy, disabled: busy }}
      disabled={busy}
      hitSlop={0}
      onPress={press}
      style={[styles.button, busy && styles.busy]}
    >
      {/* The title keeps its room under the spinner, so that the row does not shift. */}
      <Text style={[styles.title, busy && styles.unseen]}>{title}</Text>
      {busy && <ActivityIndicator aria-hidden color={colors.onAccent} style={StyleSheet.absoluteFill} />}
    </PressableScale>
  );
}

const useStyles = makeStyles(({ colors }) => ({
  button: {
    minHeight: 34,
    paddingHorizontal: spacing.md,
    borderRadius: radius.sm,
    backgroundColor: colors.brand,
    justifyContent: "center",
  },
  busy: { opacity: 0.5 },
  title: { color: colors.onAccent, fontSize: fontSize.sm, fontWeight: fontWeight.semibold },
  unseen: { opacity: 0 },
}));
