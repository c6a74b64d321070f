/*
 * Shows a message's reactions as a wrapping row of chips, each with its emoji and either a count
 * or the avatars of those who reacted. The reaction rules decide how many chips are shown and
 * which face each has; the theme's variant decides the colours and whether a chip is a pill or
 * stands in brackets. One look is worked out per chip and handed down to its parts, so that they
 * match. Chips that are left out are summed up in a last one.
 */
import { type ReactNode, useEffect } from "react";
import { ensureUsers } from "../../chatdata/directory/userLookup";
import {
  formatReactionCount,
  hiddenReactionCount,
  type ReactionSummary,
  reactionChipFace,
  shownChipCount,
} from "../../chatdata/reactions/reactionRules";
import { fontSize, fontWeight, radius, spacing, useTheme, useVariant } from "../../foundation/theme";
import {
  Pressable,
  type PressableProps,
  type StyleProp,
  StyleSheet,
  Text,
  View,
  type ViewStyle,
} from "../../foundation/trackedToolkit";
import { UserAvatar } from "../../uikit/UiKit";
import { CHIP_LOOKS, type ChipLook, type ChipPlacement, chipLook } from "./chipLook";
import { MyAvatarPop } from "./MyAvatarPop";

const AVATAR_SIZE = 20;
/**
 * Each further avatar adds 20 - 6 = 14 to the width, so three take 48.
 */
const AVATAR_OVERLAP = 6;

/**
 * The callbacks are optional, and a chip whose callback is missing gets no handler at all. Without
 * nameOf the avatars get an empty name.
 */
export interface ReactionChipsProps {
  chips: readonly ReactionSummary[];
  placement: ChipPlacement;
  alignEnd?: boolean;
  /** From the side that the chips are packed to. */
  indent?: number;
  /** Sums up all but the leading chips in one. */
  collapse?: boolean;
  /** Ends the last line. */
  trailing?: ReactNode;
  style?: StyleProp<ViewStyle>;
  nameOf?(userId: string): string;
  onPress?(emoji: string): void;
  onLongPress?(emoji: string): void;
  onMore?(): void;
}

export function ReactionChips(props: ReactionChipsProps) {
  const { chips, placement, alignEnd, indent = 0, collapse, nameOf, onPress, onLongPress } = props;
  const { colors } = useTheme();
  const lookOf = useVariant(CHIP_LOOKS);
  // The hidden count is worked out from this number, so the slice below must use the same one or
  // the sum would be wrong.
  const shown = collapse ? shownChipCount(chips) : chips.length;
  const hidden = hiddenReactionCount(chips, shown);
  // The summing chip takes the plain look whatever the variant, and is never marked as the user's
  // own.
  const overflowLook = chipLook(colors, placement, false);
  // Some may have left the group, whose list of members would name them.
  useEffect(() => ensureUsers(chips.flatMap(({ reactorIds }) => reactorIds)), [chips]);

  return (
    <View
      style={[
        styles.chips,
        placement === "standalone" ? styles.standalone : styles.inBubble,
        alignEnd ? [styles.atEnd, { marginRight: indent }] : { marginLeft: indent },
        props.style,
      ]}
    >
      {chips.slice(0, shown).map((chip) => {
        const look = lookOf(colors, placement, chip.mine);
        return (
          <Chip
            key={chip.emoji}
            look={look}
            aria-selected={chip.mine}
            onPress={onPress && (() => onPress(chip.emoji))}
            onLongPress={onLongPress && (() => onLongPress(chip.emoji))}
          >
            <Text numberOfLines={1} style={[styles.emoji, { color: look.fg }]}>
              {chip.emoji}
            </Text>
            <Face chip={chip} look={look} nameOf={nameOf} />
          </Chip>
        );
      })}
      {hidden > 0 && (
        <Chip look={overflowLook} accessibilityLabel={`+${hidden}`} onPress={props.onMore}>
          <Count look={overflowLook} label={`+${formatReactionCount(hidden)}`} />
        </Chip>
      )}
      {props.trailing}
    </View>
  );
}

/**
 * The frame shared by reaction chips and the summing chip. The brackets are decoration and are
 * hidden from screen readers.
 */
