import { memo, type ReactNode } from "react";
import { fontSize, fontWeight, lineHeight, makeStyles, radius, spacing } from "../../../foundation/theme";
import { Pressable, StyleSheet, Text, View } from "../../../foundation/trackedToolkit";
import type { PinnedBlockPosition } from "../listRules";
import { PINNED_BLOCK_GAP, ROW_PADDING, TEXT_INSET, useRowHeight } from "./rowMetrics";

interface RowFrameProps {
  avatar: ReactNode;
  title: string;
  afterTitle?: ReactNode;
  beforeTime?: ReactNode;
  time: string;
  /** The row is highlighted because it has unread messages. */
  emphasised?: boolean;
  /** The line under the name. */
  children: ReactNode;
  block?: PinnedBlockPosition;
  selected?: boolean;
  disabled?: boolean;
  onPress(): void;
  onLongPress?(): void;
  testID: string;
}

/** What chats, the service chat and found messages share: an avatar, a name with a time, and a text below. */
export function RowFrame(props: RowFrameProps) {
  const { block, selected, disabled, emphasised } = props;
  const styles = useStyles();
  const height = useRowHeight();
  return (
    <Pressable
      tabIndex={-1}
      testID={props.testID}
      disabled={disabled}
      onPress={props.onPress}
      onLongPress={props.onLongPress}
      style={({ pressed }) => [
        styles.row,
        { height },
        block && styles.pinned,
        block?.first && styles.firstPinned,
        block?.last && styles.lastPinned,
        (selected || pressed) && styles.selected,
      ]}
    >
      {props.avatar}
      {/* The texts carry the role, and their presses rise to the row: a button may not hold the avatar's. */}
      <View accessibilityRole="button" accessibilityState={{ selected, disabled }} style={styles.texts}>
        <View style={styles.nameLine}>
          <Text numberOfLines={1} style={styles.title}>
            {props.title}
          </Text>
          {props.afterTitle}
          <View style={styles.when}>
            {props.beforeTime}
            <Text style={[styles.time, emphasised && styles.freshTime]}>{props.time}</Text>
          </View>
        </View>
        <View style={styles.bottomLine}>{props.children}</View>
      </View>
    </Pressable>
  );
}

/** Lies over the foot of its list cell, and so adds nothing to the height. */
export const RowDivider = memo(function RowDivider({ inBlock }: { inBlock: boolean }) {
  const styles = useStyles();
  return <View style={[styles.divider, inBlock && styles.shortDivider]} />;
});

export const rowText = StyleSheet.create({
  preview: { flex: 1, fontSize: fontSize.sm, lineHeight: lineHeight.sm },
});

const useStyles = makeStyles(({ colors }) => ({
  row: {
    flexDirection: "row",
    alignItems: "center",
    gap: spacing.md,
    paddingHorizontal: spacing.lg,
    // Each row is a layer of its own, so that a new one does not have the others painted again.
    willChange: "transform",
  },
  // Margin and padding add up to a plain row's padding, so that all avatars stand in one line.
  pinned: { marginHorizontal: spacing.sm, paddingHorizontal: spacing.sm, backgroundColor: colors.surface },
  firstPinned: { borderTopLeftRadius: radius.lg, borderTopRightRadius: radius.lg },
  lastPinned: {
    marginBottom: PINNED_BLOCK_GAP,
    borderBottomLeftRadius: radius.lg,
    borderBottomRightRadius: radius.lg,
  },
  selected: { backgroundColor: colors.brandSoft },
  texts: { flex: 1, alignSelf: "stretch", justifyContent: "center", paddingVertical: ROW_PADDING },
  nameLine: { flexDirection: "row", alignItems: "center", gap: spacing.xs },
  title: {
    flexShrink: 1,
    color: colors.ink,
    fontSize: fontSize.md,
    lineHeight: lineHeight.md,
    fontWeight: fontWeight.semibold,
  },
  when: {
    marginLeft: "auto",
    paddingLeft: spacing.xs,
    flexDirection: "row",
    alignItems: "center",
    gap: spacing.xs,
  },
  time: { color: colors.muted, fontSize: fontSize.xs },
  freshTime: { color: colors.brand, fontWeight: fontWeight.semibold },
  bottomLine: { flexDirection: "row", alignItems: "center", gap: spacing.sm },
  divider: {
    position: "absolute",
    left: TEXT_INSET,
    right: 0,
    bottom: 0,
    height: StyleSheet.hairlineWidth,
    backgroundColor: colors.divider,
  },
  shortDivider: { right: spacing.lg },
}));
