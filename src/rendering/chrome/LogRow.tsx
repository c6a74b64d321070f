/*
 * Lays a message out as a line of a log, with fixed columns for time and tree and the bubble in
 * the rest. The first row of a run also gets a head line with the author. The row draws time and
 * status itself through BubbleMeta, which must not stand below a TimeInRowProvider set to true, or
 * it would draw nothing.
 */
import { t } from "../../foundation/i18n/translate";
import { fontSize, makeStyles, spacing, useTheme } from "../../foundation/theme";
import { StyleSheet, Text, View } from "../../foundation/trackedToolkit";
import { UserAvatar } from "../../uikit/UiKit";
import { BubbleMeta } from "../bubbles/parts/BubbleMeta";
import { MediaRowInsetProvider } from "../media/mediaBox";
import { gapAbove, type RowProps, RUN_GAP } from "./row";

const HEAD_HEIGHT = 22;
const HEAD_AVATAR = 20;
const TIME_WIDTH = 60;
/** One line of a message's text, so that the time stands on its first line. */
const TIME_HEIGHT = 21;
const TREE_WIDTH = 14;
const TREE_STROKE = 2 * StyleSheet.hairlineWidth;
/** Where the column of the messages begins. */
export const LOG_BODY_INDENT = spacing.md + TIME_WIDTH + TREE_WIDTH;
/**
 * LOG_BODY_INDENT already holds the left padding, so this adds the right one. Together they are
 * what the row takes from its full width: 74 plus twice spacing.md.
 */
const ROW_INSET = LOG_BODY_INDENT + spacing.md;

/** A line of a log: the time, a tree line that joins the run, the message. The author heads the run. */
export function LogRow(row: RowProps) {
  // In a run of three, the first row has no stroke, the second a trunk and the third a corner. A
  // single message is first and last at once and has none.
  const { message, statusGlyph, firstOfRun, lastOfRun, bubble } = row;
  const styles = useStyles();
  const { colors } = useTheme();
  return (
    <View style={[styles.row, { marginTop: gapAbove(firstOfRun) }]}>
      {firstOfRun && <HeadLine {...row} />}
      <View style={styles.line}>
        <View style={styles.time}>
          <BubbleMeta
            sentAt={message.sentAt}
            statusGlyph={statusGlyph}
            color={colors.muted}
            alignStart
            quiet
          />
        </View>
        <View style={styles.tree}>
          {!firstOfRun && <View style={[styles.stroke, lastOfRun ? styles.corner : styles.trunk]} />}
        </View>
        <View style={styles.body}>
          <MediaRowInsetProvider value={ROW_INSET}>{bubble}</MediaRowInsetProvider>
        </View>
      </View>
    </View>
  );
}

function HeadLine({ message, mine, self, authorName, sender, onMentionPress }: RowProps) {
  const styles = useStyles();
  // An empty name falls through to the next source, and at worst the avatar gets an empty string.
  // For an own message the name serves only the avatar, since the text says "you".
  const name = (mine && self?.name) || authorName || sender?.name || "";
  // Stays undefined without a handler, so avatar and name get no press that leads nowhere. An own
  // name never gets one, though the own avatar does.
  const openAuthor = onMentionPress && (() => onMentionPress(message.senderId));
  return (
    <View style={styles.head}>
      <UserAvatar userId={message.senderId} name={name} size={HEAD_AVATAR} onPress={openAuthor} />
      <Text
        numberOfLines={1}
        style={[styles.author, mine && styles.me]}
        onPress={mine ? undefined : openAuthor}
      >
        {mine ? t("chats.console.you") : name}
      </Text>
    </View>
  );
}

/**
 * A stroke starts RUN_GAP above its row to bridge the gap to the row before, so a change of that
 * gap keeps the tree unbroken. The trunk runs on to the bottom of the row, while the corner stops
 * after 13 and turns towards the message. Both are positioned absolutely and do not affect the
 * row's height.
 */
const useStyles = makeStyles(({ colors }) => ({
  row: { paddingHorizontal: spacing.md },
  head: { minHeight: HEAD_HEIGHT, flexDirection: "row", alignItems: "center", gap: spacing.sm },
  author: { flexShrink: 1, fontSize: fontSize.sm, lineHeight: HEAD_HEIGHT, color: colors.authorPeer },
  me: { color: colors.brand },
  line: { flexDirection: "row" },
  time: { width: TIME_WIDTH, height: TIME_HEIGHT, paddingBottom: 2, justifyContent: "flex-end" },
  tree: { width: TREE_WIDTH },
  stroke: { position: "absolute", top: -RUN_GAP, borderLeftWidth: TREE_STROKE, borderColor: colors.muted },
  trunk: { bottom: 0 },
  corner: { width: 9, height: 13, borderBottomWidth: TREE_STROKE, borderBottomLeftRadius: 3 },
  body: { flex: 1, alignItems: "flex-start" },
}));
