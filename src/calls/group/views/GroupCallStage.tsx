/*
 * Puts one participant large on a stage and the others into a scrolling strip. The focus is worked
 * out in each render from the tiles and the remembered key of the last speaker, so it holds still
 * in a pause and moves when somebody else speaks. The large avatar follows the measured height of
 * the stage.
 */
import { useState } from "react";
import { fontSize, spacing } from "../../../foundation/theme";
import { ScrollView, StyleSheet, View } from "../../../foundation/trackedToolkit";
import { useIsWindowLow } from "../../../uikit/frames/useIsWindowLow";
import { StatusLine, TileCaption, TileName } from "./captions";
import { SpeakingAvatar } from "./SpeakingAvatar";
import {
  currentSpeaker,
  type LayoutProps,
  STAGE_AVATAR_MAX,
  stageAvatarSize,
  stageFocusKey,
  tileTestId,
} from "./tiles";

/**
 * With its halo such an avatar takes a box of 52 × 1.36 = 70.72, and the width of a strip item is
 * derived from this size as well.
 */
const STRIP_AVATAR_SIZE = 52;

/** Whoever speaks stands large in the middle, and the others in a strip below, or beside them in a low window. */
export function GroupCallStage({ tiles, nameOf, avatarNameOf, contentTop, contentBottom }: LayoutProps) {
  const isLow = useIsWindowLow();
  // The maximum applies until the first onLayout. A stage 210 high then gives floor((210 − 64) /
  // 1.36) = 107, and the result stays between 64 and 140.
  const [avatarSize, setAvatarSize] = useState(STAGE_AVATAR_MAX);
  const [lastSpeakerKey, setLastSpeakerKey] = useState<string>();
  const speakerKey = currentSpeaker(tiles)?.key;
  // Setting state while rendering makes React render again at once, and the comparison keeps that
  // from looping. In a pause speakerKey is undefined, so the last key survives.
  if (speakerKey && speakerKey !== lastSpeakerKey) setLastSpeakerKey(speakerKey);

  // A current speaker wins even in the render where lastSpeakerKey is still the old one. If the
  // last speaker has left, the focus falls to the first other participant, and to the user when
  // alone. Of several speakers the first tile counts.
  const focusKey = stageFocusKey(tiles, lastSpeakerKey);
  const focused = tiles.find(({ key }) => key === focusKey);
  // Comparing by identity works because focused was taken from this very array.
  const others = tiles.filter((tile) => tile !== focused);
  // Reached just for an empty list of tiles. It has to stay below the hooks.
  if (!focused) return null;

  return (
    <View
      style={[styles.root, isLow && styles.lowRoot, { paddingTop: contentTop, paddingBottom: contentBottom }]}
    >
      <View
        testID={tileTestId(focused)}
        style={styles.stage}
        onLayout={({ nativeEvent }) => setAvatarSize(stageAvatarSize(nativeEvent.layout.height))}
      >
        <SpeakingAvatar
          userId={focused.userId}
          name={avatarNameOf(focused)}
          size={avatarSize}
          speaking={focused.speaking}
        />
        <TileName name={nameOf(focused)} size={fontSize.lg} />
        <StatusLine tile={focused} />
      </View>
      {others.length > 0 && (
        <ScrollView
          horizontal
          showsHorizontalScrollIndicator={false}
          style={[styles.strip, isLow && styles.lowStrip]}
          contentContainerStyle={styles.stripContent}
        >
          {others.map((tile) => (
            <View key={tile.key} style={styles.item}>
              <SpeakingAvatar
                userId={tile.userId}
                name={avatarNameOf(tile)}
                size={STRIP_AVATAR_SIZE}
                speaking={tile.speaking}
                dimmed={tile.micMuted}
              />
              <TileCaption name={nameOf(tile)} size={fontSize.xs} muted={tile.micMuted} iconSize={12} />
            </View>
          ))}
        </ScrollView>
      )}
    </View>
  );
}

/**
 * The strip does not grow, which leaves the free space to the stage. Its content does grow, so a
 * few items sit centred while many of them scroll.
 */
const styles = StyleSheet.create({
  root: { flex: 1 },
  lowRoot: { flexDirection: "row" },
  stage: {
    flex: 1,
    alignItems: "center",
    justifyContent: "center",
    gap: spacing.xs,
    paddingHorizontal: spacing.lg,
  },
  strip: { flexGrow: 0 },
  lowStrip: { alignSelf: "center", maxWidth: "50%" },
  stripContent: { flexGrow: 1, justifyContent: "center", gap: spacing.xs, paddingHorizontal: spacing.md },
  item: { width: STRIP_AVATAR_SIZE + spacing.xl, alignItems: "center" },
});
