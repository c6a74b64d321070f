/*
 * Draws one round call button whose colours and content follow from the state of its control. Tone
 * and state pick a look from a single table, and the icon colour of that look goes to the draw
 * function the caller supplied. While a change is pending, a spinner in the same colour takes the
 * place of the icon.
 */
import type { ReactNode } from "react";
import { t } from "../../foundation/i18n/translate";
import { ActivityIndicator, Pressable, StyleSheet } from "../../foundation/trackedToolkit";
import { CALL_UI } from "../conference/callUi";
import type { CallControlState } from "../conference/snapshot";

export interface CallControlButtonProps {
  state: CallControlState;
  accessibilityLabel: string;
  renderIcon(color: string): ReactNode;
  /**
   * Drawn while the state is `off`; without it `renderIcon` serves there too. Its presence also
   * makes the button a toggle for screen readers, as `aria-pressed` stays undefined otherwise.
   */
  renderIconOff?(color: string): ReactNode;
  size?: number;
  tone?: "neutral" | "danger";
  onPress(): void;
}

const DARK = { backgroundColor: CALL_UI.onSurface, borderColor: CALL_UI.onSurfaceBorder };
/**
 * Indexed by state, so each state needs an entry; `danger` is the one key that is a tone.
 */
const LOOKS = {
  on: { face: DARK, icon: CALL_UI.icon },
  pending: { face: DARK, icon: CALL_UI.icon },
  unavailable: { face: DARK, icon: CALL_UI.unavailableIcon },
  off: {
    face: { backgroundColor: CALL_UI.offSurface, borderColor: CALL_UI.offSurfaceBorder },
    icon: CALL_UI.offIcon,
  },
  danger: { face: { backgroundColor: CALL_UI.danger, borderWidth: 0 }, icon: CALL_UI.icon },
};

/** An unavailable button can still be pressed, so that it can say why it is. */
export function CallControlButton(props: CallControlButtonProps) {
  const { state, renderIcon, renderIconOff = renderIcon, size = CALL_UI.buttonSize, tone } = props;
  // The danger tone wins over the state for colours only: the spinner, the hint and the disabling
  // still follow the state.
  const look = LOOKS[tone === "danger" ? tone : state];
  const isPending = state === "pending";
  const draw = state === "off" ? renderIconOff : renderIcon;
  return (
    <Pressable
      accessibilityRole="button"
      accessibilityLabel={props.accessibilityLabel}
      accessibilityHint={state === "unavailable" ? t("call.unavailableHint") : undefined}
      // Without this a screen reader could not tell a live microphone from a muted one.
      aria-pressed={props.renderIconOff && state === "on"}
      disabled={isPending}
      onPress={() => props.onPress()}
      style={({ pressed }) => [
        styles.button,
        look.face,
        { width: size, height: size, borderRadius: size / 2 },
        pressed && styles.pressed,
      ]}
    >
      {isPending ? <ActivityIndicator color={look.icon} /> : draw(look.icon)}
    </Pressable>
  );
}

const styles = StyleSheet.create({
  button: {
    alignItems: "center",
    justifyContent: "center",
    borderWidth: StyleSheet.hairlineWidth,
    boxShadow: "0 2px 5px rgba(0,0,0,0.35)",
  },
  pressed: { opacity: CALL_UI.pressedOpacity },
});
