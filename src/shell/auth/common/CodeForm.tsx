import { t } from "../../../foundation/i18n/translate";
import { spacing } from "../../../foundation/theme";
import { StyleSheet, View } from "../../../foundation/trackedToolkit";
import { InlineNotice, OtpSlots, PrimaryButton } from "../../../uikit/UiKit";
import { TextButton } from "./TextButton";

interface CodeFormProps {
  code: string;
  onChange(code: string): void;
  length: number;
  /** Whether the server managed to send the e-mail. */
  delivered: boolean;
  submitTitle: string;
  loading: boolean;
  /** Runs when the last digit arrives, from the button, and from the return key even if digits are missing. */
  onSubmit(code: string): unknown;
  resendInSeconds: number;
  onResend(): unknown;
}

/** Where a code that came by e-mail is typed, sent and asked for again. */
export function CodeForm(props: CodeFormProps) {
  const { code, onChange, length, delivered, submitTitle, loading, onSubmit, onResend } = props;
  const seconds = props.resendInSeconds;
  const submit = () => onSubmit(code);
  return (
    <>
      {!delivered && <InlineNotice text={t("auth.emailNotDelivered")} />}
      <OtpSlots value={code} length={length} onChange={onChange} onComplete={onSubmit} onSubmit={submit} />
      <View style={styles.actions}>
        <PrimaryButton
          title={submitTitle}
          disabled={code.length !== length}
          loading={loading}
          onPress={submit}
        />
        <TextButton
          title={seconds > 0 ? t("auth.resendIn", { seconds }) : t("auth.resend")}
          disabled={seconds > 0}
          onPress={onResend}
        />
      </View>
    </>
  );
}

const styles = StyleSheet.create({ actions: { marginTop: spacing.xl, gap: spacing.sm } });
