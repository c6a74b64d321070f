/*
 * Shows an attempt that is waiting for its proof: a number to call or a field for the SMS code,
 * followed by the ways out of it. sentActions decides which of the two buttons below the proof
 * appear, and the flow carries out what they start. The code itself is held by the flow, so the
 * field here and the right button of the screen's frame work on the same value.
 */
import { formatCountdown } from "../../../foundation/format/durations";
import { t } from "../../../foundation/i18n/translate";
import { fontSize, fontWeight, lineHeight, makeStyles } from "../../../foundation/theme";
import { Text } from "../../../foundation/trackedToolkit";
import { now } from "../../../platform/clock";
import { InlineNotice, OtpSlots, PrimaryButton, SecondaryButton } from "../../../uikit/UiKit";
import { formatPhoneE164 } from "../formatPhone";
import { buttonFor, ChooseOtherButton, Hint, PageBody, type PageProps, WaitingLine } from "./pageParts";
import { sentActions } from "./panelViews";

/**
 * Keeps a formatted phone number from being split over two lines.
 */
const NO_BREAK_SPACE = "\u00a0";

export function SentPage({ flow, state }: PageProps<"sent">) {
  // The time is read at each render, so a resend that becomes due shows up with the next render.
  const { resend, chooseOther } = sentActions(state, flow.available, now());
  return (
    <PageBody>
      <Proof flow={flow} state={state} />
      {resend && <SecondaryButton {...buttonFor(flow, state.phone, resend)} />}
      {chooseOther && <ChooseOtherButton flow={flow} phone={state.phone} />}
    </PageBody>
  );
}

function Proof({ flow, state: { phone, sent, attemptsLeft } }: PageProps<"sent">) {
  const styles = useStyles();
  const { codeType } = sent;
  switch (codeType.type) {
    case "sentCodeTypeIncomingCall":
      return (
        <>
          <Text style={styles.label}>{t("profile.callToNumber")}</Text>
          <Text style={[styles.figures, styles.number]}>{formatPhoneE164(codeType.callPhone)}</Text>
          <PrimaryButton title={t("profile.callButton")} onPress={() => flow.dial(codeType.callPhone)} />
          <Hint>{t("profile.callHint")}</Hint>
          <Text style={styles.figures}>
            {t("profile.timeLeft", { time: formatCountdown(flow.secondsLeft) })}
          </Text>
          <WaitingLine text={t("profile.waitingCall")} />
        </>
      );
    // onComplete passes the finished code on directly instead of reading flow.code from this
    // render, and `flow.loading ||` skips the call while a request is running. A null attemptsLeft
    // hides its line, while 0 still shows it.
    case "sentCodeTypeSms":
      return (
        <>
          <Text textBreakStrategy="balanced" style={styles.label}>
            {t("profile.phone.smsSentTo", { phone: formatPhoneE164(phone).replaceAll(" ", NO_BREAK_SPACE) })}
          </Text>
          <OtpSlots
            autoFocus
            length={codeType.length}
            value={flow.code}
            onChange={flow.setCode}
            onComplete={(code) => flow.loading || flow.confirmCode(code)}
          />
          {flow.isUnanswered && <InlineNotice text={t("auth.noConnection")} />}
          {attemptsLeft !== null && (
            <InlineNotice text={t("profile.phone.attemptsLeft", { count: attemptsLeft })} />
          )}
        </>
      );
    // A code type unknown to this switch still gives a page, and the buttons below it stay
    // available by the usual rules.
    default:
      return <InlineNotice text={t("profile.phone.updateApp")} />;
  }
}

const useStyles = makeStyles(({ colors }) => ({
  label: { color: colors.muted, fontSize: fontSize.md, lineHeight: lineHeight.md, textAlign: "center" },
  figures: { color: colors.ink, fontSize: fontSize.lg, fontVariant: ["tabular-nums"], textAlign: "center" },
  number: { fontSize: fontSize.xl, fontWeight: fontWeight.bold },
}));
