/*
 * Lets the user of the waiting phone confirm the switch by a call to a given number or by a code
 * from an SMS. The card holds the one code that was sent: while there is one, its type decides
 * whether the call or the code field is shown, and the send buttons are hidden. The call is found
 * out by polling and the SMS code is sent once it is full. Either way a completed switch leads to
 * refreshPrimarySwitch, which moves the phone on, and letting go of the code brings the buttons
 * back.
 */
import { useEffect, useState } from "react";
import { bestEffort } from "../../../foundation/async/bestEffort";
import { ApiErrorCode, isApiError } from "../../../foundation/errors/apiError";
import { t } from "../../../foundation/i18n/translate";
import { spacing, useTheme } from "../../../foundation/theme";
import { StyleSheet, View } from "../../../foundation/trackedToolkit";
import { useLatest } from "../../../foundation/useLatest";
import { setRepeating } from "../../../platform/clock";
import { dial } from "../../../profile/phone/dial";
import { formatPhoneE164 } from "../../../profile/phone/formatPhone";
import { knownMethods } from "../../../profile/phone/methods";
import { Note } from "../../../uikit/forms/Note";
import { IconCard, IconPhone, OtpSlots, PrimaryButton, SecondaryButton } from "../../../uikit/UiKit";
import type { PhoneMethod, SentCode } from "../../../wire/phoneCheck";
import { ShownCode } from "../../ShownCode";
import { primarySwitchApi } from "../primarySwitchApi";
import { refreshPrimarySwitch } from "../refreshPrimarySwitch";
import type { SwitchAction } from "./useSwitchAction";

const CALL_POLL_MS = 3000;
/** An SMS costs the service money, so beside a call it is offered only after this many calls have not come. */
const MISSED_CALLS_BEFORE_SMS = 2;
/**
 * After one of these errors the held code is given up. After another error the field is emptied
 * but stays, so the same code can be typed again.
 */
const DEAD_CODE_ERRORS = [
  ApiErrorCode.CodeExpired,
  ApiErrorCode.CodeAttemptsExceeded,
  ApiErrorCode.AuthHashInvalid,
];

/** Confirms the switch with the account's phone number. */
export function PhoneCard({ offered, action }: { offered: readonly string[]; action: SwitchAction }) {
  const { colors } = useTheme();
  const [sent, setSent] = useState<SentCode>();
  // It lives as long as the card, so a card that is mounted anew counts from 0.
  const [missedCalls, setMissedCalls] = useState(0);

  const methods = knownMethods(offered);
  const canCall = methods.includes("incomingCall");
  // With both methods on offer the SMS is hidden at 0 and 1 missed calls and appears at 2. Without
  // the call there is nothing to wait for, and it is there at once.
  const canText = methods.includes("sms") && (!canCall || missedCalls >= MISSED_CALLS_BEFORE_SMS);
  const sendButton = (method: PhoneMethod, title: string) => (
    <SecondaryButton
      title={title}
      disabled={action.busy}
      onPress={() => action.run(async () => setSent((await primarySwitchApi.sendCode(method)).data))}
    />
  );

  // Clearing the sent code unmounts AwaitedCall, and that stops its polling. Only a call that has
  // not come adds to the count.
  function endCall(hasCome: boolean): void {
    setSent(undefined);
    if (hasCome) void refreshPrimarySwitch();
    else setMissedCalls(missedCalls + 1);
  }

  return (
    <IconCard
      icon={<IconPhone color={colors.brand} size={22} />}
      title={t("primarySwitch.phoneTitle")}
      text={t("primarySwitch.byPhoneHint")}
    >
      <View style={styles.controls}>
        {sent?.codeType.type === "sentCodeTypeIncomingCall" && (
          <AwaitedCall authHash={sent.authHash} callPhone={sent.codeType.callPhone} onEnd={endCall} />
        )}
        {sent?.codeType.type === "sentCodeTypeSms" && (
          <SmsCode
            authHash={sent.authHash}
            length={sent.codeType.length}
            action={action}
            onEnd={() => setSent(undefined)}
          />
        )}
        {!sent && canCall && sendButton("incomingCall", t("primarySwitch.byPhone"))}
        {!sent && canText && sendButton("sms", t("primarySwitch.sendSms"))}
      </View>
    </IconCard>
  );
}

interface AwaitedCallProps {
  authHash: string;
  callPhone: string;
  onEnd(hasCome: boolean): void;
}

function AwaitedCall({ authHash, callPhone, onEnd }: AwaitedCallProps) {
  // PhoneCard passes a new onEnd with each render. Through the ref the poll calls the newest one,
  // with the current count of missed calls, and the interval need not start again.
  const latest = useLatest(onEnd);
  useEffect(() => {
    // A status request may still be under way when the effect is cleaned up. Without this flag its
    // late answer could end a call that is no longer shown, and count it as missed.
    let isWaiting = true;
    async function poll(): Promise<void> {
      const { type } = (await primarySwitchApi.getCodeStatus(authHash)).data;
      const hasCome = type === "primarySwitchCompleted";
      if (isWaiting && (hasCome || type === "phoneStatusExpired")) latest.current(hasCome);
    }
    // The first question goes out after one interval, not at once. A failed poll ends nothing, as
    // the next tick asks again.
    const stop = setRepeating(() => bestEffort(poll(), "[primary] опрос звонка не удался:"), CALL_POLL_MS);
    return () => {
      isWaiting = false;
      stop();
    };
  }, [authHash, latest]);

  return (
    <>
      <ShownCode compact hint={t("profile.callToNumber")} code={formatPhoneE164(callPhone)} />
      <PrimaryButton title={t("profile.callButton")} onPress={() => dial(callPhone)} />
      <Note>{t("profile.callHint")}</Note>
    </>
  );
}

interface SmsCodeProps {
  authHash: string;
  length: number;
  action: SwitchAction;
  onEnd(): void;
}

function SmsCode({ authHash, length, action, onEnd }: SmsCodeProps) {
  const [code, setCode] = useState("");

  async function confirm(digits: string): Promise<void> {
    try {
      const { data } = await primarySwitchApi.confirmCode(authHash, digits);
      // The code is let go whatever type the answer has, and before the switch is read anew, so
      // the spent field does not stay during that read.
      onEnd();
      if (data.type === "primarySwitchCompleted") await refreshPrimarySwitch();
    } catch (error) {
      setCode("");
      // No other code can be asked for while this one is held, so a dead one is let go.
      if (DEAD_CODE_ERRORS.some((dead) => isApiError(error, dead))) onEnd();
      // The error is passed on to action.run, so that the user hears of it even when the field has
      // gone.
      throw error;
    }
  }

  function type(digits: string): void {
    setCode(digits);
    // With a length of 6, five digits only fill the field and the sixth sends them. A running
    // action keeps a second confirmation from starting.
    if (digits.length === length && !action.busy) void action.run(() => confirm(digits));
  }

  return <OtpSlots value={code} length={length} onChange={type} />;
}

const styles = StyleSheet.create({ controls: { gap: spacing.sm, marginTop: spacing.xs } });
