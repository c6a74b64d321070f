/*
 * Shows the emoji catalogue as one scrolling list with a tab for each section, and a spinner until
 * the store has its groups. Groups and recent picks become sections, sections become lines with
 * known offsets, and those offsets drive the list's layout, the active tab and the jumps between
 * sections. A pick from a row or from the tone picker goes through one handler, which updates the
 * store and then tells the host.
 */
import { useCallback, useEffect, useLayoutEffect, useMemo, useRef, useState } from "react";
import { fontSize, fontWeight, makeStyles, spacing, useTheme } from "../../foundation/theme";
import { ActivityIndicator, FlatList, Text, View } from "../../foundation/trackedToolkit";
import { useLatest } from "../../foundation/useLatest";
import { usePageColumn } from "../frames/pageColumn";
import { EmojiRow, type PickEmoji } from "./EmojiRow";
import { EmojiTabs, groupTitle } from "./EmojiTabs";
import { type EmojiGroup, type EmojiItem, emojiPanelSections } from "./emojiCatalogue";
import { type EmojiLine, emojiGrid, emojiLines, SECTION_TITLE_HEIGHT, sectionAt } from "./emojiLines";
import { useEmojiStore } from "./emojiStore";
import { TonePicker } from "./TonePicker";

interface EmojiPanelProps {
  onPick(emoji: string): void;
}

const FIRST_LINES = 8;
/** In heights of the list. A row is eight buttons, so the default of 21 would mount most of the catalogue. */
const DRAWN_WINDOW = 5;

/** Fills the room that its host gives it. */
export function EmojiPanel({ onPick }: EmojiPanelProps) {
  const { colors } = useTheme();
  const styles = useStyles();
  const groups = useEmojiStore((state) => state.groups);
  // The void matters: an effect must not return a promise, as React takes a returned value for a
  // cleanup function.
  useEffect(() => void useEmojiStore.getState().load(), []);
  return (
    <View style={styles.panel}>
      {groups ? <Catalogue groups={groups} onPick={onPick} /> : <ActivityIndicator color={colors.muted} />}
    </View>
  );
}

function Catalogue({ groups, onPick }: EmojiPanelProps & { groups: EmojiGroup[] }) {
  const styles = useStyles();
  const recent = useEmojiStore((state) => state.recent);
  const { width } = usePageColumn();
  // The side padding is taken off first. A remaining width of 400 gives 8 columns of 50, and one
  // of 600 gives 11 columns of 54.
  const grid = useMemo(() => emojiGrid(width - 2 * spacing.sm), [width]);
  const sections = useMemo(() => emojiPanelSections(groups, recent), [groups, recent]);
  const lines = useMemo(() => emojiLines(sections, grid), [sections, grid]);
  const { list, activeSection, onScroll, scrollToSection } = useSectionScrolling(lines);
  const [toneItem, setToneItem] = useState<EmojiItem>();

  // The host renders again with every pick; a stable handler keeps the rows from rendering with it.
  const host = useLatest(onPick);
  const pick = useCallback<PickEmoji>(
    (glyph, base) => {
      // Closes the tone picker if the pick came from there; for a pick from a row this changes
      // nothing.
      setToneItem(undefined);
      useEmojiStore.getState().pick(glyph, base);
      host.current(glyph);
    },
    [host],
  );

  // getItemLayout reads each line's own offset and length, so the list can jump to lines it has
  // not mounted. The lengths must therefore match the drawn heights: SECTION_TITLE_HEIGHT for a
  // title and cellSize for a row. The zeros only serve an index that has no line.
  return (
    <>
      <FlatList
        ref={list}
        testID="emoji-list"
        data={lines}
        getItemLayout={(_, index) => ({ index, offset: 0, length: 0, ...lines[index] })}
        initialNumToRender={FIRST_LINES}
        windowSize={DRAWN_WINDOW}
        keyboardShouldPersistTaps="always"
        scrollEventThrottle={16}
        onScroll={({ nativeEvent }) => onScroll(nativeEvent.contentOffset.y)}
        style={styles.list}
        renderItem={({ item: { sectionId, items } }) =>
          items ? (
            <EmojiRow items={items} {...grid} onPick={pick} onAskForTone={setToneItem} />
          ) : (
            <View style={styles.titleLine}>
              <Text accessibilityRole="header" numberOfLines={1} style={styles.title}>
                {groupTitle(sectionId)}
              </Text>
            </View>
          )
        }
      />
      <EmojiTabs sections={sections} activeId={activeSection} onPress={scrollToSection} />
      {toneItem && <TonePicker item={toneItem} onPick={pick} onClose={() => setToneItem(undefined)} />}
    </>
  );
}

function useSectionScrolling(lines: readonly EmojiLine[]) {
  const list = useRef<FlatList<EmojiLine>>(null);
  // Undefined until the first scroll event; meanwhile the first line's section counts as active.
  const [scrolledTo, setScrolledTo] = useState<string>();
  // A ref, since the exact offset changes with each scroll event and nothing drawn depends on it.
  const scrollOffset = useRef(0);
  const scrollTo = (offset: number) => list.current?.scrollToOffset({ offset, animated: false });

  // A pick can add a row of recent emoji at the top; the list scrolls by as much, so the grid stays under the
  // finger.
  const groupsOffset = lines.find(({ sectionId }) => sectionId !== "recent")?.offset ?? 0;
  const lastGroupsOffset = useRef(groupsOffset);
  // Runs after every render, before the browser paints, and does nothing unless the offset of the
  // first group moved. With cells of 50, the first recent emoji adds a title of 32 and a row of
  // 50, so a list scrolled to 300 moves to 382.
  useLayoutEffect(() => {
    const growth = groupsOffset - lastGroupsOffset.current;
    lastGroupsOffset.current = groupsOffset;
    if (growth === 0) return;
    // Updated here without waiting for a scroll event, so that a second growth soon after adds to
    // the right offset.
    scrollOffset.current += growth;
    scrollTo(scrollOffset.current);
  });

  return {
    list,
    activeSection: scrolledTo ?? lines[0]?.sectionId,
    onScroll(offset: number) {
      scrollOffset.current = offset;
      // Setting the same section id again causes no further update, so the tabs change only when
      // the top edge enters another section.
      setScrolledTo(sectionAt(lines, offset));
    },
    // The first line of a section is its title, so the jump lands there. An unknown id goes to the
    // top.
    scrollToSection: (id: string) => scrollTo(lines.find(({ sectionId }) => sectionId === id)?.offset ?? 0),
  };
}

const useStyles = makeStyles(({ colors }) => ({
  panel: { flex: 1, justifyContent: "center" },
  // The browser's own scroll anchoring is off, or it would correct for a new row of recent emoji a second time.
  list: { flex: 1, overflowAnchor: "none" },
  titleLine: {
    height: SECTION_TITLE_HEIGHT,
    justifyContent: "flex-end",
    paddingHorizontal: spacing.lg,
    paddingBottom: spacing.xs,
  },
  title: { color: colors.muted, fontSize: fontSize.sm, fontWeight: fontWeight.semibold },
}));
