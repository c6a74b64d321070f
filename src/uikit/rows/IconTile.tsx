/*
 * Draws an icon centred in a square, in a form that depends on the theme variant: a coloured tile,
 * or a bare muted glyph.
 */
import { radius, themed, useTheme } from "../../foundation/theme";
import { StyleSheet, View } from "../../foundation/trackedToolkit";
import type { IconComponent } from "../icons/icon";

interface IconTileProps {
  Icon: IconComponent;
  color: string;
  iconColor: string;
  size?: number;
}

/**
 * The icon's part of the tile's side: at the default size of 36, 36 * 0.56 = 20.16 rounds to 20.
 */
const ICON_SHARE = 0.56;

export const IconTile = themed({ zuna: TileIcon, console: GlyphIcon }, "IconTile");

function TileIcon({ Icon, color, iconColor, size = 36 }: IconTileProps) {
  return (
    <View style={[styles.tile, { width: size, height: size, backgroundColor: color }]}>
      <Icon color={iconColor} size={Math.round(size * ICON_SHARE)} />
    </View>
  );
}

/**
 * The overrides must follow the spread to replace the caller's colours. The size is kept, so rows
 * line up alike in both variants.
 */
function GlyphIcon(props: IconTileProps) {
  const { colors } = useTheme();
  return <TileIcon {...props} color="transparent" iconColor={colors.muted} />;
}

const styles = StyleSheet.create({
  tile: { borderRadius: radius.sm, alignItems: "center", justifyContent: "center" },
});
