/*
 * Lays the tiles of a group call out as one scrolling panel of rows, in the order in which the
 * tiles arrive. A row pairs the avatar with a name, a status line and a trailing icon. All of them
 * derive from the same tile, so tint, wording and icon change together when someone starts or
 * stops speaking.
 */
import { fontSize, radius, spacing } from "../../../foundation/theme";
import { ScrollView, StyleSheet, View } from "../../../foundation/trackedToolkit";
import { IconMic, IconMicOff, IconSpeaker } from "../../../uikit/UiKit";
import { CALL_UI } from "../../conference/callUi";
import { StatusLine, TileName } from "./captions";
import { SpeakingAvatar } from "./SpeakingAvatar";
import { type GroupCallTile, type LayoutProps, tileStatus, tileTestId } from "./tiles";

/**
 * The keys are the values that tileStatus returns. StatusIcon destructures the entry, so a status
 * without one here would throw while rendering.
 */
const STATUS_ICONS = {
  speaking: { Icon: IconSpeaker, color: CALL_UI.speakingText },
  micOff: { Icon: IconMicOff, color: CALL_UI.danger },
  listening: { Icon: IconMic, color: CALL_UI.groupMuted },
};

/**
 * The two insets pad the scrolled content, not the ScrollView itself. Rows may pass beneath the
 * header and the controls, yet the first and the last can be scrolled clear of them.
 */
export function GroupCallList({ tiles, nameOf, avatarNameOf, contentTop, contentBottom }: LayoutProps) {
  return (
    <ScrollView contentContainerStyle={{ paddingTop: contentTop, paddingBottom: contentBottom }}>
      <View style={styles.panel}>
        {tiles.map((tile, index) => (
          <View
            key={tile.key}
            testID={tileTestId(tile)}
            style={[styles.row, index > 0 && styles.divided, tile.speaking && styles.speaking]}
          >
            <SpeakingAvatar
              userId={tile.userId}
              name={avatarNameOf(tile)}
              size={44}
              speaking={tile.speaking}
              dimmed={tile.micMuted}
            />
            <View style={styles.texts}>
              <TileName name={nameOf(tile)} size={fontSize.md} speaking={tile.speaking} />
              <StatusLine tile={tile} />
            </View>
            <StatusIcon tile={tile} />
          </View>
        ))}
      </View>
    </ScrollView>
  );
}

/**
 * Speaking outranks a muted microphone in tileStatus, so a tile with both flags set gets the
 * speaker icon.
 */
function StatusIcon({ tile }: { tile: GroupCallTile }) {
  const { Icon, color } = STATUS_ICONS[tileStatus(tile)];
  return <Icon size={20} color={color} />;
}

/**
 * The panel hides its overflow so that a tinted first or last row keeps to the rounded corners.
 */
const styles = StyleSheet.create({
  panel: {
    marginHorizontal: spacing.md,
    borderRadius: radius.lg,
    backgroundColor: CALL_UI.groupTile,
    overflow: "hidden",
  },
  row: {
    flexDirection: "row",
    alignItems: "center",
    gap: spacing.sm,
    paddingVertical: spacing.xs,
    paddingLeft: spacing.sm,
    paddingRight: spacing.lg,
  },
  divided: { borderTopWidth: StyleSheet.hairlineWidth, borderTopColor: CALL_UI.divider },
  speaking: { backgroundColor: CALL_UI.groupTileSpeaking },
  texts: { flex: 1, gap: 2 },
});
