/*
 * Draws the full-screen ring that calls between two and group calls share. The caller's details
 * stand in one block and the two buttons in another, and a low window puts the blocks side by
 * side. The layout keeps no decision itself: the parent passes it in, and it sets the label and
 * the state of both buttons. Presses go straight back to the parent through onAccept and
 * onDecline.
 */
import type { ReactNode } from "react";
import { t } from "../../foundation/i18n/translate";
import {
  fontSize,
  fontWeight,
  letterSpacing,
  lineHeight,
  makeStyles,
  spacing,
  useTheme,
} from "../../foundation/theme";
import { ActivityIndicator, Pressable, Text, View } from "../../foundation/trackedToolkit";
import { useSafeAreaInsets } from "../../platform/safeArea";
import { type ActionState, actionState } from "../../uikit/buttons/actionState";
import { useIsWindowLow } from "../../uikit/frames/useIsWindowLow";
import { IconCall } from "../../uikit/UiKit";
import { HangUpIcon } from "../controls/HangUpIcon";
import { useWholeScreen } from "../controls/useWholeScreen";
import type { Decision } from "./useRingDecision";

/**
 * Exported because the parents build the avatar, while the halo here takes its corner radius from
 * the same number. A box of 128 plus a padding p on both sides is a circle while 128 is at least
 * 64 + p, that is, for a padding of up to 64.
 */
export const CALLER_AVATAR_SIZE = 128;
const ACTION_SIZE = 76;
const ACTION_ICON_SIZE = 32;

interface IncomingCallLayoutProps {
  eyebrow: string;
  avatar: ReactNode;
  title: string;
  subtitle: string;
  acceptLabel: string;
  /**
   * Null while the user can still choose. A parent may go back to null after a failed try, and the
   * buttons then work again.
   */
  decision: Decision | null;
  onAccept(): void;
  onDecline(): void;
}

/** It makes no sound: a call that arrives out of sight rings through its notification. */
export function IncomingCallLayout(props: IncomingCallLayoutProps) {
  const { decision } = props;
  const styles = useStyles();
  const { top, bottom } = useSafeAreaInsets();
  // In a low window the caller and the buttons each take half of the width through flex: 1.
  // Otherwise the caller fills the space that is left and the buttons sit at the foot with a
  // margin below.
  const isLow = useIsWindowLow();
  useWholeScreen();

  return (
    <View style={[styles.screen, { paddingTop: top, paddingBottom: bottom }, isLow && styles.sideBySide]}>
      <View accessibilityRole="alert" style={styles.caller}>
        <Text style={styles.eyebrow}>{props.eyebrow}</Text>
        <View aria-hidden style={styles.halo}>
          {props.avatar}
        </View>
        <Text numberOfLines={1} adjustsFontSizeToFit minimumFontScale={0.6} style={styles.title}>
          {props.title}
        </Text>
        <Text style={styles.subtitle}>{props.subtitle}</Text>
      </View>
      <View style={isLow ? [styles.actions, styles.half] : [styles.actions, styles.foot]}>
        <CallAction
          kind="reject"
          label={t(decision === "reject" ? "call.declining" : "call.decline")}
          state={actionState(decision, "reject")}
          onPress={props.onDecline}
        />
        <CallAction
          kind="accept"
          label={decision === "accept" ? t("call.accepting") : props.acceptLabel}
          state={actionState(decision, "accept")}
          onPress={props.onAccept}
        />
      </View>
    </View>
  );
}

/**
 * The kind picks both the icon and the colour of the disc. The label already says what is going
 * on, such as declining, because the parent component chooses it by the decision.
 */
interface CallActionProps {
  kind: Decision;
  label: string;
  state: ActionState;
  onPress(): void;
}

/**
 * Any state but "idle" disables the button, so a second press cannot reach the parent while a
 * decision is being carried out. The chosen button swaps its icon for a spinner and tells
 * assistive technology that it is busy, and a dimmed one fades.
 */
function CallAction({ kind, label, state, onPress }: CallActionProps) {
  const { colors } = useTheme();
  const styles = useStyles();
  const isChosen = state === "chosen";
  // The same kind is also a key into the styles below, so the styles "accept" and "reject" must
  // keep the names of the Decision values.
  const Icon = kind === "accept" ? IconCall : HangUpIcon;
  return (
    <Pressable
      accessibilityRole="button"
      accessibilityLabel={label}
      aria-busy={isChosen}
      disabled={state !== "idle"}
      onPress={() => onPress()}
      style={({ pressed }) => [styles.action, pressed && styles.pressed, state === "dimmed" && styles.dimmed]}
    >
      <View style={[styles.disc, styles[kind], isChosen && styles.chosen]}>
        {isChosen ? (
          <ActivityIndicator color={colors.onAccent} />
        ) : (
          <Icon color={colors.onAccent} size={ACTION_ICON_SIZE} />
        )}
      </View>
      <Text style={[styles.label, isChosen && { color: colors.ink }]}>{label}</Text>
    </Pressable>
  );
}

/**
 * The disc's radius is half of its side, 38 for 76, which makes it round. Choosing it scales it by
 * 1.1 as a transform, so it grows without moving the label or the other button.
 */
const useStyles = makeStyles(({ colors }) => ({
  screen: { flex: 1, backgroundColor: colors.background },
  sideBySide: { flexDirection: "row", alignItems: "center" },
  caller: { flex: 1, alignItems: "center", justifyContent: "center", paddingHorizontal: spacing.xl },
  eyebrow: {
    color: colors.brand,
    fontSize: fontSize.sm,
    fontWeight: fontWeight.semibold,
    letterSpacing: letterSpacing.caps,
  },
  halo: {
    marginVertical: spacing.xl,
    padding: spacing.lg,
    borderRadius: CALLER_AVATAR_SIZE,
    backgroundColor: colors.brandSoft,
  },
  title: {
    color: colors.ink,
    fontSize: fontSize.xl,
    lineHeight: lineHeight.xl,
    fontWeight: fontWeight.bold,
    letterSpacing: letterSpacing.tight,
  },
  subtitle: { marginTop: spacing.sm, color: colors.muted, fontSize: fontSize.md, textAlign: "center" },
  actions: { flexDirection: "row", justifyContent: "space-evenly" },
  foot: { marginBottom: 2 * spacing.xxl },
  half: { flex: 1 },
  action: { width: 140, alignItems: "center", gap: spacing.md },
  pressed: { opacity: 0.8 },
  dimmed: { opacity: 0.3 },
  disc: {
    width: ACTION_SIZE,
    height: ACTION_SIZE,
    borderRadius: ACTION_SIZE / 2,
    alignItems: "center",
    justifyContent: "center",
  },
  accept: { backgroundColor: colors.cta },
  reject: { backgroundColor: colors.danger },
  chosen: { transform: [{ scale: 1.1 }] },
  label: { color: colors.muted, fontSize: fontSize.sm, fontWeight: fontWeight.medium, textAlign: "center" },
}));
