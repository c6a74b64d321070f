/*
 * Lays out the call's participants as equal cards that wrap into rows inside a scroll view. The
 * number of tiles and the height of the window decide the columns, and these decide the width of a
 * card and, in an upright window, the size of its avatar. Names come from the functions passed in,
 * so the grid itself holds no state.
 */
import { fontSize, radius, spacing } from "../../../foundation/theme";
import { ScrollView, StyleSheet, useWindowDimensions, View } from "../../../foundation/trackedToolkit";
import { useIsWindowLow } from "../../../uikit/frames/useIsWindowLow";
import { CALL_UI } from "../../conference/callUi";
import { TileCaption } from "./captions";
import { SpeakingAvatar } from "./SpeakingAvatar";
import { gridColumns, type LayoutProps, tileTestId } from "./tiles";

/**
 * The keys must cover each column count that gridColumns can return.
 */
const AVATAR_SIZE_BY_COLUMNS = { 1: 120, 2: 72, 3: 56 };
/** A low window has room for one row, which holds this many. */
const LOW_COLUMNS = 6;
const LOW_AVATAR_SIZE = 72;
const SIDE = spacing.md;
const GAP = spacing.sm;

export function GroupCallGrid({ tiles, nameOf, avatarNameOf, contentTop, contentBottom }: LayoutProps) {
  const isLow = useIsWindowLow();
  const uprightColumns = gridColumns(tiles.length);
  // In a low window 4 tiles get 4 columns, while 9 get 6 and wrap into a second row.
  const columns = isLow ? Math.min(tiles.length, LOW_COLUMNS) : uprightColumns;
  const avatarSize = isLow ? LOW_AVATAR_SIZE : AVATAR_SIZE_BY_COLUMNS[uprightColumns];
  // Rounded down, because a row wider than the window would wrap its last card. If SIDE were 12
  // and GAP 8, a window of 400 with 2 columns would give (400 - 24 - 8) / 2 = 184.
  const width = Math.floor((useWindowDimensions().width - 2 * SIDE - GAP * (columns - 1)) / columns);
  // This pads the scrolled content and not the scroll view, so cards can pass through these bands
  // while scrolling.
  const free = { paddingTop: contentTop, paddingBottom: contentBottom };
  return (
    <ScrollView contentContainerStyle={[styles.content, free, tiles.length <= 2 && styles.centred]}>
      <View style={styles.cards}>
        {tiles.map((tile) => (
          <View
            key={tile.key}
            testID={tileTestId(tile)}
            style={[styles.card, { width }, tile.speaking && styles.speaking]}
          >
            <SpeakingAvatar
              userId={tile.userId}
              name={avatarNameOf(tile)}
              size={avatarSize}
              speaking={tile.speaking}
              dimmed={tile.micMuted}
            />
            <TileCaption
              name={nameOf(tile)}
              size={fontSize.sm}
              speaking={tile.speaking}
              muted={tile.micMuted}
              iconSize={14}
            />
          </View>
        ))}
      </View>
    </ScrollView>
  );
}

/**
 * flexGrow stretches short content to the full height; without it, centred would have no free
 * space to share out.
 */
const styles = StyleSheet.create({
  content: { flexGrow: 1, paddingHorizontal: SIDE },
  centred: { justifyContent: "center" },
  cards: { flexDirection: "row", flexWrap: "wrap", gap: GAP },
  card: {
    alignItems: "center",
    gap: spacing.xs,
    paddingVertical: spacing.lg,
    paddingHorizontal: spacing.sm,
    borderRadius: radius.lg,
    // Every card has the border, so that none changes its size when its owner speaks.
    borderWidth: 2,
    borderColor: "transparent",
    backgroundColor: CALL_UI.groupTile,
  },
  speaking: { borderColor: CALL_UI.speakingAccent, backgroundColor: CALL_UI.groupTileSpeaking },
});
