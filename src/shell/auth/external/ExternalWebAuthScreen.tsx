/*
 * Opens the provider's page in the browser and waits for the sign-in to come back.
 * followBrowserSignIn does the waiting and reports through three callbacks: progress changes the
 * hint, a result is applied with the navigation, and a failure replaces the page with an error.
 * Leaving the screen stops the following.
 */
import { useCallback, useEffect, useState } from "react";
import { t } from "../../../foundation/i18n/translate";
import { spacing, useTheme } from "../../../foundation/theme";
import { ActivityIndicator, Alert, Linking, StyleSheet, View } from "../../../foundation/trackedToolkit";
import { useAuthNavigation, useRouteParams } from "../../../routes/routes";
import { applyExternalResponse } from "../../../session/signIn/authResult";
import { PrimaryButton, SecondaryButton } from "../../../uikit/UiKit";
import { Page } from "../common/Page";
import { PageHeading } from "../common/PageHeading";
import { followBrowserSignIn } from "./browserSignIn";

/** Stands by while a sign-in runs in the browser because the provider's own app cannot do it. */
export function ExternalWebAuthScreen() {
  const navigation = useAuthNavigation();
  const signIn = useRouteParams<"ExternalWebAuth">();
  const { colors } = useTheme();
  const [ready, setReady] = useState(false);
  const [failure, setFailure] = useState<string>();
  const leave = () => navigation.goBack();

  // The braces keep the promise from being returned, since an effect may return only a cleanup
  // function. The stable identity means that the effect below runs again for a new address, not on
  // every redraw.
  const openBrowser = useCallback(() => {
    Linking.openURL(signIn.authUrl).catch(() => setFailure(t("auth.browserOpenFailed")));
  }, [signIn.authUrl]);

  useEffect(openBrowser, [openBrowser]);
  // The function that followBrowserSignIn returns serves as the cleanup, so unmounting ends the
  // poll and removes the listeners.
  useEffect(
    () =>
      followBrowserSignIn(signIn, {
        onReady: setReady,
        // The promise is handed back so that a rejection while applying the result is caught by
        // the follower and arrives at onFailure.
        onResult: (result) => applyExternalResponse(result, navigation),
        onFailure: setFailure,
      }),
    [signIn, navigation],
  );

  // Nothing sets the failure back to undefined, so starting over means leaving this screen.
  if (failure !== undefined) {
    return (
      <Page centred>
        <PageHeading title={t("auth.webAuthFailedTitle")} text={failure} />
        <PrimaryButton title={t("auth.startOver")} onPress={leave} />
      </Page>
    );
  }
  return (
    <Page centred>
      <ActivityIndicator aria-hidden size="large" color={colors.brand} style={styles.spinner} />
      <PageHeading
        title={t("auth.continueLoginVia", { provider: signIn.title })}
        text={t(ready ? "auth.webAuthReadyHint" : "auth.webAuthOpenedHint")}
      />
      <View style={styles.actions}>
        <SecondaryButton title={t("auth.reopenBrowser")} onPress={openBrowser} />
        <SecondaryButton
          variant="ghost"
          title={t("common.cancelAction")}
          onPress={() => confirmCancel(leave)}
        />
      </View>
    </Page>
  );
}

/**
 * The sign-in goes on behind the question; only the destructive choice leaves the screen and so
 * stops it.
 */
function confirmCancel(leave: () => void): void {
  Alert.alert(t("auth.cancelLoginTitle"), t("auth.cancelLoginMessage"), [
    { text: t("auth.continueLogin"), style: "cancel" },
    { text: t("common.cancelAction"), style: "destructive", onPress: leave },
  ]);
}

const styles = StyleSheet.create({
  spinner: { marginBottom: spacing.xl },
  actions: { gap: spacing.sm },
});
