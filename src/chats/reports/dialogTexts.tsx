/*
 * Supplies the texts that the report views share, with a heading and an alert role for screen
 * readers.
 */
import { fontSize, fontWeight, lineHeight, makeStyles } from "../../foundation/theme";
import { Text } from "../../foundation/trackedToolkit";

export function Title({ children }: { children: string }) {
  return (
    <Text accessibilityRole="header" style={useStyles().title}>
      {children}
    </Text>
  );
}

export function Paragraph({ children }: { children: string }) {
  return <Text style={useStyles().paragraph}>{children}</Text>;
}

/**
 * The styles hook comes before the early return because hooks must run in the same order on each
 * render. Null and an empty text both show nothing, so callers can pass their error as it is.
 */
export function Problem({ text }: { text: string | null }) {
  const styles = useStyles();
  if (!text) return null;
  return (
    <Text accessibilityRole="alert" style={[styles.paragraph, styles.problem]}>
      {text}
    </Text>
  );
}

const useStyles = makeStyles(({ colors }) => ({
  title: { color: colors.ink, fontSize: fontSize.lg, fontWeight: fontWeight.bold },
  paragraph: { color: colors.muted, fontSize: fontSize.sm, lineHeight: lineHeight.sm },
  problem: { color: colors.danger },
}));
