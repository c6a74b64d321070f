/*
 * Supplies the pieces of text that the group call layouts share: a status line, a name, and a name
 * with a microphone mark. Wording and colour of a status come from one function, so the layouts
 * agree on them.
 */
import { t } from "../../../foundation/i18n/translate";
import { fontSize, fontWeight, spacing } from "../../../foundation/theme";
import { StyleSheet, Text, View } from "../../../foundation/trackedToolkit";
import { IconMicOff } from "../../../uikit/UiKit";
import { CALL_UI } from "../../conference/callUi";
import { type GroupCallTile, type TileStatus, tileStatus } from "./tiles";

/**
 * The text's key is built from the status, so a new TileStatus needs its own text under
 * groupCall.status. Both silent statuses share one colour.
 */
export function statusLabel(status: TileStatus): { text: string; color: string } {
  return {
    text: t(`groupCall.status.${status}`),
    color: status === "speaking" ? CALL_UI.speakingText : CALL_UI.groupMuted,
  };
}

export function StatusLine({ tile }: { tile: GroupCallTile }) {
  const { text, color } = statusLabel(tileStatus(tile));
  return <Text style={[styles.status, { color }]}>{text}</Text>;
}

interface TileNameProps {
  name: string;
  size: number;
  /**
   * Left out where the name should not change with speech, as on the stage.
   */
  speaking?: boolean;
}

/**
 * A long name is cut to one line. The speaking style comes last in order to override the plain
 * colour.
 */
export function TileName({ name, size, speaking }: TileNameProps) {
  return (
    <Text numberOfLines={1} style={[styles.name, { fontSize: size }, speaking && styles.speaking]}>
      {name}
    </Text>
  );
}

/** The name, behind a crossed-out microphone while that is muted. */
export function TileCaption({
  muted,
  iconSize,
  ...name
}: TileNameProps & { muted: boolean; iconSize: number }) {
  // The icon alone tells of the mute here, so it carries the words of the status line for screen
  // readers.
  return (
    <View style={styles.caption}>
      {muted && (
        <View accessibilityRole="image" accessibilityLabel={statusLabel("micOff").text}>
          <IconMicOff size={iconSize} color={CALL_UI.groupMuted} />
        </View>
      )}
      <TileName {...name} />
    </View>
  );
}

/**
 * The name may shrink, which keeps the icon beside it from being pushed out.
 */
const styles = StyleSheet.create({
  caption: { maxWidth: "100%", flexDirection: "row", alignItems: "center", gap: spacing.xs },
  name: { flexShrink: 1, maxWidth: "100%", color: CALL_UI.headerText },
  speaking: { color: CALL_UI.speakingText, fontWeight: fontWeight.semibold },
  status: { fontSize: fontSize.sm },
});
