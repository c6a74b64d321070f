/*
 * Shows the current theme mode in a capsule and moves to the next one on each press. The mode
 * itself lives in the theme.
 */
import { t } from "../../foundation/i18n/translate";
import { useTheme } from "../../foundation/theme";
import { IconMoon, IconSun, IconThemeAuto } from "../icons/account";
import { CapsuleButton } from "./CapsuleButton";

/**
 * The next fields must form one closed loop through all modes, or a mode would become unreachable
 * by pressing.
 */
const MODES = {
  system: { Icon: IconThemeAuto, labelKey: "settings.theme.system", next: "light" },
  light: { Icon: IconSun, labelKey: "settings.theme.light", next: "dark" },
  dark: { Icon: IconMoon, labelKey: "settings.theme.dark", next: "system" },
} as const;

export function ThemeToggle() {
  const { mode, setMode } = useTheme();
  const { Icon, labelKey, next } = MODES[mode];
  const label = t(labelKey);

  return (
    <CapsuleButton
      Icon={Icon}
      label={label}
      accessibilityLabel={`${t("settings.theme.title")}: ${label}`}
      onPress={() => setMode(next)}
    />
  );
}
