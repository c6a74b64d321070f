/*
 * Turns the verification state, the options on offer and the current time into text keys and
 * button actions, without React and without reading a clock. Texts leave here as keys with
 * parameters, and the caller translates them. stepTitle serves the frame around the pages, and the
 * other views serve single pages. A PanelAction from one of these views goes through sendButton
 * before it is shown, which may replace its label with a countdown. Options are compared by their
 * full key, such as "sms:free", so the method and the tier must both match.
 */
import { secondsUntil } from "../../../foundation/format/secondsUntil";
// These rules say what each page of the verification shows. `available` are the option keys that the server
// offers for the number.

import type { TextKey } from "../../../foundation/i18n/bundles";
import type { PhoneVerificationPaymentState } from "../../../wire/payments";
import type { PhoneVerificationOption, PhoneVerificationOptions } from "../../../wire/phoneCheck";
import { cabinetReachable, type PaymentOptionsView } from "../../payments/paymentOptions";
import type { PanelNotice, PhonePanelState, StateOf } from "../flow/panelState";
import { formatPhoneE164 } from "../formatPhone";
import { firstMethod, hasOtherMethod, knownOptions, methodOf, optionKey } from "../methods";

/** A call that was placed at the last moment may still be confirmed, so another is not offered at once. */
export const RETRY_GRACE_MS = 10_000;
const HOUR_S = 3600;
const DAY_S = 24 * HOUR_S;
const FREE_CALL = optionKey("incomingCall", "free");

type Params = Record<string, string | number>;
type Available = readonly string[];

export interface PanelText {
  key: TextKey;
  params?: Params;
}

/**
 * `method` is a full option key such as "sms:free", not the bare method.
 */
export interface PanelAction {
  method: string;
  labelKey: TextKey;
}

export const noticeKey = (notice: PanelNotice): TextKey => `profile.phone.notice.${notice}`;

/**
 * Rounds up and gives at least 1: 7,201 seconds make 3 hours, and 0 seconds still make 1.
 */
export const hoursFrom = (seconds: number) => Math.max(1, Math.ceil(seconds / HOUR_S));

/**
 * Reduces an option key to the part that the text keys use. A method that firstMethod doesn't pick
 * becomes "other", so the texts need an entry for that too.
 */
const methodName = (key: string) => firstMethod([methodOf(key)]) ?? "other";

const retryAction = (method: string): PanelAction => ({
  method,
  labelKey: `profile.phone.retry.${methodName(method)}`,
});

/**
 * A null textKey leaves the frame without text below the title. The switch has no default, so
 * under strict null checks a new kind of state fails to compile until it has a title.
 */
export function stepTitle(state: PhonePanelState): {
  titleKey: TextKey;
  textKey: TextKey | null;
  textParams?: Params;
} {
  switch (state.kind) {
    case "enterPhone":
    case "done":
      return { titleKey: "profile.phone.screen.enterTitle", textKey: "profile.phone.screen.enterText" };
    case "chooseMethod": {
      const textParams = { phone: formatPhoneE164(state.phone) };
      return { titleKey: "profile.phone.choose.title", textKey: "profile.phone.choose.text", textParams };
    }
    case "sent": {
      // Everything but a call gets the title for a code, a code type unknown to the app included.
      const isCall = state.sent.codeType.type === "sentCodeTypeIncomingCall";
      return { titleKey: `profile.phone.screen.${isCall ? "call" : "code"}Title`, textKey: null };
    }
    case "failed":
    case "limited":
      // The kind becomes part of the text key, so renaming a kind means renaming its title text as
      // well.
      return { titleKey: `profile.phone.screen.${state.kind}Title`, textKey: null };
    case "payment":
      return { titleKey: "profile.phone.payment.title", textKey: null };
    case "disabled":
      return { titleKey: "profile.phone.screen.disabledTitle", textKey: "profile.phone.screen.disabledText" };
  }
}

/**
 * A tag is set only where the option can be used without a further payment; a note can stand
 * alone.
 */
interface Remarks {
  tag?: PanelText;
  note?: PanelText;
}

export interface MethodChoice extends PanelAction, Remarks {
  icon: "call" | "sms";
}

/**
 * Without a count, or with a pack that isn't paid, the option is simply marked as paid. In a paid
 * pack a count of 2 gives the tag and "left" with 2, and a count of 0 gives the used-up note
 * without a tag.
 */
function paidRemarks({ left: { pack } = {} }: PhoneVerificationOption, isPackPaid: boolean): Remarks {
  if (pack === undefined || !isPackPaid) return { note: { key: "profile.phone.choose.paid" } };
  if (pack <= 0) return { note: { key: "profile.phone.choose.paidOut" } };
  return {
    tag: { key: "profile.phone.choose.paidTag" },
    note: { key: "profile.phone.choose.left", params: { count: pack } },
  };
}

/**
 * The comparison with 0 keeps a used-up count apart from an absent one, which sets no limit here.
 * With 2 left today and 0 this month the option counts as used up for the month.
 */
function freeRemarks({ left: { day, month } = {} }: PhoneVerificationOption): Remarks {
  if (day === 0) return { note: { key: "profile.phone.choose.freeOutToday" } };
  if (month === 0) return { note: { key: "profile.phone.choose.freeOutMonth" } };
  const tag: PanelText = { key: "profile.phone.choose.free" };
  return day === undefined
    ? { tag }
    : { tag, note: { key: "profile.phone.choose.leftToday", params: { count: day } } };
}

const sentRemarks = (isSms: boolean, phone: string): Remarks => ({
  note: isSms
    ? { key: "profile.phone.smsSentTo", params: { phone: formatPhoneE164(phone) } }
    : { key: "profile.waitingCall" },
});

