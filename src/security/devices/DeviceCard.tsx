/*
 * Draws one signed-in device as a card: icon, name, facts, last-seen time, and a badge and
 * warnings where they apply. The texts come from deviceRules, so the card holds layout and
 * conditions only. It ends no session itself: a press on the button goes to onAction, and the
 * owner decides whether that callback exists and what it does.
 */
import { t } from "../../foundation/i18n/translate";
import {
  fontSize,
  fontWeight,
  lineHeight,
  makeStyles,
  radius,
  spacing,
  useTheme,
} from "../../foundation/theme";
import { Text, View } from "../../foundation/trackedToolkit";
import { TextButton } from "../../uikit/buttons/TextButton";
import { IconDevice, IconTile, Panel } from "../../uikit/UiKit";
import type { DeviceAuthorization } from "../../wire/account";
import {
  deviceActionLabel,
  deviceFactsLine,
  deviceNameOf,
  deviceRoleBadge,
  lastSeenLine,
} from "./deviceRules";

interface DeviceCardProps {
  device: DeviceAuthorization;
  /** Without it, the session cannot be ended from here. */
  onAction?: () => void;
}

export function DeviceCard({ device, onAction }: DeviceCardProps) {
  const { colors } = useTheme();
  const styles = useStyles();
  // Null for a role that has no badge, and the badge line below is then left out. The primary role
  // also turns that line from muted to the brand colour.
  const badge = deviceRoleBadge(device);
  return (
    <Panel style={styles.card}>
      <IconTile Icon={IconDevice} color={colors.brandSoft} iconColor={colors.brand} />
      <View style={styles.body}>
        <View style={styles.titleRow}>
          <Text style={styles.name}>{deviceNameOf(device)}</Text>
          {device.isCurrent && <Text style={[styles.line, styles.pill]}>{t("devices.thisDevice")}</Text>}
        </View>
        <Text style={styles.line}>{deviceFactsLine(device)}</Text>
        <Text style={styles.line}>{lastSeenLine(device)}</Text>
        {!device.hasPushToken && (
          <Text style={[styles.line, styles.warning]}>{t("devices.noPushToken")}</Text>
        )}
        {badge && <Text style={[styles.line, device.role === "primary" && styles.primary]}>{badge}</Text>}
        {onAction && (
          <TextButton
            destructive
            title={deviceActionLabel(device)}
            onPress={onAction}
            style={styles.action}
          />
        )}
      </View>
    </Panel>
  );
}

/**
 * In the style arrays above, line comes first and a later entry overrides it. The pill thus keeps
 * the small font of line but takes its colour from pill, so swapping the two would turn its text
 * back to muted.
 */
const useStyles = makeStyles(({ colors }) => ({
  card: { flexDirection: "row", gap: spacing.md, padding: spacing.lg, paddingBottom: spacing.xs },
  body: { flex: 1, gap: 2 },
  titleRow: { flexDirection: "row", flexWrap: "wrap", alignItems: "center", columnGap: spacing.sm },
  name: {
    flexShrink: 1,
    color: colors.ink,
    fontSize: fontSize.md,
    lineHeight: lineHeight.md,
    fontWeight: fontWeight.semibold,
  },
  line: { color: colors.muted, fontSize: fontSize.sm, lineHeight: lineHeight.sm },
  pill: {
    paddingHorizontal: spacing.sm,
    borderRadius: radius.pill,
    color: colors.brand,
    backgroundColor: colors.brandSoft,
  },
  warning: { color: colors.pendingText },
  primary: { color: colors.brand },
  action: { minWidth: 44, alignSelf: "flex-start", alignItems: "flex-start" },
}));
