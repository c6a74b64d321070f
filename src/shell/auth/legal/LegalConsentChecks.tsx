/*
 * Shows the two consents as checkboxes whose sentences contain links to the documents. It keeps no
 * state: a toggle hands a complete new value to `onChange`, and the box changes only when the
 * parent passes that value back. The parent also decides when omissions are pointed out, usable
 * for instance after a first attempt to continue.
 */
import { bestEffort } from "../../../foundation/async/bestEffort";
import { t } from "../../../foundation/i18n/translate";
import { fontSize, lineHeight, makeStyles, spacing } from "../../../foundation/theme";
import { Linking, Text, View } from "../../../foundation/trackedToolkit";
import { Checkbox } from "../../../uikit/UiKit";
import { isConsentComplete, type LegalConsent } from "./consent";
import { consentUrl, privacyUrl, termsUrl } from "./legalDocs";

interface LegalConsentChecksProps {
  value: LegalConsent;
  onChange(value: LegalConsent): void;
  /**
   * Turns on the marking of the boxes; the sentence below them additionally disappears by itself
   * once both are ticked.
   */
  showErrors: boolean;
}

export function LegalConsentChecks({ value, onChange, showErrors }: LegalConsentChecksProps) {
  const styles = useStyles();
  const box = (name: keyof LegalConsent) => ({
    checked: value[name],
    invalid: showErrors,
    // The other consent is copied from the current value: toggling the terms on { terms: false,
    // personalData: true } reports both as true.
    onToggle: () => onChange({ ...value, [name]: !value[name] }),
  });

  return (
    <View style={styles.checks}>
      <Checkbox {...box("terms")}>
        <Text style={styles.sentence}>
          {t("auth.consent.termsBefore")}
          <DocumentLink title={t("auth.consent.termsLink")} url={termsUrl()} />
        </Text>
      </Checkbox>
      <Checkbox {...box("personalData")}>
        <Text style={styles.sentence}>
          {t("auth.consent.personalDataBefore")}
          <DocumentLink title={t("auth.consent.personalDataLink")} url={consentUrl()} />
          {t("auth.consent.personalDataMiddle")}
          <DocumentLink title={t("auth.consent.privacyLink")} url={privacyUrl()} />
        </Text>
      </Checkbox>
      {showErrors && !isConsentComplete(value) && (
        <Text accessibilityRole="alert" style={styles.required}>
          {t("auth.consent.required")}
        </Text>
      )}
    </View>
  );
}

/** Without an address it is plain text, and a press on it reaches the checkbox around it. */
function DocumentLink({ title, url }: { title: string; url: string | undefined }) {
  // The hook stands before the early return because React needs the same hooks in each render,
  // even if the address appears later.
  const styles = useStyles();
  if (!url) return <Text>{title}</Text>;
  const open = () => bestEffort(Linking.openURL(url), "[link] документ не открылся:");
  return (
    <Text accessibilityRole="link" suppressHighlighting onPress={open} style={styles.link}>
      {title}
    </Text>
  );
}

const useStyles = makeStyles(({ colors }) => ({
  checks: { gap: spacing.md, marginBottom: spacing.xl, marginHorizontal: spacing.xs },
  sentence: { color: colors.inkSecondary, fontSize: fontSize.sm, lineHeight: lineHeight.md },
  link: { color: colors.brand },
  required: { color: colors.danger, fontSize: fontSize.xs, lineHeight: lineHeight.xs },
}));
