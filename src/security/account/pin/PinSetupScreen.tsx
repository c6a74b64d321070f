/*
 * Shows the steps of setting, changing or removing a PIN, either as a screen of its own or as a
 * demand that cannot be put off. The hook usePinSetup holds the flow and sends the requests; the
 * screen draws its state and hands it two ways out, close and leave. Which of them really closes
 * or postpones anything depends on the mode and on whether the PIN is required.
 */
import { t } from "../../../foundation/i18n/translate";
import { spacing } from "../../../foundation/theme";
import { StyleSheet, View } from "../../../foundation/trackedToolkit";
import { closeScreen, useMainNavigation, useRouteParams } from "../../../routes/routes";
import { type PinFlowMode, pinStepTexts } from "../../../session/pin/pinFlow";
import { PIN_LENGTH } from "../../../session/pin/pinRules";
import { pinWaitLine } from "../../../session/pin/pinTexts";
import { Note } from "../../../uikit/forms/Note";
import { useBackKey } from "../../../uikit/frames/useBackKey";
import { OnboardingStep, PinCells } from "../../../uikit/UiKit";
import { ErrorNote } from "../../ErrorNote";
import { postponePinOffer } from "./pinOffer";
import { usePinSetup } from "./usePinSetup";

/**
 * The key remounts the screen when the mode changes. Without it the hook would keep the flow of
 * the old mode, since it reads the mode for its first state only once.
 */
export function PinSetupRoute() {
  const { mode } = useRouteParams<"PinSetup">();
  return <PinSetupScreen key={mode} mode={mode} />;
}

/** This is all that the app shows while the server demands a PIN. The stage changes once it is set. */
export function PinSetupRequiredRoute() {
  return <PinSetupScreen mode="onboarding" required />;
}

export function PinSetupScreen({ mode, required = false }: { mode: PinFlowMode; required?: boolean }) {
  const navigation = useMainNavigation();
  const setup = usePinSetup(mode, required, close, leave);
  const { title, text } = pinStepTexts(setup.flow);
  const canPostpone = mode === "onboarding" && !required;
  // While a PIN is required the callback does nothing, so the key offers no way round the demand.
  // For an offer it does the same as "Later".
  useBackKey(required || canPostpone, () => canPostpone && leave());

  function close(): void {
    if (!required) closeScreen(navigation);
  }

  // Serves the left button, the back key and a cancelled question in the hook. The postponement
  // marks the store before its first await, so closing need not wait for the answer to be saved.
  function leave(): void {
    if (canPostpone) void postponePinOffer();
    close();
  }

  // The cells are keyed by step, so each new step mounts fresh ones and nothing of the previous
  // entry carries over.
  return (
    <OnboardingStep
      title={title}
      text={text}
      busy={setup.busy}
      leftLabel={required ? undefined : t(canPostpone ? "pin.setup.later" : "common.cancel")}
      onLeft={leave}
      rightLabel={t("pin.setup.next")}
      rightEnabled={setup.canGoOn}
      onRight={setup.goOn}
    >
      <PinCells
        key={setup.flow.step}
        accessibilityLabel={title}
        length={PIN_LENGTH}
        value={setup.pin}
        onChange={setup.type}
        error={setup.error !== null}
        shakeKey={setup.shakeKey}
        disabled={setup.isLocked}
      />
      <View style={styles.lines}>
        <ErrorNote text={setup.error} />
        {setup.isLocked && <Note>{pinWaitLine(setup.pause)}</Note>}
      </View>
    </OnboardingStep>
  );
}

const styles = StyleSheet.create({ lines: { gap: spacing.sm, padding: spacing.lg } });
