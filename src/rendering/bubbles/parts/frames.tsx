import type { ReactNode } from "react";
import { t } from "../../../foundation/i18n/translate";
import { makeStyles, radius, spacing, useVariant } from "../../../foundation/theme";
import { Pressable, StyleSheet, type ViewStyle } from "../../../foundation/trackedToolkit";
import { MESSAGE_LOOKS } from "../../chrome/looks";
import { bubbleCorners, type RunPlace } from "../../chrome/row";
import { bubbleTone } from "../../chrome/tone";

// None of these has the role of a button: links, quotes and chips inside them are buttons themselves.

interface FrameProps {
  onLongPress?(): void;
  children: ReactNode;
}

/** Where a press does something else, Enter does that too. */
const menuHint = ({ onPress, onLongPress }: { onPress?(): void; onLongPress?(): void }) =>
  onLongPress && !onPress ? t("chats.actions.menuHint") : undefined;

interface BubbleFrameProps extends FrameProps {
  place: RunPlace;
  /** In the colours of own messages. */
  tinted: boolean;
  onPress?(): void;
}

/** The speech bubble, in the look that has them. */
export function BubbleFrame({ place, tinted, onPress, onLongPress, children }: BubbleFrameProps) {
  const styles = useStyles();
  const { framed } = useVariant(MESSAGE_LOOKS);
  const frame = framed && [
    styles.box,
    styles.bubble,
    tinted && styles.tinted,
    bubbleCorners(place, radius.lg),
  ];
  return (
    <Pressable
      accessibilityHint={menuHint({ onPress, onLongPress })}
      onPress={onPress}
      onLongPress={onLongPress}
      style={[styles.bare, frame]}
    >
      {children}
    </Pressable>
  );
}

interface CardFrameProps extends FrameProps {
  mine: boolean;
  testID: string;
  onPress?(): void;
}

/** The box of a file or a contact card, the same in both looks. */
export function CardFrame({ mine, ...pressable }: CardFrameProps) {
  const styles = useStyles();
  const frame = [styles.box, styles.card, mine && styles.ownCard, pressable.onPress && styles.opens];
  return <Pressable accessibilityHint={menuHint(pressable)} {...pressable} style={[styles.bare, frame]} />;
}

export const NEUTRAL_CARD_WIDTH = 240;

interface NeutralCardProps extends FrameProps {
  testID?: string;
  onPress?(): void;
  style: ViewStyle;
}

/** The card of a place, a shared position or a call, which is the same whoever sent it. */
export function NeutralCard({ style, ...pressable }: NeutralCardProps) {
  const styles = useStyles();
  const frame = [styles.neutralCard, pressable.onPress && styles.opens, style];
  return <Pressable accessibilityHint={menuHint(pressable)} {...pressable} style={[styles.bare, frame]} />;
}

/** A neutral box for a note that stands in a message's place, the same in both looks. */
export function Plaque({ onLongPress, children }: FrameProps) {
  const styles = useStyles();
  return (
    <Pressable
      accessibilityHint={menuHint({ onLongPress })}
      onLongPress={onLongPress}
      style={[styles.bare, styles.box, styles.plaque]}
    >
      {children}
    </Pressable>
  );
}

export function Frameless({ onLongPress, children }: FrameProps) {
  return (
    <Pressable
      accessibilityHint={menuHint({ onLongPress })}
      onLongPress={onLongPress}
      style={useStyles().bare}
    >
      {children}
    </Pressable>
  );
}

const useStyles = makeStyles(({ colors }) => ({
  bare: { maxWidth: "100%", cursor: "auto", userSelect: "none" },
  box: {
    paddingHorizontal: spacing.md,
    borderWidth: StyleSheet.hairlineWidth,
    borderColor: bubbleTone(colors, false).border,
    backgroundColor: bubbleTone(colors, false).bg,
  },
  bubble: { paddingTop: spacing.sm, paddingBottom: spacing.xs },
  tinted: { borderColor: bubbleTone(colors, true).border, backgroundColor: bubbleTone(colors, true).bg },
  card: { minWidth: 220, paddingTop: spacing.md, paddingBottom: spacing.xs, borderRadius: radius.lg },
  ownCard: { borderColor: bubbleTone(colors, true).bg, backgroundColor: bubbleTone(colors, true).bg },
  neutralCard: {
    width: NEUTRAL_CARD_WIDTH,
    borderWidth: StyleSheet.hairlineWidth,
    borderColor: colors.border,
    borderRadius: radius.md,
    backgroundColor: colors.surface,
  },
  opens: { cursor: "pointer" },
  plaque: { minHeight: 44, justifyContent: "center", paddingVertical: spacing.sm, borderRadius: radius.lg },
}));
