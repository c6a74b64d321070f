/*
 * Shows the button and the messages for restoring a broken streak, or nothing when there is
 * nothing to say. The steps of the restore live in useStreakRestore, while streakRestoreView
 * combines them with the payment options and the limits into a button, a notice and a reason. A
 * press goes back to the hook as restore or pay, and the next state redraws the block.
 */
import { useEffect } from "react";
import { t } from "../../../foundation/i18n/translate";
import { fontSize, lineHeight, makeStyles, spacing } from "../../../foundation/theme";
import { Text, View } from "../../../foundation/trackedToolkit";
import { useLimitsStore } from "../../../session/account/limitsStore";
import type { StreakKind } from "../../../uikit/streaks/streakView";
import { PrimaryButton } from "../../../uikit/UiKit";
import { STREAK_RESTORE_PRODUCT } from "../../../wire/payments";
import { usePaymentOptions } from "../../payments/paymentOptions";
import { streakRestoreView } from "./restoreView";
import { useStreakRestore } from "./useStreakRestore";

export function StreakRestoreBlock({ conversationId, kind }: { conversationId: string; kind: StreakKind }) {
  const styles = useStyles();
  const { state, busy, restore, pay } = useStreakRestore(conversationId, kind);
  const options = usePaymentOptions([STREAK_RESTORE_PRODUCT], kind === "broken");
  const restores = useLimitsStore((store) => store.limits?.streakRestores);
  // The limits are refreshed on mount and whenever this flag changes. The view needs a fresh
  // credit count to tell a user who has paid from one who only opened the cabinet.
  const isPaymentSaved = state.step === "paymentSaved";
  // biome-ignore lint/correctness/useExhaustiveDependencies: whether the user has paid is asked once it matters
  useEffect(() => void useLimitsStore.getState().refresh(), [isPaymentSaved]);

  const { button, notice, reason } = streakRestoreView(state, options, kind, restores);
  // A reason never comes without a notice, so these two are enough to check.
  if (!button && !notice) return null;
  return (
    <View accessibilityLiveRegion="polite" style={styles.block}>
      {reason && (
        <Text textBreakStrategy="balanced" style={styles.notice}>
          {t(reason.key) ?? reason.key}
        </Text>
      )}
      {notice && (
        <Text textBreakStrategy="balanced" style={styles.notice}>
          {t(notice.key) ?? notice.key}
        </Text>
      )}
      {button && (
        <PrimaryButton
          testID={`streak-restore-${button.action}`}
          title={t(button.key)}
          loading={busy}
          onPress={button.action === "pay" ? pay : restore}
        />
      )}
    </View>
  );
}

const useStyles = makeStyles(({ colors }) => ({
  block: { gap: spacing.sm, marginTop: spacing.md },
  notice: { color: colors.ink, fontSize: fontSize.sm, lineHeight: lineHeight.sm, textAlign: "center" },
}));