function Chip({ look, children, ...button }: PressableProps & { look: ChipLook; children: ReactNode }) {
  const { base, layer, border, fg, brackets } = look;
  // Only a look with a border colour gets a border, as thin as the screen can draw it.
  const shape = [
    brackets ? styles.bracketed : styles.pill,
    { backgroundColor: base },
    !!border && { borderWidth: StyleSheet.hairlineWidth, borderColor: border },
  ];
  // The role and style follow the spread, so a caller's props cannot replace them. The layer comes
  // before the content and therefore lies beneath it, over the base colour.
  return (
    <Pressable
      {...button}
      role="button"
      style={({ pressed }) => [styles.chip, shape, pressed && styles.pressed]}
    >
      {layer && <View style={[StyleSheet.absoluteFill, { backgroundColor: layer }]} />}
      {brackets && (
        <Text aria-hidden style={[styles.count, { color: fg }]}>
          [
        </Text>
      )}
      {children}
      {brackets && (
        <Text aria-hidden style={[styles.count, { color: fg }]}>
          ]
        </Text>
      )}
    </Pressable>
  );
}

function Face({
  chip,
  look,
  nameOf,
}: { chip: ReactionSummary; look: ChipLook } & Pick<ReactionChipsProps, "nameOf">) {
  const face = reactionChipFace(chip);
  if (face.kind === "count") return <Count look={look} label={face.label} />;
  // The ring parts overlapping avatars by repeating the chip's background, so a single avatar
  // needs none. Where a layer covers the base colour, a ring in that colour would stand out
  // instead.
  const ringColor = face.userIds.length > 1 && !look.layer ? look.base : undefined;
  // Avatars replace the number on screen, so the label gives the full count to a screen reader.
  return (
    <View role="img" aria-label={String(chip.count)} style={styles.avatars}>
      {face.userIds.map((userId, index) => {
        const avatar = (
          <UserAvatar
            userId={userId}
            name={nameOf?.(userId) ?? ""}
            size={AVATAR_SIZE}
            ringColor={ringColor}
          />
        );
        // Falling z-indexes keep the first avatar on top: the second has -1 and the third -2. In a
        // chip of the user's own, the first avatar is taken to be theirs and gets the pop, so
        // reactionChipFace must put the user first.
        return (
          <View key={userId} style={index > 0 && [styles.overlapped, { zIndex: -index }]}>
            {chip.mine && index === 0 ? (
              <MyAvatarPop myReactedAt={chip.myReactedAt}>{avatar}</MyAvatarPop>
            ) : (
              avatar
            )}
          </View>
        );
      })}
    </View>
  );
}

/**
 * Used both for a chip's own count and for the sum of the hidden ones.
 */
function Count({ look, label }: { look: ChipLook; label: string }) {
  return (
    <Text style={[styles.count, !look.brackets && styles.countInPill, { color: look.fg }]}>{label}</Text>
  );
}

/**
 * The pill clips its content, which keeps the square layer inside the rounded corners. The
 * negative margin on overlapped avatars goes with the falling z-indexes set in Face.
 */
const styles = StyleSheet.create({
  chips: { flexDirection: "row", flexWrap: "wrap", alignItems: "center", gap: spacing.xs },
  standalone: { marginTop: 2, maxWidth: "85%" },
  inBubble: { flexShrink: 1 },
  atEnd: { alignSelf: "flex-end", justifyContent: "flex-end" },
  chip: { flexDirection: "row", alignItems: "center", userSelect: "none" },
  pill: {
    minHeight: 28,
    gap: spacing.xs,
    paddingLeft: spacing.sm,
    paddingRight: spacing.xs,
    borderRadius: radius.lg,
    overflow: "hidden",
  },
  bracketed: { gap: 2 },
  pressed: { opacity: 0.6 },
  // A peer may call any short text an emoji, line breaks included.
  emoji: { maxWidth: 3 * fontSize.md, fontSize: fontSize.md },
  count: { fontSize: fontSize.sm, fontWeight: fontWeight.semibold },
  // The pill's narrow right inset suits a round avatar; digits need as much room as the emoji has.
  countInPill: { paddingRight: spacing.xs },
  avatars: { flexDirection: "row" },
  overlapped: { marginLeft: -AVATAR_OVERLAP },
});
