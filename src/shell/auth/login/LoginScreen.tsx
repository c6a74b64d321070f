/*
 * Puts together the login screen: two forms behind tabs, the external providers, and a notice on
 * why the last session ended. The state of signing in and one busy flag live in the screen and are
 * passed down, so a request from either form or a provider holds the others too. Beside the
 * drawing, the screen resumes interrupted work: a sign-up by its starting tab, and a recovery by
 * navigating onward. It also checks the server and asks for a fresh configuration.
 */
import { useCallback, useEffect, useState } from "react";
import { t } from "../../../foundation/i18n/translate";
import { spacing } from "../../../foundation/theme";
import { StyleSheet, View } from "../../../foundation/trackedToolkit";
import { useFocusEffect } from "../../../platform/navigation";
import { type AuthNavigation, useAuthNavigation } from "../../../routes/routes";
import { useAuthStore } from "../../../session/account/authStore";
import { sessionEndedText } from "../../../session/account/stage";
import { useAppConfigStore } from "../../../session/config/appConfigStore";
import { keptRecovery, useRecoveryDraftStore } from "../../../session/signIn/recoveryDraft";
import { useRequestedRecoveryStore } from "../../../session/signIn/requestedRecovery";
import { TextButton } from "../../../uikit/buttons/TextButton";
import { useBusyFlag } from "../../../uikit/forms/busyFlag";
import { AnimatedSlogan, InlineNotice, ProviderIconRow, TabChips } from "../../../uikit/UiKit";
import { Page } from "../common/Page";
import { SignUpForm } from "../signUp/SignUpForm";
import { keptSignUp } from "../signUp/signUpDraft";
import { FoldingMascot } from "./FoldingMascot";
import { SignInForm } from "./SignInForm";
import { TopBar } from "./TopBar";
import { useBackendCheck } from "./useBackendCheck";
import { useExternalProviders } from "./useExternalProviders";
import { useFreshConfig } from "./useFreshConfig";
import { useSignIn } from "./useSignIn";

type Tab = "signIn" | "signUp";

export function LoginScreen() {
  const navigation = useAuthNavigation();
  const busy = useBusyFlag();
  // Held here, so that what was typed outlives a look at the other tab.
  const signIn = useSignIn(navigation, busy);
  const providers = useExternalProviders(navigation, busy.loading, busy.setLoading);
  const canSignUp = useAppConfigStore((state) => state.config.features.signUp);
  // The kept sign-up is looked at only on the first render; afterwards the tab follows the user.
  const [tab, setTab] = useState<Tab>(() => (keptSignUp() ? "signUp" : "signIn"));
  // The configuration can change while the sign-up is open. Setting the state during the render
  // makes React render again before it shows anything, so the form never appears without its tab.
  if (!canSignUp && tab === "signUp") setTab("signIn");
  useRequestedRecovery(navigation);
  useKeptRecovery(navigation);
  useBackendCheck();
  useFreshConfig();

  return (
    <Page>
      <TopBar />
      <FoldingMascot shown={tab === "signIn"} />
      <AnimatedSlogan style={styles.block} />
      <SessionEnded onRecover={signIn.openRecovery} />
      {canSignUp && <Tabs active={tab} onChange={setTab} />}
      {tab === "signIn" ? <SignInForm {...signIn} /> : <SignUpForm navigation={navigation} {...busy} />}
      <ProviderIconRow caption={t("auth.otherSignInMethods")} providers={providers} />
    </Page>
  );
}

/** Goes on with what the user has signed out for. */
function useRequestedRecovery(navigation: AuthNavigation): void {
  const email = useRequestedRecoveryStore((store) => store.email);
  useEffect(() => {
    if (email === null) return;
    // Cleared before navigating, or coming back to this screen would send the user to the recovery
    // again. The effect then runs once more with null and stops at the check above.
    useRequestedRecoveryStore.setState({ email: null });
    navigation.navigate("RecoveryEmail", { email });
  }, [email, navigation]);
}

/** Goes on with a recovery after a reload of the page. Whoever has come back to this screen has given it up. */
function useKeptRecovery(navigation: AuthNavigation): void {
  // Runs on each focus, not only on mounting, which is how a return to this screen is noticed. The
  // stable callback keeps it from running again on every render.
  useFocusEffect(
    useCallback(() => {
      const { draft, start, clear } = useRecoveryDraftStore.getState();
      // A draft in memory means that the user was in the recovery and came back, so it is cleared.
      // Without one, for instance after a reload, a kept recovery is put into the store and
      // continued; if there is none, the store is cleared as well.
      const kept = draft ? undefined : keptRecovery();
      if (!kept) return clear();
      start(kept);
      navigation.navigate("RecoveryCode");
    }, [navigation]),
  );
}

function SessionEnded({ onRecover }: { onRecover(): void }) {
  const reason = useAuthStore((state) => state.sessionEndReason);
  const text = sessionEndedText(reason);
  return (
    <>
      {text ? <InlineNotice text={text} /> : null}
      {reason === "superseded" && (
        <TextButton
          title={t("primarySwitch.superseded.recover")}
          onPress={onRecover}
          style={styles.recover}
        />
      )}
    </>
  );
}

function Tabs({ active, onChange }: { active: Tab; onChange(tab: Tab): void }) {
  // `as const` keeps the keys as literals, so that `onChange` receives a `Tab` and not just a
  // string.
  const items = [
    { key: "signIn", label: t("auth.tabSignIn") },
    { key: "signUp", label: t("auth.tabSignUp") },
  ] as const;
  return (
    <View style={styles.block}>
      <TabChips variant="segmented" items={items} active={active} onChange={onChange} />
    </View>
  );
}

const styles = StyleSheet.create({
  block: { marginBottom: spacing.lg },
  // It belongs to the notice above, whose margin it takes back.
  recover: { marginTop: -spacing.lg, marginBottom: spacing.sm },
});
