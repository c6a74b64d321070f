/*
 * Writes links as one centred run of text with dots between them and asks the platform to open the
 * one that is pressed.
 */
import { Fragment } from "react";
import { bestEffort } from "../../foundation/async/bestEffort";
import { fontSize, lineHeight, makeStyles, spacing } from "../../foundation/theme";
import { Linking, type StyleProp, Text, type TextStyle } from "../../foundation/trackedToolkit";

export interface TextLink {
  /**
   * Must be unique within one list, as React tells the links apart by it.
   */
  key: string;
  title: string;
  url: string;
}

export function TextLinks({ links, style }: { links: readonly TextLink[]; style?: StyleProp<TextStyle> }) {
  const styles = useStyles();
  // Without links the outer text would still take up its top margin.
  if (links.length === 0) return null;
  return (
    <Text textBreakStrategy="balanced" style={[styles.line, style]}>
      {links.map(({ key, title, url }, index) => (
        <Fragment key={key}>
          {index > 0 && " · "}
          <Text accessibilityRole="link" suppressHighlighting onPress={() => open(url)} style={styles.link}>
            {title}
          </Text>
        </Fragment>
      ))}
    </Text>
  );
}

/**
 * The press handler gets no promise back; a failed opening is left to bestEffort, together with
 * this label.
 */
function open(url: string): void {
  bestEffort(Linking.openURL(url), "[links] opening failed:");
}

const useStyles = makeStyles(({ colors }) => ({
  line: {
    marginTop: spacing.md,
    color: colors.muted,
    fontSize: fontSize.sm,
    lineHeight: lineHeight.sm,
    textAlign: "center",
  },
  link: { color: colors.brand },
}));