/** The method of an attempt that is under way leads back to it, and costs nothing. */
export function methodChoices(
  options: PhoneVerificationOptions | null,
  attempt?: StateOf<"sent">,
): MethodChoice[] {
  // Options without a pack are treated as if the pack weren't paid.
  const remarksOn = (entry: PhoneVerificationOption) =>
    entry.tier === "paid" ? paidRemarks(entry, options?.pack?.paid ?? false) : freeRemarks(entry);
  // knownOptions settles which entries are listed and in what order. Null options give an empty
  // list.
  return knownOptions(options?.options ?? []).map((entry) => {
    const method = optionKey(entry.method, entry.tier);
    const isSms = entry.method === "sms";
    // The attempt is matched by the full key, so a free SMS under way doesn't mark the paid SMS.
    return {
      method,
      labelKey: `profile.phone.choose.${isSms ? "sms" : "incomingCall"}`,
      icon: isSms ? "sms" : "call",
      ...(attempt?.method === method ? sentRemarks(isSms, attempt.phone) : remarksOn(entry)),
    };
  });
}

/**
 * Decides whether an action can be sent now or has to count down. The resend time counts only for
 * the method of the attempt under way, and the flood wait only for the method it names. The later
 * of the two applies, and 0 stands for no wait. With a resend at 60,000 and the time at 800, the
 * label becomes the countdown with 60 seconds.
 */
export function sendButton(
  state: PhonePanelState,
  { method, labelKey }: PanelAction,
  nowMs: number,
): PanelAction & { params?: Params; waiting: boolean } {
  const resendAtMs = state.kind === "sent" && state.method === method ? state.resendAtMs : 0;
  const floodUntilMs = state.flood?.method === method ? state.flood.untilMs : 0;
  const seconds = secondsUntil(Math.max(resendAtMs, floodUntilMs), nowMs);
  if (seconds === 0) return { method, labelKey, waiting: false };
  return { method, labelKey: "profile.phone.resendIn", params: { seconds }, waiting: true };
}

export function sentActions(
  { method, sent, deadlineMs }: StateOf<"sent">,
  available: Available,
  nowMs: number,
) {
  // An SMS resend may be shown at once because sendButton adds the countdown to it. A call has to
  // pass its deadline and the grace time first, so a deadline of 120,000 makes it due at 130,000.
  const isDue = sent.codeType.type === "sentCodeTypeSms" || nowMs >= deadlineMs + RETRY_GRACE_MS;
  return {
    resend: isDue && available.includes(method) ? retryAction(method) : undefined,
    chooseOther: hasOtherMethod(available, method),
  };
}

/**
 * Without `retry` the page has no send button, and the lines have to explain why.
 */
export interface SetbackView {
  lines: PanelText[];
  retry?: PanelAction;
  chooseOther: boolean;
}

const DISABLED_LINE: PanelText = { key: "profile.phone.disabled" };

/**
 * The reason "notConfirmed" has a text for each method. Any other reason is itself the end of the
 * text key, so a new reason needs a text of the same name.
 */
export function failedView({ method, reason }: StateOf<"failed">, available: Available): SetbackView {
  const isUnconfirmed = reason === "notConfirmed";
  const line: PanelText = {
    key: isUnconfirmed ? `profile.phone.notConfirmed.${methodName(method)}` : `profile.phone.${reason}`,
  };
  const chooseOther = hasOtherMethod(available, method);
  // A method that is no longer offered can't be retried. The line about being disabled joins in
  // only if there is no other method to choose either.
  if (!available.includes(method))
    return { lines: chooseOther ? [line] : [line, DISABLED_LINE], chooseOther };
  const retry: PanelAction = isUnconfirmed
    ? retryAction(method)
    : { method, labelKey: "profile.phone.newCode" };
  return { lines: [line], retry, chooseOther };
}

export function limitedView(state: StateOf<"limited">, available: Available, nowMs: number): SetbackView {
  const { method, window, retryAtMs } = state;
  const chooseOther = hasOtherMethod(available, method);
  const saying = (line: PanelText) => ({ lines: [line], chooseOther });
  // For a pack the retry time isn't looked at, and no retry is offered.
  if (window === "pack") return saying({ key: "profile.phone.limitedPaid" });

  const seconds = secondsUntil(retryAtMs, nowMs);
  // With 86,401 seconds left, a monthly limit says 2 days, because a started day counts in full.
  // The other window is told in hours by the same rounding.
  if (seconds > 0) {
    return window === "month"
      ? saying({ key: "profile.phone.limitedMonth", params: { days: Math.ceil(seconds / DAY_S) } })
      : saying({ key: "profile.phone.limited", params: { hours: hoursFrom(seconds) } });
  }
  // The wait is over, so the method that met the limit comes first, then the first one on offer.
  // An empty offer leaves no target and ends in the disabled line.
  const target = available.includes(method) ? method : available[0];
  return target
    ? { ...saying({ key: "profile.phone.hint.retry" }), retry: retryAction(target) }
    : saying(DISABLED_LINE);
}

/**
 * Both inputs may be null. A null payment doesn't prevent paying by itself, as only the
 * unavailable state does, but it is never `ready`. The call is suggested instead only in its free
 * tier.
 */
export function paymentView(
  available: Available,
  payment: PhoneVerificationPaymentState | null,
  options: PaymentOptionsView | null,
) {
  const callInstead: PanelAction = { method: FREE_CALL, labelKey: "profile.phone.payment.callInstead" };
  return {
    canPay: cabinetReachable(options) && payment?.type !== "phoneVerificationUnavailable",
    unsupported: options?.kind === "unsupported",
    ready: payment?.type === "phoneVerificationPaid",
    callInstead: available.includes(FREE_CALL) ? callInstead : undefined,
  };
}
