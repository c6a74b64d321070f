/*
 * Draws one photo or video message as a square button. The thumbnail lies at the bottom, and the
 * message's media state decides which transfer, download or gone badge is laid over it. A video
 * also gets a play mark in the corner, with its length where that is known.
 */
import type { ChatMessage } from "../../chatdata/model/message";
import { formatMediaDuration } from "../../foundation/format/durations";
import { t } from "../../foundation/i18n/translate";
import { fontSize, fontWeight, makeStyles, spacing } from "../../foundation/theme";
import { Pressable, Text, View } from "../../foundation/trackedToolkit";
import { DownloadBadge, IconPlay, MediaGoneBadge } from "../../uikit/UiKit";
import { MediaThumb } from "../media/MediaThumb";
import { isVideo, stated } from "../media/mediaFacts";
import { useMediaFilesCheck } from "../media/mediaFilesCheck";
import { needsDownload } from "../media/mediaStatus";
import { TransferRing } from "../media/TransferRing";

/**
 * `SharedMediaSection` divides its width by this to get the size of a tile.
 */
export const TILE_COLUMNS = 3;

interface SharedMediaTileProps {
  message: ChatMessage;
  /**
   * The outer side. The drawn tile has a margin of 1 within it, so a size of 119 shows 117, and
   * neighbours stand 2 apart.
   */
  size: number;
  onPress(): void;
  onLongPress(): void;
}

/**
 * The progress ring and the download badge share one size.
 */
const BADGE_SIZE = 32;

export function SharedMediaTile({ message, size, onPress, onLongPress }: SharedMediaTileProps) {
  const styles = useStyles();
  // The hook takes a list of messages, hence the array of one.
  useMediaFilesCheck([message]);
  // When undefined, the play icon stands without a length beside it.
  const durationMs = stated(message.media?.durationMs);
  return (
    <Pressable
      role="button"
      aria-label={t(isVideo(message) ? "chats.preview.video" : "chats.preview.photo")}
      testID="shared-tile"
      onPress={onPress}
      onLongPress={onLongPress}
      style={({ pressed }) => [{ width: size, height: size }, pressed && styles.pressed]}
    >
      <View style={styles.tile}>
        <MediaThumb message={message} />
        {message.mediaState === "downloading" && <TransferRing message={message} size={BADGE_SIZE} />}
        {needsDownload(message) && <DownloadBadge size={BADGE_SIZE} />}
        <MediaGoneBadge state={message.mediaState} compact />
        {isVideo(message) && (
          <View style={styles.videoBadge}>
            <IconPlay color="#fff" size={10} />
            {durationMs !== undefined && <Text style={styles.length}>{formatMediaDuration(durationMs)}</Text>}
          </View>
        )}
      </View>
    </Pressable>
  );
}

/**
 * `overflow` clips the thumbnail to the rounded corners. The video badge has fixed colours instead
 * of the theme's, because it lies on a picture and not on a themed surface.
 */
const useStyles = makeStyles(({ colors }) => ({
  pressed: { opacity: 0.7 },
  tile: {
    flex: 1,
    margin: 1,
    alignItems: "center",
    justifyContent: "center",
    borderRadius: 4,
    overflow: "hidden",
    backgroundColor: colors.surfaceMuted,
  },
  videoBadge: {
    position: "absolute",
    left: spacing.xs,
    bottom: spacing.xs,
    minHeight: 18,
    flexDirection: "row",
    alignItems: "center",
    gap: 3,
    paddingHorizontal: 6,
    borderRadius: 9,
    backgroundColor: "rgba(0,0,0,0.55)",
  },
  length: { color: "#fff", fontSize: fontSize.xs, fontWeight: fontWeight.semibold },
}));
