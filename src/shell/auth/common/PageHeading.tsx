/*
 * Draws the centred title of a sign-in page with an optional explanation under it, and has a
 * screen reader announce changes to either.
 */
import {
  fontSize,
  fontWeight,
  HERO_TITLE,
  letterSpacing,
  lineHeight,
  makeStyles,
  spacing,
  useByScreen,
} from "../../../foundation/theme";
import { Text, View } from "../../../foundation/trackedToolkit";

interface PageHeadingProps {
  title: string;
  /**
   * An empty string counts as absent, so neither a blank line nor the gap before it is drawn.
   */
  text?: string;
  danger?: boolean;
}

export function PageHeading({ title, text, danger = false }: PageHeadingProps) {
  const styles = useStyles();
  // The style for the screen size comes after styles.title in the array and so wins where both set
  // a property; the danger colour comes last for the same reason.
  const size = useByScreen(HERO_TITLE);
  return (
    <View accessibilityLiveRegion="polite" style={styles.heading}>
      <Text
        accessibilityRole="header"
        textBreakStrategy="balanced"
        style={[styles.title, size, danger && styles.danger]}
      >
        {title}
      </Text>
      {text ? (
        <Text textBreakStrategy="balanced" style={styles.text}>
          {text}
        </Text>
      ) : null}
    </View>
  );
}

const useStyles = makeStyles(({ colors }) => ({
  heading: { gap: spacing.sm, marginBottom: spacing.xl },
  title: {
    color: colors.ink,
    fontWeight: fontWeight.bold,
    letterSpacing: letterSpacing.tight,
    textAlign: "center",
  },
  danger: { color: colors.danger },
  text: { color: colors.muted, fontSize: fontSize.md, lineHeight: lineHeight.md, textAlign: "center" },
}));
