import { useState } from "react";
import { t } from "../../../foundation/i18n/translate";
import { spacing } from "../../../foundation/theme";
import { StyleSheet, View } from "../../../foundation/trackedToolkit";
import { TextButton } from "../../../uikit/buttons/TextButton";
import { InlineNotice, OtpSlots, PrimaryButton } from "../../../uikit/UiKit";
import type { MailedCode } from "./useMailedCode";

interface CodeFormProps {
  entry: MailedCode;
  /** Whether the server managed to send the e-mail. */
  delivered: boolean;
  submitTitle: string;
  /** Never rejects. */
  onResend(): Promise<void>;
}

/** Where a code that came by e-mail is typed, sent and asked for again. The last digit sends it. */
export function CodeForm({ entry, delivered, submitTitle, onResend }: CodeFormProps) {
  const { code, setCode, length, loading } = entry;
  const { seconds } = entry.countdown;
  const [isResending, setResending] = useState(false);
  const submit = () => entry.submit(code);

  // A second press would be refused as too early, just when the new code is on its way.
  async function resend(): Promise<void> {
    setResending(true);
    await onResend();
    setResending(false);
  }

  return (
    <>
      {!delivered && <InlineNotice text={t("auth.emailNotDelivered")} />}
      <OtpSlots value={code} length={length} onChange={setCode} onComplete={entry.submit} onSubmit={submit} />
      <View style={styles.actions}>
        <PrimaryButton
          title={submitTitle}
          disabled={code.length !== length}
          loading={loading}
          onPress={submit}
        />
        <TextButton
          title={seconds > 0 ? t("auth.resendIn", { seconds }) : t("auth.resend")}
          disabled={seconds > 0 || isResending}
          onPress={resend}
        />
      </View>
    </>
  );
}

const styles = StyleSheet.create({ actions: { marginTop: spacing.xl, gap: spacing.sm } });
