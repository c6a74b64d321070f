/*
 * Draws a block of code as two texts side by side: the line numbers, which stay put, and the code,
 * which scrolls sideways. Each is one text with a row per line, and both take font size, line
 * height and vertical padding from `column`, which keeps every number level with its line.
 */
import { splitCodeLines } from "../../content/richText";
import { t } from "../../foundation/i18n/translate";
import { fontSize, MONOSPACE, makeStyles, radius, spacing } from "../../foundation/theme";
import { ScrollView, StyleSheet, Text, View } from "../../foundation/trackedToolkit";
import { highlighted, type SegmentSetting } from "./segments";

/** Code is there to be selected and scrolled, so no gesture that starts on it goes to the bubble or the row. */
const KEEP_GESTURES = {
  // The first two claim the touch and refuse to give it up when another view asks. The context
  // menu is an event of its own that bubbles, so it is stopped separately.
  onStartShouldSetResponder: () => true,
  onResponderTerminationRequest: () => false,
  onContextMenu: (event: { stopPropagation(): void }) => event.stopPropagation(),
};

export function CodeBlock({ code, setting }: { code: string; setting: SegmentSetting }) {
  const styles = useStyles();
  // Numbers and code are both built from this list, so their counts agree: three lines give 1, 2
  // and 3.
  const lines = splitCodeLines(code).map(({ text }) => text);
  return (
    <View style={styles.box}>
      <Text aria-hidden style={[styles.column, styles.numbers]}>
        {lines.map((_, index) => index + 1).join("\n")}
      </Text>
      {/* It takes the focus, so that the arrow keys reach the end of a long line. */}
      <ScrollView
        tabIndex={0}
        role="group"
        aria-label={t("screens.code")}
        horizontal
        nestedScrollEnabled
        showsHorizontalScrollIndicator={false}
      >
        <View {...KEEP_GESTURES}>
          <Text style={[styles.column, styles.code]}>{highlighted(lines.join("\n"), setting)}</Text>
        </View>
      </ScrollView>
    </View>
  );
}

/**
 * The numbers cannot be selected, so a selection across the block takes the code without them.
 */
const useStyles = makeStyles(({ colors }) => ({
  box: {
    flexDirection: "row",
    marginVertical: 2,
    borderWidth: StyleSheet.hairlineWidth,
    borderColor: colors.border,
    borderRadius: radius.md,
    backgroundColor: colors.codeBg,
    overflow: "hidden",
  },
  column: {
    paddingVertical: spacing.sm,
    fontFamily: MONOSPACE,
    fontSize: fontSize.sm,
    lineHeight: Math.round(fontSize.sm * 1.5),
  },
  numbers: {
    flexShrink: 0,
    paddingHorizontal: spacing.sm,
    textAlign: "right",
    color: colors.codeLn,
    userSelect: "none",
  },
  code: { paddingRight: spacing.sm, color: colors.codeFg, userSelect: "text" },
}));
