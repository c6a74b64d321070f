/*
 * Shows a row of items of which one is selected, either as chips that scroll sideways or as a
 * segmented track. A Row and an Item component are picked first, from the variant and the current
 * look, and the Row is then filled with one Item for each entry. The selection belongs to the
 * caller: a press only reports a key, and the marking moves when the caller passes another active
 * key.
 */
import type { ReactNode } from "react";
import { fontSize, fontWeight, makeStyles, radius, spacing, useVariant } from "../../foundation/theme";
import { Pressable, ScrollView, Text, View, type ViewStyle } from "../../foundation/trackedToolkit";
import { PressableScale } from "./PressableScale";

export interface TabChip<Key extends string = string> {
  key: Key;
  label: string;
  /**
   * Zero is treated like a missing count, and the segmented variant shows no count at all.
   */
  count?: number;
}

interface TabChipsProps<Key extends string> {
  items: readonly TabChip<Key>[];
  /**
   * A key that is not among the items leaves all of them unselected.
   */
  active: Key;
  /** Also called for the item that is selected already. */
  onChange(key: Key): unknown;
  variant?: "chips" | "segmented";
}

/**
 * Shared by the three item components, so that TabChips can render whichever was picked in the
 * same way.
 */
interface ItemProps {
  item: TabChip;
  selected: boolean;
  onPress(): void;
}

/**
 * Row and Item are kept in pairs because each row's spacing is made for its own chips. The
 * segmented variant is absent, as it is the same in both looks.
 */
const CHIPS = {
  zuna: { Row: PlainChips, Item: PlainChip },
  console: { Row: ConsoleChips, Item: ConsoleChip },
};

export function TabChips<Key extends string>({
  items,
  active,
  onChange,
  variant = "chips",
}: TabChipsProps<Key>) {
  // Read before the early return, and for the segmented variant too, because hooks must run in the
  // same order on every render.
  const chips = useVariant(CHIPS);
  // A single item offers no choice, so neither the row nor its padding is drawn.
  if (items.length < 2) return null;
  const { Row, Item } = variant === "segmented" ? { Row: Track, Item: Segment } : chips;
  return (
    <Row>
      {items.map((item) => (
        <Item key={item.key} item={item} selected={item.key === active} onPress={() => onChange(item.key)} />
      ))}
    </Row>
  );
}

/**
 * Does not scroll: the segments divide the width among them, so this suits a few short labels.
 */
function Track({ children }: { children: ReactNode }) {
  return (
    <View accessibilityRole="tablist" style={useStyles().track}>
      {children}
    </View>
  );
}

/**
 * The touch area is extended above and below the segment but not sideways, where the next segment
 * begins.
 */
function Segment({ item, selected, onPress }: ItemProps) {
  const styles = useStyles();
  return (
    <Pressable
      accessibilityRole="tab"
      accessibilityState={{ selected }}
      hitSlop={{ top: 6, bottom: 6 }}
      onPress={onPress}
      style={({ pressed }) => [styles.segment, selected && styles.selectedSegment, pressed && styles.pressed]}
    >
      <Text numberOfLines={1} style={[styles.label, selected && styles.selectedSegmentLabel]}>
        {item.label}
      </Text>
    </Pressable>
  );
}

/** Scrolls sideways when the chips are more than the screen is wide. */
function Strip({ style, children }: { style: ViewStyle; children: ReactNode }) {
  // With "handled", a chip takes the tap while the keyboard is open; by default that tap would
  // only close the keyboard.
  return (
    <ScrollView
      horizontal
      showsHorizontalScrollIndicator={false}
      keyboardShouldPersistTaps="handled"
      style={useStyles().strip}
      contentContainerStyle={style}
    >
      {children}
    </ScrollView>
  );
}

function PlainChips({ children }: { children: ReactNode }) {
  return <Strip style={useStyles().plainRow}>{children}</Strip>;
}

function PlainChip({ item, selected, onPress }: ItemProps) {
  // The count below is chosen with a ternary because && would leave a bare 0 among the children
  // when the count is 0.
  const styles = useStyles();
  return (
    <PressableScale
      accessibilityRole="button"
      accessibilityState={{ selected }}
      scaleTo={0.95}
      hitSlop={0}
      onPress={onPress}
      style={[styles.chip, selected && styles.selectedChip]}
    >
      <Text style={[styles.label, selected && styles.selectedLabel]}>{item.label}</Text>
      {item.count ? (
        <View style={[styles.count, selected && styles.selectedCount]}>
          <Text allowFontScaling={false} style={[styles.countLabel, selected && styles.selectedCountLabel]}>
            {item.count}
          </Text>
        </View>
      ) : null}
    </PressableScale>
  );
}

function ConsoleChips({ children }: { children: ReactNode }) {
  return <Strip style={useStyles().consoleRow}>{children}</Strip>;
}

/**
 * The count is part of the text here, not a bubble: "Все" with 3 reads "[Все (3)]", and "Группы"
 * with 0 reads "[Группы]".
 */
function ConsoleChip({ item: { label, count }, selected, onPress }: ItemProps) {
  const styles = useStyles();
  return (
    <Pressable
      accessibilityRole="button"
      accessibilityState={{ selected }}
      hitSlop={6}
      onPress={onPress}
      style={({ pressed }) => pressed && styles.pressed}
    >
      <Text style={[styles.label, styles.consoleLabel, selected && styles.selectedLabel]}>
        {count ? `[${label} (${count})]` : `[${label}]`}
      </Text>
    </Pressable>
  );
}

/**
 * In the style lists above, later entries win, so consoleLabel replaces the font size of label,
 * and the selected styles replace its muted colour. The strip's zero flexGrow keeps the scroll
 * view from taking spare height in a column.
 */
const useStyles = makeStyles(({ colors }) => ({
  pressed: { opacity: 0.7 },
  label: { color: colors.muted, fontSize: fontSize.sm },
  selectedLabel: { color: colors.brand, fontWeight: fontWeight.semibold },

  track: { flexDirection: "row", padding: 3, borderRadius: 8, backgroundColor: colors.surfaceMuted },
  segment: { flex: 1, height: 32, borderRadius: 6, alignItems: "center", justifyContent: "center" },
  selectedSegment: { backgroundColor: colors.background, boxShadow: "0 1px 3px rgba(0,0,0,0.18)" },
  selectedSegmentLabel: { color: colors.ink, fontWeight: fontWeight.semibold },

  strip: { flexGrow: 0, flexShrink: 0 },
  // The strip clips, so its padding is the room for the chips' touch areas.
  plainRow: {
    gap: spacing.sm,
    paddingHorizontal: spacing.lg,
    paddingTop: spacing.xs,
    paddingBottom: spacing.sm,
  },
  chip: {
    minHeight: 36,
    flexDirection: "row",
    alignItems: "center",
    gap: 6,
    paddingHorizontal: spacing.md,
    borderRadius: radius.lg,
  },
  selectedChip: { backgroundColor: colors.brandSoft },
  count: {
    minWidth: 18,
    height: 18,
    paddingHorizontal: 5,
    borderRadius: 9,
    backgroundColor: colors.surfaceMuted,
    alignItems: "center",
    justifyContent: "center",
  },
  selectedCount: { backgroundColor: colors.brand },
  countLabel: { color: colors.muted, fontSize: fontSize.xs, fontWeight: fontWeight.bold },
  selectedCountLabel: { color: colors.onAccent },

  consoleRow: { minHeight: 44, alignItems: "center", gap: spacing.md, paddingHorizontal: spacing.lg },
  consoleLabel: { fontSize: fontSize.md },
}));
