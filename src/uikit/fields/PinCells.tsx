/*
 * Draws a PIN as a row of cells that show dots in place of digits. The text typed into the entry
 * is reduced to digits and handed to the parent, which owns the value and passes it back. A
 * rejection shows as the error colour and, when the parent raises the key, as a shake of the row.
 */
import { makeStyles, spacing } from "../../foundation/theme";
import { Animated, View } from "../../foundation/trackedToolkit";
import { CodeBox, CodeEntry, digitsOf } from "./codeEntry";
import { useShake } from "./useShake";

interface PinCellsProps {
  value: string;
  onChange(digits: string): unknown;
  length: number;
  /** The return key. */
  onSubmit?(): unknown;
  error?: boolean;
  /** Raise it by one for every rejected PIN, and the cells shake. */
  shakeKey?: number;
  accessibilityLabel: string;
  autoFocus?: boolean;
  disabled?: boolean;
}

export function PinCells({
  value,
  onChange,
  length,
  onSubmit,
  error = false,
  shakeKey = 0,
  accessibilityLabel,
  autoFocus = true,
  disabled = false,
}: PinCellsProps) {
  const styles = useStyles();
  // `error` decides whether a key already raised at mount still counts as a rejection to shake
  // for.
  const translateX = useShake(shakeKey, error);
  const digits = digitsOf(value, length);

  // With "27" and a length of 4, cells 0 and 1 hold dots and cell 2 is highlighted. Once the PIN
  // is full, no index equals its length, so no cell is highlighted.
  return (
    <CodeEntry
      accessibilityLabel={accessibilityLabel}
      value={digits}
      onChangeText={(text) => onChange(digitsOf(text, length))}
      onSubmitEditing={onSubmit}
      maxLength={length}
      secureTextEntry
      contextMenuHidden
      autoComplete="off"
      autoFocus={autoFocus}
      disabled={disabled}
      minHeight={64}
    >
      <Animated.View style={[styles.row, disabled && styles.disabled, { transform: [{ translateX }] }]}>
        {Array.from({ length }, (_, index) => (
          <CodeBox key={index} highlighted={index === digits.length} error={error} style={styles.cell}>
            {index < digits.length && <View style={styles.dot} />}
          </CodeBox>
        ))}
      </Animated.View>
    </CodeEntry>
  );
}

const useStyles = makeStyles(({ colors }) => ({
  row: { flexDirection: "row", justifyContent: "center", gap: spacing.md },
  disabled: { opacity: 0.5 },
  cell: { width: 52, height: 60 },
  dot: { width: 14, height: 14, borderRadius: 7, backgroundColor: colors.ink },
}));
