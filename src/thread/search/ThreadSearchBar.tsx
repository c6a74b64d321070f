/*
 * Draws the bottom panel for searching within a thread: the query field, a status line and two
 * arrows that step between hits. It keeps no search state; what it shows comes in as props, and
 * typing or pressing goes back out through the callbacks. `useThreadSearch` supplies the props
 * except `keyboardOpen`, and works out the line and the arrows afresh from the query, the hits and
 * the scroll position on each render.
 */
import { t } from "../../foundation/i18n/translate";
import { fontSize, spacing, useTheme } from "../../foundation/theme";
import { ActivityIndicator, Pressable, StyleSheet, Text, View } from "../../foundation/trackedToolkit";
import { IconChevron, SearchField } from "../../uikit/UiKit";
import { PANEL_CONTENT_HEIGHT, ThreadBottomPanel } from "../frame/ThreadBottomPanel";

export interface ThreadSearchBarProps {
  query: string;
  onQueryChange(text: string): void;
  /** The position among the hits, or why there are none. */
  line: string | undefined;
  loading: boolean;
  /**
   * False when there is no neighbouring hit on that side; the arrow then keeps its place, muted
   * and not pressable.
   */
  canOlder: boolean;
  canNewer: boolean;
  onOlder(): void;
  onNewer(): void;
  /** Back to the current hit, after scrolling away from it. */
  onReturn?(): void;
  keyboardOpen: boolean;
}

export function ThreadSearchBar(props: ThreadSearchBarProps) {
  const { query, onQueryChange, canOlder, canNewer, onOlder, onNewer, keyboardOpen } = props;
  return (
    <ThreadBottomPanel keyboardOpen={keyboardOpen} style={styles.panel}>
      <View style={styles.field}>
        <SearchField
          variant="inputPanel"
          autoFocus
          value={query}
          onChangeText={onQueryChange}
          placeholder={t("chats.search.placeholder")}
        />
      </View>
      <Status {...props} />
      <Arrow label={t("chats.search.older")} turn="-90deg" enabled={canOlder} onPress={onOlder} />
      <Arrow label={t("chats.search.newer")} turn="90deg" enabled={canNewer} onPress={onNewer} />
    </ThreadBottomPanel>
  );
}

/**
 * Acts as a button only while there is a hit to return to. Without `onReturn` the role and label
 * are undefined, presses are disabled and the line is muted. The label joins the action and the
 * position with a colon, and `filter(Boolean)` drops the colon when there is no line.
 */
function Status({ line, loading, onReturn }: ThreadSearchBarProps) {
  const { colors } = useTheme();
  return (
    <Pressable
      accessibilityRole={onReturn && "button"}
      accessibilityLabel={onReturn && [t("chats.search.return"), line].filter(Boolean).join(": ")}
      disabled={!onReturn}
      hitSlop={8}
      onPress={onReturn}
      style={styles.status}
    >
      {loading && <ActivityIndicator size="small" color={colors.brand} />}
      {line ? (
        <Text numberOfLines={1} style={[styles.line, { color: onReturn ? colors.brand : colors.muted }]}>
          {line}
        </Text>
      ) : null}
    </Pressable>
  );
}

/**
 * The caller's `turn` points one shared chevron either way. It rotates the whole pressable, whose
 * square shape keeps the touch area the same after a quarter turn.
 */
function Arrow({
  label,
  turn,
  enabled,
  onPress,
}: {
  label: string;
  turn: string;
  enabled: boolean;
  onPress(): void;
}) {
  const { colors } = useTheme();
  return (
    <Pressable
      accessibilityRole="button"
      accessibilityLabel={label}
      disabled={!enabled}
      onPress={onPress}
      style={[styles.arrow, { transform: [{ rotate: turn }] }]}
    >
      <IconChevron color={enabled ? colors.brand : colors.muted} size={22} />
    </Pressable>
  );
}

const styles = StyleSheet.create({
  panel: { alignItems: "center", gap: spacing.xs },
  field: { flex: 1, minWidth: 0 },
  status: {
    flexDirection: "row",
    alignItems: "center",
    gap: spacing.xs,
    maxWidth: "40%",
    paddingLeft: spacing.sm,
  },
  line: { flexShrink: 1, fontSize: fontSize.sm, fontVariant: ["tabular-nums"] },
  arrow: {
    width: PANEL_CONTENT_HEIGHT,
    height: PANEL_CONTENT_HEIGHT,
    alignItems: "center",
    justifyContent: "center",
  },
});
