/*
 * Asks the user to approve a browser's sign-in to the admin console and shows how it went. What is
 * drawn follows from the state of useAdminLogin: a spinner until the lookup ends, then the
 * question with its buttons or an error, and a closing page once the sign-in is accepted. The
 * screen keeps no state of its own.
 */
import { t } from "../../foundation/i18n/translate";
import { fontSize, lineHeight, makeStyles, radius, spacing, useTheme } from "../../foundation/theme";
import { ActivityIndicator, Text, View } from "../../foundation/trackedToolkit";
import { useMainNavigation, useRouteParams } from "../../routes/routes";
import { Note } from "../../uikit/forms/Note";
import { IconCheck, IconGlobe, InlineNotice, PrimaryButton, SecondaryButton } from "../../uikit/UiKit";
import type { AdminLoginRequest } from "../../wire/linking";
import { FlowHeading, FlowPage } from "../FlowPage";
import { RoundBadge } from "../RoundBadge";
import { useAdminLogin } from "./useAdminLogin";
import { shortUserAgent } from "./userAgent";

export function AdminLoginScreen() {
  const { colors } = useTheme();
  const navigation = useMainNavigation();
  // The hook looks the request up again whenever this object changes identity, so the route's
  // params have to stay the same object between renders. A fresh object each time would restart
  // the lookup without end.
  const { request, error, status, accept } = useAdminLogin(useRouteParams<"AdminLogin">());
  const leave = () => navigation.goBack();

  // This has to come before the other return, because request is still set after acceptance and
  // the question would be drawn again.
  if (status === "accepted") {
    return (
      <FlowPage underHeader>
        <FlowHeading
          picture={<RoundBadge Icon={IconCheck} />}
          title={t("adminLogin.doneTitle")}
          text={t("adminLogin.doneBody")}
        />
        <PrimaryButton title={t("common.done")} onPress={leave} />
      </FlowPage>
    );
  }
  // The blocks do not exclude each other. A failed lookup leaves only the error, while a failed
  // acceptance keeps the request too, so the question stays and its button can be pressed again.
  return (
    <FlowPage underHeader>
      {!request && !error && <ActivityIndicator size="large" color={colors.brand} />}
      {request && (
        <>
          <Question request={request} />
          <PrimaryButton title={t("adminLogin.accept")} loading={status === "accepting"} onPress={accept} />
          <SecondaryButton title={t("common.cancel")} onPress={leave} />
        </>
      )}
      {error && (
        <View>
          <InlineNotice text={error} />
          <SecondaryButton title={t("common.close")} onPress={leave} />
        </View>
      )}
    </FlowPage>
  );
}

/**
 * Either detail can be missing: without a short form of the user agent the heading has no text,
 * and without an address the note is left out. The warning is shown in each case.
 */
function Question({ request: { userAgent, ip } }: { request: AdminLoginRequest }) {
  const styles = useStyles();
  return (
    <>
      <View>
        <FlowHeading
          picture={<RoundBadge Icon={IconGlobe} />}
          title={t("adminLogin.confirmTitle")}
          text={shortUserAgent(userAgent) ?? undefined}
        />
        {ip ? <Note>{t("adminLogin.ip", { ip })}</Note> : null}
      </View>
      <Text accessibilityRole="alert" style={styles.warning}>
        {t("adminLogin.confirmWarning")}
      </Text>
    </>
  );
}

const useStyles = makeStyles(({ colors }) => ({
  warning: {
    marginVertical: spacing.sm,
    padding: spacing.md,
    borderWidth: 1,
    borderColor: colors.danger,
    borderRadius: radius.md,
    color: colors.ink,
    fontSize: fontSize.sm,
    lineHeight: lineHeight.sm,
  },
}));
