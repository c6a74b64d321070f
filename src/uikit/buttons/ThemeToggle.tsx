import { t } from "../../foundation/i18n/translate";
import { fontSize, fontWeight, makeStyles, radius, spacing, useTheme } from "../../foundation/theme";
import { Text, TouchableOpacity } from "../../foundation/trackedToolkit";
import { IconMoon, IconSun, IconThemeAuto } from "../icons/account";

const MODES = {
  system: { Icon: IconThemeAuto, labelKey: "settings.theme.system", next: "light" },
  light: { Icon: IconSun, labelKey: "settings.theme.light", next: "dark" },
  dark: { Icon: IconMoon, labelKey: "settings.theme.dark", next: "system" },
} as const;

export function ThemeToggle() {
  const { colors, mode, setMode } = useTheme();
  const styles = useStyles();
  const { Icon, labelKey, next } = MODES[mode];
  const label = t(labelKey);
  const advance = () =>
    setMode(next).catch((error: unknown) => console.warn("[theme] storing the mode failed:", error));

  return (
    <TouchableOpacity
      accessibilityRole="button"
      accessibilityLabel={`${t("settings.theme.title")}: ${label}`}
      activeOpacity={0.6}
      hitSlop={8}
      onPress={advance}
      style={styles.capsule}
    >
      <Icon color={colors.muted} size={16} />
      <Text numberOfLines={1} style={styles.label}>
        {label}
      </Text>
    </TouchableOpacity>
  );
}

const useStyles = makeStyles(({ colors }) => ({
  capsule: {
    flexDirection: "row",
    alignItems: "center",
    gap: 6,
    paddingHorizontal: spacing.md,
    paddingVertical: spacing.sm,
    borderRadius: radius.lg,
    backgroundColor: colors.surface,
  },
  label: { color: colors.muted, fontSize: fontSize.xs, fontWeight: fontWeight.semibold },
}));
