/*
 * Draws a heading in small semibold type and the theme's ink colour, and marks it as a header for
 * screen readers.
 */
import { fontSize, fontWeight, makeStyles, spacing } from "../../foundation/theme";
import { Text } from "../../foundation/trackedToolkit";

export function SheetTitle({ text }: { text: string }) {
  return (
    <Text accessibilityRole="header" style={useStyles().title}>
      {text}
    </Text>
  );
}

const useStyles = makeStyles(({ colors }) => ({
  title: {
    paddingHorizontal: spacing.lg,
    paddingVertical: spacing.sm,
    color: colors.ink,
    fontSize: fontSize.sm,
    fontWeight: fontWeight.semibold,
  },
}));
