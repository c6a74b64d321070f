/*
 * Leads through the deletion of the account in two steps: the consequences with a box to tick,
 * then a proof by PIN or code. The proof entry lives in useAccountProof, which also supplies the
 * code request and the pause. A complete proof still leads to a last question, and only its
 * confirmation sends the deletion.
 */
import { useState } from "react";
import { t } from "../../../foundation/i18n/translate";
import { spacing } from "../../../foundation/theme";
import { StyleSheet, View } from "../../../foundation/trackedToolkit";
import { useAuthStore } from "../../../session/account/authStore";
import { whileBusy } from "../../../uikit/forms/busyFlag";
import { confirmDestructive } from "../../../uikit/modals/confirmDestructive";
import { Checkbox, InlineNotice, PrimaryButton, SecondaryButton } from "../../../uikit/UiKit";
import { deleteAccount } from "./deleteAccount";
import { ProofForm } from "./ProofForm";
import { ProofSteps } from "./ProofSteps";
import { accountDeletionApi } from "./proofApis";
import type { ProofKind } from "./proofRules";
import { useAccountProof } from "./useAccountProof";

export function DeleteAccountScreen() {
  const email = useAuthStore((state) => state.user?.email);
  const entry = useAccountProof(accountDeletionApi.requestCode);
  // Both flags live here and not in the steps, so the tick is still there when the user comes back
  // from the proof.
  const [isUnderstood, setUnderstood] = useState(false);
  const [isProving, setProving] = useState(false);
  const [busy, setBusy] = useState(false);

  // The form's onPin passes the PIN just typed, while the button passes nothing and proofOf goes
  // by what the entry holds.
  function confirmAndDelete(typed?: string): void {
    // The button's own disabled state does not cover a PIN that arrives through onPin, so busy and
    // pause are checked here. With 30 seconds left, for example, not even the question appears.
    if (busy || entry.pauseSeconds > 0) return;
    const question = {
      title: t("deleteAccount.confirmTitle"),
      message: t("deleteAccount.confirmText"),
      button: t("deleteAccount.confirmAction"),
    };
    // The proof is put together only once the user confirms. A failure goes to the entry, and the
    // screen stays at the proof step for another try.
    confirmDestructive(question, () =>
      whileBusy(setBusy, () => deleteAccount(entry.proofOf(typed)), entry.fail),
    );
  }

  return (
    <ProofSteps
      title={t("deleteAccount.title")}
      subtitle={isProving ? proofHint(entry.kind, email) : t("deleteAccount.consequences")}
      isLoaded={entry.isLoaded}
      onBack={isProving ? () => setProving(false) : undefined}
    >
      {isProving ? (
        <ProofForm entry={entry} disabled={busy} onPin={confirmAndDelete}>
          <SecondaryButton
            variant="dangerOutline"
            title={t("deleteAccount.action")}
            disabled={!entry.isComplete}
            loading={busy}
            onPress={() => confirmAndDelete()}
          />
        </ProofForm>
      ) : (
        <>
          <InlineNotice text={t("deleteAccount.paymentsNote")} />
          <View style={styles.consent}>
            <Checkbox
              accessibilityLabel={t("deleteAccount.understood")}
              checked={isUnderstood}
              onToggle={() => setUnderstood(!isUnderstood)}
            >
              {t("deleteAccount.understood")}
            </Checkbox>
          </View>
          <PrimaryButton
            title={t("security.passwordNext")}
            disabled={!isUnderstood}
            onPress={() => setProving(true)}
          />
        </>
      )}
    </ProofSteps>
  );
}

/**
 * Every kind but a PIN gets the hint for a code, which names the address only when the account has
 * one.
 */
function proofHint(kind: ProofKind, email: string | null | undefined): string {
  if (kind === "pin") return t("deleteAccount.pinHint");
  return email ? t("deleteAccount.codeHintEmail", { email }) : t("deleteAccount.codeHint");
}

const styles = StyleSheet.create({ consent: { marginTop: spacing.sm, marginBottom: spacing.xl } });
