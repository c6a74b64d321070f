/*
 * Draws an icon in the brand colour on a soft round ground.
 */
import { makeStyles, useTheme } from "../foundation/theme";
import { View } from "../foundation/trackedToolkit";
import type { IconComponent } from "../uikit/UiKit";

/**
 * Everything scales from this: the radius and the icon are both half of it, 36, and that radius
 * turns the square into a circle.
 */
const SIZE = 72;

export function RoundBadge({ Icon }: { Icon: IconComponent }) {
  const { colors } = useTheme();
  return (
    <View style={useStyles().badge}>
      <Icon color={colors.brand} size={SIZE / 2} />
    </View>
  );
}

const useStyles = makeStyles(({ colors }) => ({
  badge: {
    width: SIZE,
    height: SIZE,
    alignItems: "center",
    justifyContent: "center",
    borderRadius: SIZE / 2,
    backgroundColor: colors.brandSoft,
  },
}));
