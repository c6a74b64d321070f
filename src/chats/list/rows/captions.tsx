/*
 * Holds the small texts that stand around the rows: a heading over found messages, a prompt line
 * for one palette, and the text for a list with nothing in it. They share one set of styles and
 * keep no state.
 */
import { t } from "../../../foundation/i18n/translate";
import {
  fontSize,
  fontWeight,
  letterSpacing,
  lineHeight,
  makeStyles,
  spacing,
  useTheme,
} from "../../../foundation/theme";
import { Text } from "../../../foundation/trackedToolkit";

export function HitsHeading() {
  const styles = useStyles();
  return (
    <Text accessibilityRole="header" style={styles.heading}>
      {t("chats.search.messagesSection")}
    </Text>
  );
}

/** The console look presents the list as the output of a command. */
export function ConsolePrompt({ count }: { count: number }) {
  // Under any other palette, or with no chats, this draws nothing; three chats give "$ ls ~/chats
  // (3)".
  const { palette } = useTheme();
  const styles = useStyles();
  if (palette !== "console" || count === 0) return null;
  return <Text style={styles.prompt}>{`$ ls ~/chats (${count})`}</Text>;
}

/**
 * A blank query wins over unavailable: "  " is trimmed to nothing and gives the empty-chats text,
 * even when the search is unavailable.
 */
export function NothingListed({ query, unavailable }: { query: string; unavailable: boolean }) {
  const styles = useStyles();
  const notFound = unavailable ? t("chats.search.unavailable") : t("contacts.notFoundTitle");
  return <Text style={styles.nothing}>{query.trim() === "" ? t("share.emptyChats") : notFound}</Text>;
}

const useStyles = makeStyles(({ colors }) => ({
  heading: {
    paddingHorizontal: spacing.lg,
    paddingTop: spacing.lg,
    paddingBottom: spacing.xs,
    color: colors.muted,
    fontSize: fontSize.xs,
    fontWeight: fontWeight.semibold,
    letterSpacing: letterSpacing.caps,
    textTransform: "uppercase",
  },
  prompt: {
    paddingHorizontal: spacing.lg,
    paddingBottom: spacing.xs,
    color: colors.muted,
    fontSize: fontSize.sm,
  },
  nothing: {
    padding: spacing.xxl,
    color: colors.muted,
    fontSize: fontSize.md,
    lineHeight: lineHeight.md,
    textAlign: "center",
  },
}));
