// This folder runs the verification of a number for one screen: it sends codes, confirms them, hands the paid tier
// over to the cabinet, and signs in anew with the session that a confirmed number brings.

import { rereadOwnProfile } from "../../../chatdata/directory/ownProfile";
import { bestEffort } from "../../../foundation/async/bestEffort";
import { onlyLatest } from "../../../foundation/async/onlyLatest";
import { alertError } from "../../../foundation/errors/alertFailure";
import {
  ApiErrorCode,
  getErrorCode,
  getErrorParams,
  getRetryAfter,
} from "../../../foundation/errors/apiError";
import { t } from "../../../foundation/i18n/translate";
import { Linking } from "../../../foundation/trackedToolkit";
import { now } from "../../../platform/clock";
import { create } from "../../../platform/store";
import { useAuthStore } from "../../../session/account/authStore";
import { PHONE_VERIFICATION_PRODUCT } from "../../../wire/payments";
import type { PhoneConfirmation, PhoneVerificationOptions } from "../../../wire/phoneCheck";
import { paymentsApi } from "../../payments/paymentsApi";
import { usePhonePaymentStore } from "../../payments/phonePaymentStore";
import { methodOf, tierOf } from "../methods";
import { verificationApi } from "../verificationApi";
import { needsPayment, sendErrorOutcome } from "./flowRules";
import { keepAttempt, readKeptAttempt } from "./keptAttempt";
import {
  type Attempt,
  awaitsCall,
  initialPanelState,
  type PanelNotice,
  type PhonePanelEvent,
  type PhonePanelState,
  reducePanel,
  type StateOf,
} from "./panelState";

/** This is also the wait of a flood error that names none. */
const SMS_COOLDOWN_S = 60;
const DEFAULT_LIMIT_WAIT_S = 3600;

interface FlowState {
  state: PhonePanelState;
  /** What was sent last can still prove its number while the user looks at the other pages. */
  underWay?: StateOf<"sent">;
  code: string;
  loading: boolean;
  /** The server's answer to this code has not come. It may have taken the code all the same. */
  unansweredCode?: string;
  /** These are the options of the last number that was asked about. `data` is null until they have come. */
  offer?: { phone: string; data: PhoneVerificationOptions | null; failed: boolean };
}

export type PhoneFlow = ReturnType<typeof createPhoneFlow>;

