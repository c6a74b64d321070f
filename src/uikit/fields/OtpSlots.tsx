import { t } from "../../foundation/i18n/translate";
import { fontSize, fontWeight, makeStyles, spacing } from "../../foundation/theme";
import { Text, View } from "../../foundation/trackedToolkit";
import { CodeBox, CodeEntry, digitsOf } from "./codeEntry";

interface OtpSlotsProps {
  value: string;
  onChange(digits: string): unknown;
  length?: number;
  /** Called on the change that fills the last box; not when a full code is merely edited. */
  onComplete?(digits: string): unknown;
  /** The return key. */
  onSubmit?(): unknown;
  error?: boolean;
  autoFocus?: boolean;
}

/** The boxes of a one-time code that came by e-mail or SMS. */
export function OtpSlots({
  value,
  onChange,
  length = 6,
  onComplete,
  onSubmit,
  error,
  autoFocus = true,
}: OtpSlotsProps) {
  const styles = useStyles();
  const shown = digitsOf(value, length);
  const current = Math.min(shown.length, length - 1);

  function change(text: string) {
    const digits = digitsOf(text, length);
    onChange(digits);
    if (digits.length === length && shown.length < length) onComplete?.(digits);
  }

  return (
    <CodeEntry
      accessibilityLabel={t("common.verificationCode")}
      value={shown}
      onChangeText={change}
      onSubmitEditing={onSubmit}
      textContentType="oneTimeCode"
      autoComplete="one-time-code"
      autoFocus={autoFocus}
      minHeight={48}
    >
      <View style={styles.row}>
        {Array.from({ length }, (_, index) => (
          <CodeBox key={index} highlighted={index === current} error={error} style={styles.slot}>
            <Text style={styles.digit}>{shown[index]}</Text>
          </CodeBox>
        ))}
      </View>
    </CodeEntry>
  );
}

const useStyles = makeStyles(({ colors }) => ({
  row: { flexDirection: "row", gap: spacing.sm },
  // Gives way below 44 only where the code would otherwise not fit.
  slot: { flexGrow: 1, flexShrink: 1, flexBasis: 44, height: 56 },
  digit: { color: colors.ink, fontSize: fontSize.lg, fontWeight: fontWeight.bold },
}));
