/*
 * Drives the PIN entry dialogue as pure steps. The caller starts a flow, passes every entered PIN
 * with the latest flow to `advancePinFlow`, and keeps the flow that comes back until the result is
 * "done". The PINs are only collected and compared with each other; whether the current one is
 * right is not decided here.
 */
import { t } from "../../foundation/i18n/translate";

export type PinFlowMode = "set" | "change" | "remove" | "onboarding";

export interface PinFlow {
  mode: PinFlowMode;
  step: "current" | "new" | "repeat";
  currentPin?: string;
  newPin?: string;
}

/** "done" without a `pin` asks for the PIN to be removed. */
export type PinFlowResult =
  { kind: "step" | "mismatch"; flow: PinFlow } | { kind: "done"; pin?: string; currentPin?: string };

export function startPinFlow(mode: PinFlowMode): PinFlow {
  return { mode, step: mode === "change" || mode === "remove" ? "current" : "new" };
}

/**
 * `newPin` is split off, so no later flow carries it unless the "new" step sets it again.
 */
export function advancePinFlow({ newPin, ...flow }: PinFlow, pin: string): PinFlowResult {
  switch (flow.step) {
    case "current":
      if (flow.mode === "remove") return { kind: "done", currentPin: pin };
      return { kind: "step", flow: { ...flow, step: "new", currentPin: pin } };
    case "new":
      return { kind: "step", flow: { ...flow, step: "repeat", newPin: pin } };
    case "repeat":
      // `currentPin` stays in the flow, so after a mismatch only the new PIN is entered again.
      if (pin !== newPin) return { kind: "mismatch", flow: { ...flow, step: "new" } };
      return flow.currentPin ? { kind: "done", pin, currentPin: flow.currentPin } : { kind: "done", pin };
  }
}

export function pinStepTexts({ mode, step }: PinFlow): { title: string; text: string } {
  if (step === "current") {
    const text = t(mode === "remove" ? "pin.setup.removeText" : "pin.setup.currentText");
    return { title: t("pin.setup.currentTitle"), text };
  }
  if (step === "repeat") return { title: t("pin.setup.repeatTitle"), text: t("pin.setup.repeatText") };
  return mode === "onboarding"
    ? { title: t("pin.setup.onboardingTitle"), text: t("pin.setup.onboardingText") }
    : { title: t("pin.setup.newTitle"), text: t("pin.setup.newText") };
}
