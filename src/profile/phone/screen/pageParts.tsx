/*
 * Holds what the pages of the verification share: props typed by the kind of state, the buttons
 * that send or lead back to the choice of methods, and the common layout. The buttons take their
 * phone from the page and act through the flow, whose loading flag disables them during a request.
 */
import type { ReactNode } from "react";
import { t } from "../../../foundation/i18n/translate";
import { fontSize, lineHeight, makeStyles, spacing, useTheme } from "../../../foundation/theme";
import { ActivityIndicator, Text, View } from "../../../foundation/trackedToolkit";
import { now } from "../../../platform/clock";
import { SecondaryButton } from "../../../uikit/UiKit";
import type { PhonePanelState, StateOf } from "../flow/panelState";
import type { PhoneVerification } from "../flow/usePhoneVerification";
import { type PanelAction, sendButton } from "./panelViews";

/**
 * Kind narrows the state to what the page can show, so the screen has to check state.kind before
 * it renders the page.
 */
export interface PageProps<Kind extends PhonePanelState["kind"]> {
  flow: PhoneVerification;
  state: StateOf<Kind>;
}

/** Gives the props of a button that sends by the action's option, and counts down while that has to wait. */
export function buttonFor(flow: PhoneVerification, phone: string, action: PanelAction) {
  // The wait is read from the flow's whole state, since it can come from the attempt's resend time
  // as well as from a flood wait on this method.
  const { method, labelKey, params, waiting } = sendButton(flow.state, action, now());
  return {
    title: t(labelKey, params),
    disabled: waiting || flow.loading,
    onPress: () => flow.send(phone, method),
  };
}

/**
 * Goes back to the choice of methods with the same phone, so the number needn't be typed again.
 */
export function ChooseOtherButton({ flow, phone }: { flow: PhoneVerification; phone: string }) {
  return (
    <SecondaryButton
      variant="ghost"
      title={t("profile.phone.chooseOther")}
      disabled={flow.loading}
      onPress={() => flow.chooseMethod(phone)}
    />
  );
}

export function PageBody({ children }: { children: ReactNode }) {
  return <View style={useStyles().body}>{children}</View>;
}

export function Hint({ children }: { children: string }) {
  return (
    <Text textBreakStrategy="balanced" style={useStyles().hint}>
      {children}
    </Text>
  );
}

export function WaitingLine({ text }: { text: string }) {
  const { colors } = useTheme();
  return (
    <View style={useStyles().waiting}>
      <ActivityIndicator size="small" color={colors.brand} />
      <Hint>{text}</Hint>
    </View>
  );
}

const useStyles = makeStyles(({ colors }) => ({
  body: { gap: spacing.md, padding: spacing.lg },
  hint: { color: colors.muted, fontSize: fontSize.sm, lineHeight: lineHeight.sm, textAlign: "center" },
  waiting: { flexDirection: "row", alignItems: "center", justifyContent: "center", gap: spacing.sm },
}));
