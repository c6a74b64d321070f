/*
 * Shows a title and a hint in place of the composer of a direct chat, and below them a button, a
 * note or nothing. The bar does not act itself: a press hands the step to onAction, and busy comes
 * back from the owner.
 */
import { t } from "../../../foundation/i18n/translate";
import { fontSize, fontWeight, lineHeight, makeStyles, spacing } from "../../../foundation/theme";
import { Text, View } from "../../../foundation/trackedToolkit";
import { PrimaryButton } from "../../../uikit/UiKit";
import type { GateAction } from "../../conversation/directComposerState";
import { ThreadBottomPanel } from "../../frame/ThreadBottomPanel";

interface ContactGateBarProps {
  /**
   * With null the texts stand alone, without a button.
   */
  action: GateAction | null;
  busy?: boolean;
  deleted?: boolean;
  /**
   * "requestSent" is left out because it is a state to wait in and has no button.
   */
  onAction(action: Exclude<GateAction, "requestSent">): unknown;
}

/**
 * Has no entry for "requestSent"; the bar must deal with that case before it looks up a title.
 */
const ACTION_TITLES = {
  invite: "chats.gateInvite",
  accept: "chats.gateAccept",
  unblock: "chats.gateUnblock",
} as const;

/** Says why a direct chat cannot be written to, and offers the one step that can open it. */
export function ContactGateBar({ action, busy = false, deleted = false, onAction }: ContactGateBarProps) {
  const styles = useStyles();
  // A deleted peer overrides any action: with "invite" and deleted both given, no button appears.
  const step = deleted ? null : action;
  return (
    <ThreadBottomPanel style={styles.panel}>
      <View>
        <Text style={styles.title}>{t(deleted ? "chats.peerDeletedTitle" : "chats.notContactTitle")}</Text>
        <Text style={styles.hint}>{t(deleted ? "chats.peerDeletedHint" : "chats.notContactHint")}</Text>
      </View>
      {step === "requestSent" ? (
        <Text style={styles.hint}>{t("chats.gateRequestSent")}</Text>
      ) : (
        step && <PrimaryButton title={t(ACTION_TITLES[step])} loading={busy} onPress={() => onAction(step)} />
      )}
    </ThreadBottomPanel>
  );
}

const useStyles = makeStyles(({ colors }) => ({
  panel: { flexDirection: "column", justifyContent: "center", gap: spacing.md },
  title: {
    color: colors.ink,
    fontSize: fontSize.md,
    lineHeight: lineHeight.md,
    fontWeight: fontWeight.semibold,
    textAlign: "center",
  },
  hint: { color: colors.muted, fontSize: fontSize.sm, lineHeight: lineHeight.sm, textAlign: "center" },
}));
