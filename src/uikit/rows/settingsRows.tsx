/*
 * Builds the rows of a settings screen on top of ListRow: one with a coloured icon tile, and one
 * that puts a switch at its right end. Divided then separates such rows with panel dividers.
 */
import { Children, Fragment, isValidElement, type ReactNode } from "react";
import { useTheme } from "../../foundation/theme";
import { Toggle, type ToggleProps } from "../buttons/Toggle";
import type { IconComponent } from "../icons/icon";
import { IconTile } from "./IconTile";
import { ListRow, type ListRowProps } from "./ListRow";
import { PanelDivider } from "./Panel";

interface SettingsRowProps
  extends Pick<ListRowProps, "title" | "subtitle" | "right" | "chevron" | "onPress" | "disabled"> {
  Icon: IconComponent;
  tone?: "brand" | "cta" | "danger" | "muted";
}

export function SettingsRow({ Icon, tone = "brand", ...row }: SettingsRowProps) {
  // The tone names a theme colour for the tile; the icon on it keeps the accent's contrast colour.
  const { colors } = useTheme();
  return (
    <ListRow
      variant="flat"
      wraps
      left={<IconTile Icon={Icon} color={colors[tone]} iconColor={colors.onAccent} />}
      {...row}
    />
  );
}

type SwitchRowProps = Pick<SettingsRowProps, "Icon" | "title" | "subtitle"> &
  Pick<ToggleProps, "value" | "onValueChange">;

/**
 * The title doubles as the switch's accessibility label, since the switch has no text of its own.
 */
export function SwitchRow({ value, onValueChange, ...row }: SwitchRowProps) {
  return (
    <SettingsRow
      {...row}
      right={<Toggle accessibilityLabel={row.title} value={value} onValueChange={onValueChange} />}
    />
  );
}

/** Draws a line between each two of its children that are there. */
export function Divided({ children }: { children: ReactNode }) {
  // toArray drops null and booleans and gives the rest keys, so the index counts only rows that
  // are there: [row, false, row] gets one divider. A component that itself renders nothing still
  // counts.
  return Children.toArray(children)
    .filter(isValidElement)
    .map((row, index) => (
      <Fragment key={row.key}>
        {index > 0 && <PanelDivider />}
        {row}
      </Fragment>
    ));
}
