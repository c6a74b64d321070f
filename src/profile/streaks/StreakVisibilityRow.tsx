/*
 * Draws one settings row whose switch shows the opposite of the hidden flag, so on means that the
 * streak is shown.
 */
import { t } from "../../foundation/i18n/translate";
import { useTheme } from "../../foundation/theme";
import { Toggle } from "../../uikit/buttons/Toggle";
import { IconStreak, IconTile, ListRow } from "../../uikit/UiKit";

interface StreakVisibilityRowProps {
  hidden: boolean;
  /**
   * Gets the new value of the hidden flag: turning the switch on calls this with false.
   */
  onChange(hidden: boolean): void;
}

export function StreakVisibilityRow({ hidden, onChange }: StreakVisibilityRowProps) {
  const { colors } = useTheme();
  const title = t("streak.hide.title");
  return (
    <ListRow
      variant="flat"
      regularTitle
      wraps
      title={title}
      subtitle={t("streak.hide.subtitle")}
      left={<IconTile Icon={IconStreak} color={colors.brand} iconColor={colors.onAccent} />}
      right={
        <Toggle accessibilityLabel={title} value={!hidden} onValueChange={(shown) => onChange(!shown)} />
      }
    />
  );
}
