import { fontSize, radius, spacing } from "../../../foundation/theme";
import { ScrollView, StyleSheet, useWindowDimensions, View } from "../../../foundation/trackedToolkit";
import { CALL_UI } from "../../conference/callUi";
import { TileCaption } from "./captions";
import { SpeakingAvatar } from "./SpeakingAvatar";
import { gridColumns, type LayoutProps, tileTestId } from "./tiles";

const AVATAR_SIZE_BY_COLUMNS = { 1: 120, 2: 72, 3: 56 };
const SIDE = spacing.md;
const GAP = spacing.sm;

export function GroupCallGrid({ tiles, nameOf, avatarNameOf, contentTop, contentBottom }: LayoutProps) {
  const columns = gridColumns(tiles.length);
  const width = Math.floor((useWindowDimensions().width - 2 * SIDE - GAP * (columns - 1)) / columns);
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
              size={AVATAR_SIZE_BY_COLUMNS[columns]}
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
