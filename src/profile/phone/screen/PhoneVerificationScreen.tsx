/*
 * Shows one page of the phone verification at a time, chosen by the kind of the flow's state,
 * inside a step frame with a left and a right button. The typed number is kept here and not in the
 * flow, so it is still there when the user returns from a later page. A submitted number goes to
 * the flow in E.164 form, and the state that follows picks the next page. The chosen country comes
 * back from the picker as a route parameter.
 */
import { useEffect, useState } from "react";
import { t } from "../../../foundation/i18n/translate";
import { closeScreen, useMainNavigation, useRouteParams } from "../../../routes/routes";
import { useAuthStore } from "../../../session/account/authStore";
import { useAppConfigStore } from "../../../session/config/appConfigStore";
import { getDeviceLocale } from "../../../session/device/deviceLocale";
import { useBackKey } from "../../../uikit/frames/useBackKey";
import { OnboardingStep } from "../../../uikit/UiKit";
import { isCurrentPhone } from "../flow/flowRules";
import { type PhoneVerification, usePhoneVerification } from "../flow/usePhoneVerification";
import { defaultPhoneCountry, initialRegion } from "../number/countries";
import { type TypedNumber, toE164 } from "../number/numberInput";
import { MethodPage } from "./MethodPage";
import { NumberPage } from "./NumberPage";
import { PaymentPage } from "./PaymentPage";
import { stepTitle } from "./panelViews";
import { SentPage } from "./SentPage";
import { SetbackPage } from "./SetbackPage";

export function PhoneVerificationScreen() {
  const navigation = useMainNavigation();
  const methods = useAppConfigStore((store) => store.config.features.phoneVerificationMethods);
  const currentPhone = useAuthStore((store) => store.user?.phoneNumber);
  const flow = usePhoneVerification(methods);
  const [number, setNumber] = useTypedNumber(currentPhone);

  const { state } = flow;
  // "done" still counts as the number page, so the frame has content until the effect below closes
  // the screen.
  const isOnNumberPage = state.kind === "enterPhone" || state.kind === "done";
  // With a page behind, the left button and the back key return to the number. On the number page
  // and in the disabled state the left button closes the screen instead.
  const hasPageBehind = !isOnNumberPage && state.kind !== "disabled";
  const backToNumber = () => flow.restart();
  useBackKey(hasPageBehind, backToNumber);
  useEffect(() => {
    if (state.kind === "done") closeScreen(navigation);
  }, [state.kind, navigation]);

  // Null while the input makes no usable number. The right button is then disabled, and
  // submitNumber returns early because the page can also submit by itself.
  const candidate = toE164(number.region, number.national);
  function submitNumber(): void {
    if (!candidate) return;
    if (isCurrentPhone(candidate, currentPhone)) flow.restart("alreadyLinked");
    else flow.chooseMethod(candidate);
  }

  // Undefined on pages that have no next step, so the right button gets no handler there.
  const next = isOnNumberPage ? { run: submitNumber, isEnabled: candidate !== null } : codeSubmission(flow);
  const { titleKey, textKey, textParams } = stepTitle(state);
  return (
    <OnboardingStep
      leftLabel={t(hasPageBehind ? "profile.phone.screen.back" : "common.cancel")}
      onLeft={hasPageBehind ? backToNumber : () => closeScreen(navigation)}
      rightLabel={t("profile.phone.screen.next")}
      onRight={next?.run}
      rightEnabled={next?.isEnabled}
      busy={flow.loading}
      title={t(titleKey)}
      text={textKey ? t(textKey, textParams) : undefined}
    >
      {isOnNumberPage && (
        <NumberPage
          number={number}
          notice={state.kind === "enterPhone" ? state.notice : undefined}
          isFirstNumber={!currentPhone}
          onChange={setNumber}
          onSubmit={submitNumber}
        />
      )}
      {state.kind === "chooseMethod" && <MethodPage flow={flow} state={state} />}
      {state.kind === "sent" && <SentPage flow={flow} state={state} />}
      {state.kind === "payment" && <PaymentPage flow={flow} state={state} />}
      {(state.kind === "failed" || state.kind === "limited") && <SetbackPage flow={flow} state={state} />}
    </OnboardingStep>
  );
}

/**
 * Only an SMS attempt is confirmed with the right button. With a code length of 6 it becomes
 * enabled at the sixth character.
 */
function codeSubmission({ state, code, confirmCode }: PhoneVerification) {
  if (state.kind !== "sent" || state.sent.codeType.type !== "sentCodeTypeSms") return undefined;
  return { run: () => confirmCode(), isEnabled: code.length >= state.sent.codeType.length };
}

function useTypedNumber(currentPhone: string | null | undefined) {
  const navigation = useMainNavigation();
  const picked = useRouteParams<"PhoneVerification">()?.country;
  // The initial region is worked out on the first render only, so a later change of the account's
  // number doesn't move it.
  const [number, setNumber] = useState<TypedNumber>(() => ({
    region: initialRegion(currentPhone, getDeviceLocale().country),
    national: "",
  }));

  useEffect(() => {
    // Clearing the parameter below runs this effect again, and that second run ends here. The
    // update in between swaps the region and keeps the digits typed so far.
    if (!picked) return;
    setNumber(({ national }) => ({ region: defaultPhoneCountry(picked), national }));
    // The parameter is cleared, so that picking the same country later applies again.
    navigation.setParams({ country: undefined });
  }, [picked, navigation]);

  return [number, setNumber] as const;
}