export function createPhoneFlow(methods: readonly string[]) {
  const store = create<FlowState>()(() => ({ state: initialPanelState(methods), code: "", loading: false }));
  const { getState: get, setState: set } = store;
  const beginRequest = onlyLatest();
  let areOptionsStale = false;

  function dispatch(event: PhonePanelEvent): void {
    const before = get().state;
    const state = reducePanel(before, event);
    set({ state });
    if (state.kind === "sent") set({ underWay: state });
    if (state.kind === "failed") set({ underWay: undefined });
    if (state !== before && [before.kind, state.kind].includes("sent"))
      bestEffort(keepAttempt(state), "[phone] попытка не сохранена:");
  }

  /** Goes on with an attempt that was under way when the app or the screen was closed. */
  async function resume(): Promise<void> {
    const attempt = await readKeptAttempt();
    if (!attempt) return;
    dispatch({ type: "resumed", attempt });
    if (get().state === attempt) await loadOptions(attempt.phone);
  }

  function abandonRequests(): void {
    beginRequest();
    set({ loading: false });
  }

  /** Shows the spinner, and hands on the answer or the failure only while it is still wanted. */
  async function request<T>(
    work: Promise<T>,
    onAnswer: (answer: T) => unknown,
    onFailure: (error: unknown) => void,
  ) {
    const isWanted = beginRequest();
    set({ loading: true });
    const [outcome] = await Promise.allSettled([work]);
    if (!isWanted()) return;
    set({ loading: false });
    if (outcome.status === "fulfilled") await onAnswer(outcome.value);
    else onFailure(outcome.reason);
  }

  async function loadOptions(phone: string): Promise<void> {
    const offer = { phone, data: null, failed: false };
    areOptionsStale = false;
    set({ offer });
    const [outcome] = await Promise.allSettled([verificationApi.getOptions(phone)]);
    if (get().offer !== offer) return;
    if (outcome.status === "fulfilled") return set({ offer: { ...offer, data: outcome.value.data } });
    const isLinked = getErrorCode(outcome.reason) === ApiErrorCode.PhoneAlreadyLinked;
    if (!isLinked) return set({ offer: { ...offer, failed: true } });
    areOptionsStale = true;
    const { state } = get();
    // A resumed call hears by itself that it has succeeded, and needs the new session that comes with that.
    if ("phone" in state && !awaitsCall(state)) finishLinked();
  }

  /** The server says that the number is the account's. The app did not know, so an answer that told it was lost. */
  function finishLinked(): void {
    void rereadOwnProfile();
    dispatch({ type: "confirmed" });
  }

  function reloadOptions(): void {
    const { state } = get();
    if (state.kind === "chooseMethod") void loadOptions(state.phone);
  }

  function chooseMethod(phone: string, notice?: PanelNotice): void {
    abandonRequests();
    const wasChoosing = get().state.kind === "chooseMethod";
    dispatch({ type: "chooseMethod", phone, notice });
    if (get().offer?.phone !== phone || (areOptionsStale && !wasChoosing)) void loadOptions(phone);
  }

  function restart(notice?: PanelNotice): void {
    abandonRequests();
    dispatch({ type: "restart", notice });
  }

  function handleSendFailure(error: unknown, { phone, method }: Attempt): void {
    const code = getErrorCode(error);
    if (code === ApiErrorCode.AuthHashInvalid) set({ underWay: undefined });
    const outcome = sendErrorOutcome(code);
    switch (outcome.kind) {
      case "payment":
        dispatch({ type: "paymentRequired", phone, method });
        void usePhonePaymentStore.getState().refresh();
        break;
      case "flood":
        dispatch({
          type: "floodWait",
          method,
          retryAfter: getRetryAfter(error, SMS_COOLDOWN_S),
          nowMs: now(),
        });
        break;
      case "limited": {
        const named = getErrorParams(error).window;
        const window = named === "month" || named === "pack" ? named : "day";
        const retryAfter = getRetryAfter(error, DEFAULT_LIMIT_WAIT_S);
        areOptionsStale = true;
        dispatch({ type: "limited", phone, method, window, retryAfter, nowMs: now() });
        break;
      }
      case "choose":
        set({ code: "" });
        if (outcome.reloadOptions) void loadOptions(phone);
        chooseMethod(phone, outcome.notice);
        break;
      case "alreadyLinked":
        finishLinked();
        break;
      case "occupied":
        set({ code: "" });
        restart("phoneOccupied");
    }
  }

  function attemptFor(phone: string): StateOf<"sent"> | undefined {
    const { underWay } = get();
    return underWay?.phone === phone && underWay.deadlineMs > now() ? underWay : undefined;
  }

  /** Returns to what the method has sent already. Only from there is it sent again. */
  async function send(phone: string, method: string): Promise<void> {
    abandonRequests();
    const attempt = attemptFor(phone);
    if (attempt?.method === method && get().state.kind !== "sent")
      return dispatch({ type: "resumed", attempt });
    const isPaid = usePhonePaymentStore.getState().state?.type === "phoneVerificationPaid";
    if (!isPaid && needsPayment(method, get().offer?.data ?? null)) {
      return dispatch({ type: "paymentRequired", phone, method });
    }
    await request(
      verificationApi.sendCode(phone, methodOf(method), tierOf(method)),
      ({ data: sent }) => {
        const cooldownSec = sent.codeType.type === "sentCodeTypeSms" ? SMS_COOLDOWN_S : 0;
        areOptionsStale = true;
        set({ code: "" });
        dispatch({ type: "sent", phone, method, sent, cooldownSec, nowMs: now() });
      },
      (error) => handleSendFailure(error, { phone, method }),
    );
  }

  function sendAfterPayment(phone: string, method: string): Promise<void> {
    areOptionsStale = true;
    return send(phone, method);
  }

  function openPayment(attempt: Attempt): Promise<void> {
    const alertNotOpened = () => alertError(t("profile.phone.payment.openFailed"));
    const markOpened = () => dispatch({ type: "paymentOpened" });
    return request(
      paymentsApi.exportCabinetToken(PHONE_VERIFICATION_PRODUCT, attempt.phone),
      ({ url }) => request(Linking.openURL(url), markOpened, alertNotOpened),
      (error) => (getErrorCode(error) ? handleSendFailure(error, attempt) : alertNotOpened()),
    );
  }

  async function finish({ user, tokens }: PhoneConfirmation): Promise<void> {
    const { linked, setAuth } = useAuthStore.getState();
    await setAuth(user, tokens.accessToken, tokens.refreshToken, { linked });
    dispatch({ type: "confirmed" });
    set({ code: "" });
  }

  /** This is never abandoned: once the server has taken the code, the old session is gone. */
  async function confirmCode(code = get().code): Promise<void> {
    const { state } = get();
    if (state.kind !== "sent") return;
    const { authHash } = state.sent;
    set({ loading: true });
    try {
      await finish((await verificationApi.confirm(authHash, code)).data);
    } catch (error) {
      const refusal = codeRefusalOf(error, authHash);
      const isAnswered = getErrorCode(error) !== undefined;
      set(isAnswered ? { code: "" } : { unansweredCode: code });
      if (refusal) dispatch(refusal);
      else if (isAnswered) handleSendFailure(error, state);
      else void rereadOwnProfile();
    }
    set({ loading: false });
  }

  return {
    store,
    dispatch,
    resume,
    abandonRequests,
    handleSendFailure,
    sendAfterPayment,
    finish,
    actions: {
      setCode: (code: string) => set({ code }),
      reloadOptions,
      chooseMethod,
      restart,
      send,
      attemptFor,
      confirmCode,
      openPayment,
    },
  };
}

function codeRefusalOf(error: unknown, authHash: string): PhonePanelEvent | undefined {
  switch (getErrorCode(error)) {
    case ApiErrorCode.CodeInvalid:
      return { type: "codeRejected", authHash, attemptsLeft: getErrorParams(error).attemptsLeft ?? 0 };
    case ApiErrorCode.CodeAttemptsExceeded:
      return { type: "codeFailed", authHash, reason: "attemptsExceeded" };
    case ApiErrorCode.CodeExpired:
      return { type: "codeFailed", authHash, reason: "codeExpired" };
    default:
      return undefined;
  }
}
