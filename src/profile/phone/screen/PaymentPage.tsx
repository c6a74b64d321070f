/*
 * Shows the payment step for one phone and method. A ready payment offers the send, a possible one
 * offers to pay, and otherwise a hint tells why neither can be done. The call alternative is
 * independent of these and may stand below each of them.
 */
import { t } from "../../../foundation/i18n/translate";
import { PrimaryButton, SecondaryButton } from "../../../uikit/UiKit";
import { buttonFor, Hint, PageBody, type PageProps } from "./pageParts";
import { paymentView } from "./panelViews";

export function PaymentPage({ flow, state }: PageProps<"payment">) {
  const { phone, method } = state;
  const { canPay, unsupported, ready, callInstead } = paymentView(
    flow.available,
    flow.payment,
    flow.paymentOptions,
  );
  // This text is used only when the page is not ready and paying is impossible.
  const whyNot = unsupported ? "payment.unsupported" : "profile.phone.payment.unavailable";
  return (
    <PageBody>
      {!ready && <Hint>{t(canPay ? "profile.phone.payment.paidHint" : whyNot)}</Hint>}
      {ready && (
        <PrimaryButton
          {...buttonFor(flow, phone, { method, labelKey: "profile.phone.retry.other" })}
          loading={flow.loading}
        />
      )}
      {!ready && canPay && (
        <PrimaryButton
          title={t("profile.phone.payment.pay")}
          loading={flow.loading}
          onPress={() => flow.openPayment(state)}
        />
      )}
      {callInstead && <SecondaryButton variant="ghost" {...buttonFor(flow, phone, callInstead)} />}
    </PageBody>
  );
}
