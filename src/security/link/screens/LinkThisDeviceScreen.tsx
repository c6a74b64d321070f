/*
 * Shows one link session in two forms, a QR code to scan and a code to type, for the phone that
 * will let this device in. `useLinkSession` fetches the session, renews it when it expires and
 * polls until the phone has approved; the screen only draws what it gives. A failure adds a notice
 * with a retry button, and the last button leads to the ordinary login.
 */
import { t } from "../../../foundation/i18n/translate";
import { makeStyles, radius } from "../../../foundation/theme";
import { View } from "../../../foundation/trackedToolkit";
import { useAuthNavigation } from "../../../routes/routes";
import { useAuthStore } from "../../../session/account/authStore";
import { sessionEndedText } from "../../../session/account/stage";
import { TextButton } from "../../../uikit/buttons/TextButton";
import { Note } from "../../../uikit/forms/Note";
import { InlineNotice, QrCode, SecondaryButton } from "../../../uikit/UiKit";
import { FlowHeading, FlowPage } from "../../FlowPage";
import { ShownCode } from "../../ShownCode";
import { useLinkSession } from "./useLinkSession";

/**
 * The code and the box around it share this size, so the two must change together.
 */
const QR_SIZE = 260;

/** A tablet signs in here. Once it is linked, the app leaves the sign-in screens by itself. */
export function LinkThisDeviceScreen() {
  const styles = useStyles();
  const navigation = useAuthNavigation();
  // Says why the former session ended, if there is such a text.
  const endedText = sessionEndedText(useAuthStore((state) => state.sessionEndReason));
  const { session, error, retry } = useLinkSession();

  return (
    <FlowPage>
      <FlowHeading title={t("deviceLink.thisTitle")} text={t("deviceLink.thisSteps")} isList />
      {endedText && <InlineNotice text={endedText} />}
      <View style={styles.qrBox}>{session && <QrCode value={session.qr} size={QR_SIZE} />}</View>
      {session && <ShownCode hint={t("deviceLink.codeHint")} code={session.code} />}
      {error && (
        <View>
          <InlineNotice text={error} />
          <SecondaryButton title={t("common.retry")} onPress={retry} />
        </View>
      )}
      <Note>{t("deviceLink.thisFootnote")}</Note>
      <TextButton title={t("deviceLink.iAmPhone")} onPress={() => navigation.navigate("Login")} />
    </FlowPage>
  );
}

/**
 * The box has a fixed size of its own, so the layout does not jump when the first code arrives.
 * Clipping keeps the corners of the code within the rounded ones.
 */
const useStyles = makeStyles(({ colors }) => ({
  qrBox: {
    width: QR_SIZE,
    height: QR_SIZE,
    alignSelf: "center",
    borderRadius: radius.lg,
    backgroundColor: colors.surface,
    overflow: "hidden",
  },
}));
