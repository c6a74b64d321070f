/*
 * Ties one phone verification flow to a React screen. The hook creates the flow, subscribes to its
 * store and returns the flow's actions together with the state and values derived from it. The
 * private hooks below it bring in what happens outside the flow: changed methods, clock ticks, an
 * awaited call, the account's own number and the payment. So data goes from the store into a
 * render, and events return through dispatch or the flow's methods.
 */
import { useEffect, useReducer, useState } from "react";
import { bestEffort } from "../../../foundation/async/bestEffort";
import { secondsUntil } from "../../../foundation/format/secondsUntil";
import { onForeground } from "../../../foundation/onForeground";
import { useLatest } from "../../../foundation/useLatest";
import { now, setRepeating } from "../../../platform/clock";
import { useStore } from "../../../platform/store";
import { useAuthStore } from "../../../session/account/authStore";
import { PHONE_VERIFICATION_PRODUCT } from "../../../wire/payments";
import { usePaymentOptions } from "../../payments/paymentOptions";
import { usePhonePaymentStore } from "../../payments/phonePaymentStore";
import { dial } from "../dial";
import { optionKeys, tierOf } from "../methods";
import { isCurrentPhone } from "./flowRules";
import { awaitsCall, methodsSignature, type PhonePanelState } from "./panelState";
import { createPhoneFlow, type PhoneFlow } from "./phoneFlow";
import { watchCall } from "./watchCall";

const TICK_MS = 1000;

export type PhoneVerification = ReturnType<typeof usePhoneVerification>;

export function usePhoneVerification(methods: readonly string[]) {
  // The initializer keeps one flow for the life of the component. A later change of the methods
  // does not rebuild it and arrives through useConfiguredMethods instead.
  const [flow] = useState(() => createPhoneFlow(methods));
  const { state, code, unansweredCode, loading, offer } = useStore(flow.store);
  const options = offer?.data ?? null;
  const available = optionKeys(options?.options ?? []);

  useEffect(() => {
    bestEffort(flow.resume(), "[phone] начатая попытка не прочитана:");
    // React calls this as a bare function when the component unmounts, so abandonRequests must not
    // rely on `this`.
    return flow.abandonRequests;
  }, [flow]);
  useConfiguredMethods(flow, state, methods);
  useCountdowns(flow, state);
  useCallPolling(flow, state);
  useOwnNumber(flow, state);
  const paidTier = usePaidTier(flow, state, available);

  // Later keys win, so a named field below would replace an action of the same name. The remaining
  // seconds are computed anew in each render, and useCountdowns supplies those renders.
  return {
    ...flow.actions,
    ...paidTier,
    state,
    code,
    isUnanswered: code !== "" && code === unansweredCode,
    loading,
    options,
    optionsFailed: offer?.failed ?? false,
    available,
    secondsLeft: state.kind === "sent" ? secondsUntil(state.deadlineMs, now()) : 0,
    dial,
  };
}

function useConfiguredMethods(flow: PhoneFlow, { kind }: PhonePanelState, methods: readonly string[]): void {
  // The effect compares this string, so a new array with the same content does not dispatch again.
  const signature = methodsSignature(methods);
  // biome-ignore lint/correctness/useExhaustiveDependencies: a page that comes up after an attempt must be judged too
  useEffect(
    () => flow.dispatch({ type: "methodsChanged", methods: signature.split(",") }),
    [flow, signature, kind],
  );
}

/** Redraws the screen each second while it shows something that follows the clock. */
function useCountdowns(flow: PhoneFlow, { kind, flood }: PhonePanelState): void {
  const [, redraw] = useReducer((ticks: number) => ticks + 1, 0);
  // A flood limit counts on whichever page it is present, not only on the two timed ones.
  const isCounting = kind === "sent" || kind === "limited" || flood !== undefined;
  useEffect(() => {
    if (!isCounting) return;
    return setRepeating(() => {
      // The tick first lets the flow drop a limit that has run out. The redraw is still needed,
      // because the remaining seconds change while the state stays the same.
      flow.dispatch({ type: "floodExpired", nowMs: now() });
      redraw();
    }, TICK_MS);
  }, [flow, isCounting]);
}

function useCallPolling(flow: PhoneFlow, state: PhonePanelState): void {
  const call = awaitsCall(state) ? state : undefined;
  const latestCall = useLatest(call);
  // Polling is tied to the hash alone. A new state object for the same attempt leaves the timers
  // running, while a new hash, or none, stops the old watch through the effect's cleanup.
  const authHash = call?.sent.authHash;
  useEffect(() => {
    if (authHash !== undefined && latestCall.current) return watchCall(flow, latestCall.current);
  }, [flow, authHash, latestCall]);
}

/** When the answer to a confirmation was lost, only the account's own record tells that the number is confirmed. */
function useOwnNumber(flow: PhoneFlow, state: PhonePanelState): void {
  const ownNumber = useAuthStore(({ user }) => user?.phoneNumber);
  const isConfirmed = "phone" in state && isCurrentPhone(state.phone, ownNumber);
  useEffect(() => {
    if (isConfirmed) flow.dispatch({ type: "confirmed" });
  }, [flow, isConfirmed]);
}

/**
 * It stands outside the hook so that its identity is stable, and the promise is dropped on
 * purpose.
 */
const refreshPayment = () => void usePhonePaymentStore.getState().refresh();

function usePaidTier(flow: PhoneFlow, state: PhonePanelState, available: readonly string[]) {
  // One paid key such as "sms:paid" is enough. Without one the payment is not refreshed here on
  // mount.
  const isOffered = available.some((key) => tierOf(key) === "paid");
  const paymentOptions = usePaymentOptions([PHONE_VERIFICATION_PRODUCT], isOffered);
  const payment = usePhonePaymentStore((store) => store.state);
  // Off the payment page the phone and method are undefined, which keeps the effect that sends
  // idle.
  const page = state.kind === "payment" ? state : undefined;
  const { phone, method, awaiting } = page ?? {};

  useEffect(() => {
    if (isOffered) refreshPayment();
  }, [isOffered]);
  useEffect(() => (awaiting ? onForeground(refreshPayment) : undefined), [awaiting]);

  // This depends on plain values and not on the state, so a send that is refused is not repeated.
  const maySend = payment?.type === "phoneVerificationPaid" && page?.flood?.method !== method;
  // With the payment reported as paid, the send starts without a tap. If the page's flood limit
  // names "sms" and the method is "sms", maySend is false. A limit on another method does not
  // block it.
  useEffect(() => {
    if (maySend && phone && method) void flow.sendAfterPayment(phone, method);
  }, [flow, maySend, phone, method]);

  return { payment, paymentOptions };
}
