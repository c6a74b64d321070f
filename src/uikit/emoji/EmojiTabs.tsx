/*
 * Draws one tab for each section, in the order of the list, and reports the id of the pressed one.
 * It holds no state: the panel decides which section is active and does the scrolling.
 */
import { t } from "../../foundation/i18n/translate";
import { makeStyles, spacing } from "../../foundation/theme";
import { StyleSheet, View } from "../../foundation/trackedToolkit";
import { EmojiKey } from "./EmojiKey";
import type { EmojiGroup } from "./emojiCatalogue";

interface EmojiTabsProps {
  sections: readonly EmojiGroup[];
  activeId: string | undefined;
  onPress(id: string): void;
}

/**
 * Keyed by section id, including the "recent" that the panel adds. A new group needs an entry
 * here, or its tab shows no glyph.
 */
const TAB_GLYPHS: Record<string, string> = {
  recent: "🕘",
  people: "😀",
  nature: "🐻",
  food: "🍔",
  activity: "⚽",
  travel: "🚗",
  objects: "💡",
  symbols: "❤️",
  flags: "🏳️",
};

/**
 * Also gives the panel its section titles, so a tab and its title read the same.
 */
export function groupTitle(id: string): string | undefined {
  return t(`chats.emoji.group.${id}`);
}

export function EmojiTabs({ sections, activeId, onPress }: EmojiTabsProps) {
  // The role and label given here replace the key's defaults, so a tab is announced by its group's
  // title and not by its emoji.
  return (
    <View accessibilityRole="tablist" style={useStyles().tabs}>
      {sections.map(({ id }) => (
        <EmojiKey
          key={id}
          glyph={TAB_GLYPHS[id]}
          size={36}
          glyphSize={20}
          hitSlop={0}
          highlighted={id === activeId}
          accessibilityRole="tab"
          accessibilityLabel={groupTitle(id)}
          accessibilityState={{ selected: id === activeId }}
          onPress={() => onPress(id)}
        />
      ))}
    </View>
  );
}

const useStyles = makeStyles(({ colors }) => ({
  tabs: {
    flexDirection: "row",
    justifyContent: "space-evenly",
    paddingVertical: spacing.xs,
    borderTopWidth: StyleSheet.hairlineWidth,
    borderTopColor: colors.border,
  },
}));
