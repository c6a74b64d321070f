/*
 * Lays out one row of the grid and shows each emoji in the tone last chosen for it. A press picks
 * the glyph as shown, and a long press asks for the tone picker where the emoji has tones. Each
 * cell reads the store itself, so a new tone does not have to pass through the list.
 */
import { memo } from "react";
import { makeStyles } from "../../foundation/theme";
import { View } from "../../foundation/trackedToolkit";
import { EmojiKey } from "./EmojiKey";
import type { EmojiItem } from "./emojiCatalogue";
import type { EmojiGrid } from "./emojiLines";
import { shownEmoji } from "./emojiPrefs";
import { useEmojiStore } from "./emojiStore";

/**
 * The base is the glyph without a tone. A cell gives it only when it shows another glyph than
 * that.
 */
export type PickEmoji = (glyph: string, base?: string) => void;

interface EmojiRowProps extends EmojiGrid {
  items: readonly EmojiItem[];
  onPick: PickEmoji;
  onAskForTone(item: EmojiItem): void;
}

/**
 * With a share of 0.62, a cell of 40 gets a glyph of 24.8, while one of 50 would get 31 and is
 * held at 30.
 */
const MAX_GLYPH_SIZE = 30;
const GLYPH_SHARE_OF_CELL = 0.62;

export function EmojiRow({ items, columns, ...cell }: EmojiRowProps) {
  const styles = useStyles();
  return (
    <View style={[styles.row, { width: cell.cellSize * columns }]}>
      {items.map((item) => (
        <Cell key={item.emoji} item={item} {...cell} />
      ))}
    </View>
  );
}

/**
 * Stays unrendered while its props are the same, which relies on the panel passing stable
 * handlers.
 */
const Cell = memo(function Cell(props: Omit<EmojiRowProps, "items" | "columns"> & { item: EmojiItem }) {
  const { item, cellSize, onPick, onAskForTone } = props;
  const styles = useStyles();
  // Selects a plain string, so a changed tone renders just the cells whose glyph differs.
  const glyph = useEmojiStore(({ tones }) => shownEmoji(item, tones));
  return (
    <EmojiKey
      glyph={glyph}
      size={cellSize}
      glyphSize={Math.min(MAX_GLYPH_SIZE, cellSize * GLYPH_SHARE_OF_CELL)}
      onPress={() => onPick(glyph, glyph === item.emoji ? undefined : item.emoji)}
      onLongPress={item.tones && (() => onAskForTone(item))}
    >
      {item.tones && <View style={styles.toneMark} />}
    </EmojiKey>
  );
});

const useStyles = makeStyles(({ colors }) => ({
  row: { flexDirection: "row", alignSelf: "center" },
  toneMark: {
    position: "absolute",
    right: 3,
    bottom: 3,
    width: 5,
    height: 5,
    borderRightWidth: 1.5,
    borderBottomWidth: 1.5,
    borderColor: colors.muted,
  },
}));
