import { useChatStore } from "../../../chatdata/chatData";
import { t } from "../../../foundation/i18n/translate";
import { fontSize, lineHeight, makeStyles, radius, spacing, useTheme } from "../../../foundation/theme";
import { Pressable, Text, View } from "../../../foundation/trackedToolkit";
import { useMainNavigation } from "../../../routes/routes";
import { BackupProgressBar } from "../../../security/backup/BackupProgressBar";
import { useBackupStore } from "../../../security/backup/backupStore";
import { backupPinReasonText } from "../../../security/backup/texts";
import { useDeviceLinkStore } from "../../../security/link/deviceLinkStore";
import { linkIncomingLine } from "../../../security/link/texts";
import { usePrimarySwitchStore } from "../../../security/primarySwitch/primarySwitchStore";
import { giveUpLostHistory, useLateHistoryStore } from "../../../security/transfer/untilTaken";
import { currentStay } from "../../../session/account/stay";
import { GlyphButton } from "../../../uikit/buttons/GlyphButton";
import { IconClose } from "../../../uikit/UiKit";

/**
 * Tells a tablet, or a phone that has taken another's place, where its chats are. Chats that are lost are asked for again
 * at each start, until the user closes this or answers for the saved backup.
 */
export function IncomingHistoryBanner() {
  const { colors } = useTheme();
  const styles = useStyles();
  const incoming = useDeviceLinkStore((state) => state.incoming);
  const ofTablet = useDeviceLinkStore((state) => state.progress);
  // While a switch is open, the progress is that of the old phone, which sends.
  const ofNewPhone = usePrimarySwitchStore(({ state, progress }) =>
    state?.type === "primarySwitchPending" ? null : progress,
  );
  const late = useLateHistoryStore();
  const progress = ofTablet ?? ofNewPhone;
  const line = linkIncomingLine(ofNewPhone ? "importing" : incoming, late);
  if (!line) return null;
  return (
    <View style={styles.banner}>
      <View style={styles.line}>
        <Text style={[styles.text, styles.lineText]}>{line}</Text>
        {late.isLost && (
          <GlyphButton
            Icon={IconClose}
            color={colors.muted}
            size={18}
            label={t("common.close")}
            onPress={() => giveUpLostHistory(currentStay())}
          />
        )}
      </View>
      {progress && <BackupProgressBar progress={progress} />}
    </View>
  );
}

/** Without it, a full disk would look as if nobody wrote, or as if all chats were gone. */
export function StorageBanner() {
  const styles = useStyles();
  const advice = useChatStore((state) => state.storageAdvice);
  if (!advice) return null;
  return (
    <View accessibilityLiveRegion="polite" style={styles.banner}>
      <Text style={styles.text}>{t(advice)}</Text>
    </View>
  );
}

/** Tells why this device cannot write yet. */
export function ActivationBanner() {
  const styles = useStyles();
  const navigation = useMainNavigation();
  const e2eeState = useChatStore((state) => state.e2eeState);
  if (e2eeState === "this-device" || e2eeState === "unknown") return null;

  const awaitsSwitch = e2eeState === "pending-switch";
  const text = (
    <Text style={styles.text}>
      {awaitsSwitch ? t("chats.activateBanner.pendingSwitch") : t("chats.activateBanner.disabled")}
    </Text>
  );
  if (!awaitsSwitch) return <View style={styles.banner}>{text}</View>;
  return (
    <Pressable
      accessibilityRole="button"
      onPress={() => navigation.navigate("PrimarySwitch")}
      style={({ pressed }) => [styles.banner, pressed && styles.pressed]}
    >
      {text}
    </Pressable>
  );
}

/** Backups that wait for the PIN would otherwise stay away unnoticed. */
export function BackupBanner() {
  const styles = useStyles();
  const navigation = useMainNavigation();
  const reason = useBackupStore(({ pinNeeded, autoEnabled }) => (autoEnabled ? pinNeeded : null));
  if (!reason) return null;
  return (
    <Pressable
      accessibilityRole="button"
      onPress={() => navigation.navigate("Backup")}
      style={({ pressed }) => [styles.banner, pressed && styles.pressed]}
    >
      <Text style={styles.text}>{backupPinReasonText(reason).notice}</Text>
    </Pressable>
  );
}

const useStyles = makeStyles(({ colors }) => ({
  banner: {
    gap: spacing.sm,
    marginHorizontal: spacing.lg,
    marginBottom: spacing.sm,
    padding: spacing.md,
    borderRadius: radius.md,
    backgroundColor: colors.surface,
  },
  line: { flexDirection: "row", gap: spacing.sm },
  lineText: { flex: 1 },
  pressed: { opacity: 0.7 },
  text: { color: colors.inkSecondary, fontSize: fontSize.sm, lineHeight: lineHeight.sm },
}));
