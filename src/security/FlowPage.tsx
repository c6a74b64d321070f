/*
 * Lays out a screen as one scrolling column, with a heading block that can be placed in it. The
 * page keeps its content clear of the safe area, while the heading renders just the parts it is
 * given. Both draw on the one themed style sheet at the end.
 */
import type { ReactNode } from "react";
import {
  fontSize,
  fontWeight,
  HERO_TITLE,
  lineHeight,
  makeStyles,
  spacing,
  useByScreen,
} from "../foundation/theme";
import { ScrollView, Text, View } from "../foundation/trackedToolkit";
import { useSafeAreaInsets } from "../platform/safeArea";
import { FORM_COLUMN } from "../uikit/frames/formColumn";
import { KeyboardFrame } from "../uikit/frames/KeyboardFrame";

/** One scrolling column. It begins right under a header, and stands in the middle of a screen without one. */
export function FlowPage({ underHeader, children }: { underHeader?: boolean; children: ReactNode }) {
  const styles = useStyles();
  const { top, bottom } = useSafeAreaInsets();
  // Under a header the top inset is left out, since counting it there would leave a gap below the
  // header.
  return (
    <KeyboardFrame style={{ paddingTop: underHeader ? 0 : top, paddingBottom: bottom }}>
      <ScrollView
        keyboardShouldPersistTaps="handled"
        contentContainerStyle={[styles.column, !underHeader && styles.centred]}
      >
        {children}
      </ScrollView>
    </KeyboardFrame>
  );
}

export function FlowHeading({
  picture,
  title,
  text,
  isList = false,
}: {
  picture?: ReactNode;
  title?: string;
  text?: string;
  /** The text's lines are numbered, and their numbers stand under each other. */
  isList?: boolean;
}) {
  const styles = useStyles();
  // The title's size depends on the screen, so it comes from a hook. It stands last in the style
  // array and wins over styles.title.
  const hero = useByScreen(HERO_TITLE);
  return (
    <View style={styles.heading}>
      {picture}
      {title ? (
        <Text accessibilityRole="header" textBreakStrategy="balanced" style={[styles.title, hero]}>
          {title}
        </Text>
      ) : null}
      {text ? <Text style={[styles.text, isList && styles.list]}>{text}</Text> : null}
    </View>
  );
}

/**
 * In centred, flexGrow stretches a short column to the height of the screen, which gives
 * justifyContent room to work. Longer content still outgrows the screen and scrolls.
 */
const useStyles = makeStyles(({ colors }) => ({
  column: { ...FORM_COLUMN, gap: spacing.md, paddingHorizontal: spacing.lg, paddingVertical: spacing.xl },
  centred: { flexGrow: 1, justifyContent: "center" },
  heading: { alignItems: "center", gap: spacing.md, marginBottom: spacing.sm },
  title: { maxWidth: "100%", color: colors.ink, fontWeight: fontWeight.bold, textAlign: "center" },
  text: {
    maxWidth: "100%",
    color: colors.muted,
    fontSize: fontSize.md,
    lineHeight: lineHeight.md,
    textAlign: "center",
  },
  list: { textAlign: "left" },
}));
