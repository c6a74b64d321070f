/*
 * Shows the attachments that wait in the composer as a wrapping grid, followed by a spinner for
 * each file still being copied. The number of cells sets their size, and the kind of attachment
 * sets what a cell shows: an editable photo, a video's first frame, or an icon with a name.
 * Removing and editing are reported by index, so the caller's list must be in the order given
 * here. Video frames are temporary files that the cell makes and deletes itself.
 */
import { useEffect, useState } from "react";
import { isVideoKind, type MediaKind } from "../../content/envelope/payloads";
import { formatMediaDuration } from "../../foundation/format/durations";
import { t } from "../../foundation/i18n/translate";
import { fontSize, lineHeight, makeStyles, radius, spacing, useTheme } from "../../foundation/theme";
import {
  ActivityIndicator,
  Image,
  Pressable,
  ScrollView,
  StyleSheet,
  Text,
  View,
} from "../../foundation/trackedToolkit";
import { removeTemp } from "../../media/mediaFiles";
import { videoThumbnail } from "../../platform/video";
import { PAGE_COLUMN } from "../../uikit/frames/pageColumn";
import { IconAudio, IconClose, IconFile, IconPencil, IconPlay, IconVideo } from "../../uikit/UiKit";
import type { PendingAttachment } from "../composer/pendingAttachment";

interface PendingAttachmentsRowProps {
  /**
   * Their `srcPath` also serves as the cell's key, so it has to differ from item to item.
   */
  items: readonly PendingAttachment[];
  /** The number of files that are still being copied. */
  arriving: number;
  onRemove(index: number): void;
  onEdit(index: number): void;
}

/** Two rows and a glimpse of the third; more would push the composer off the screen. */
const MAX_HEIGHT = 290;
/**
 * Width and height of a badge; half of it is the corner radius, which makes the badge a circle.
 */
const BADGE_SIZE = 24;
/**
 * The badges have a fixed dark shade behind them in every theme, so their icons keep a fixed light
 * colour.
 */
const ON_SHADE = "#fff";

export function PendingAttachmentsRow({ items, arriving, onRemove, onEdit }: PendingAttachmentsRowProps) {
  const styles = useStyles();
  const { colors } = useTheme();
  // Arriving files count too, so the cells do not change size when a spinner gives way to its
  // finished attachment.
  const count = items.length + arriving;
  if (count === 0) return null;
  // One cell takes the full width and two take half each. From three on the index is past the end
  // of the list, for example [2] for three cells, and the fallback gives thirds.
  const size = [styles.whole, styles.half][count - 1] ?? styles.third;
  return (
    <ScrollView testID="pending-attachments" style={styles.row} contentContainerStyle={styles.cells}>
      {items.map((item, index) => (
        <View key={item.srcPath} style={[styles.cell, size]}>
          <CellContent item={item} onEdit={() => onEdit(index)} />
          <Pressable
            accessibilityRole="button"
            accessibilityLabel={t("chats.attach.remove")}
            hitSlop={14}
            onPress={() => onRemove(index)}
            style={[styles.badge, styles.topRight]}
          >
            <IconClose color={ON_SHADE} size={14} />
          </Pressable>
        </View>
      ))}
      {Array.from({ length: arriving }, (_, index) => (
        <View key={`arriving-${index}`} style={[styles.cell, size, styles.chip]}>
          <ActivityIndicator color={colors.brand} />
        </View>
      ))}
    </ScrollView>
  );
}

/**
 * Only a photo can be pressed to edit it. Videos are sorted out first, then everything else that
 * is not a photo becomes a chip.
 */
function CellContent({ item, onEdit }: { item: PendingAttachment; onEdit(): void }) {
  const styles = useStyles();
  if (isVideoKind(item.mediaKind)) return <VideoThumb item={item} />;
  if (item.mediaKind !== "photo") return <Chip item={item} />;
  return (
    <>
      <Pressable
        accessibilityRole="button"
        accessibilityLabel={t("photoEdit.edit")}
        onPress={onEdit}
        style={styles.fill}
      >
        <Image source={{ uri: `file://${item.srcPath}` }} resizeMode="cover" style={styles.fill} />
      </Pressable>
      {item.edit && (
        <View
          accessibilityRole="image"
          accessibilityLabel={t("photoEdit.edited")}
          style={[styles.badge, styles.bottomLeft]}
        >
          <IconPencil color={ON_SHADE} size={14} />
        </View>
      )}
    </>
  );
}

function VideoThumb({ item }: { item: PendingAttachment }) {
  const styles = useStyles();
  const uri = useFirstFrame(item.srcPath);
  // The chip stands in while the frame is being made, and stays if that fails.
  if (!uri) return <Chip item={item} />;
  return (
    <>
      <Image source={{ uri }} resizeMode="cover" style={styles.fill} />
      <View style={[styles.badge, styles.bottomLeft]}>
        <IconPlay color={ON_SHADE} size={12} />
      </View>
    </>
  );
}

/** The frame's file lives as long as the cell does. */
function useFirstFrame(path: string): string | undefined {
  const [uri, setUri] = useState<string>();
  useEffect(() => {
    // Belongs to this run of the effect. The cleanup clears it, so a frame that comes too late
    // does not set state for a cell that is gone or shows another path.
    let isWanted = true;
    // Settles with the frame's path or, after a failure, with undefined. The error is handled
    // here, so the chain in the cleanup does not reject because of it.
    const making = videoThumbnail({ path, timeMs: 0 }).then(
      (frame) => {
        if (isWanted) setUri(frame.uri);
        // Returned even when the frame is no longer wanted, because the cleanup needs the path to
        // delete the file.
        return frame.path;
      },
      (error) => void console.warn("[share] превью видео не удалось", error),
    );
    return () => {
      isWanted = false;
      // Waits for the frame instead of reading a stored path. If the cell goes while the frame is
      // still being made, the file does not exist yet and would otherwise be left behind.
      void making.then(removeTemp);
    };
  }, [path]);
  return uri;
}

/**
 * Shows the file's name or, without one, its duration; a missing duration counts as 0.
 */
function Chip({ item: { mediaKind, fileName, durationMs = 0 } }: { item: PendingAttachment }) {
  const styles = useStyles();
  return (
    <View style={[styles.fill, styles.chip]}>
      <KindIcon kind={mediaKind} />
      <Text numberOfLines={2} style={styles.name}>
        {fileName ?? formatMediaDuration(durationMs)}
      </Text>
    </View>
  );
}

function KindIcon({ kind }: { kind: MediaKind }) {
  const look = { color: useTheme().colors.brand, size: 28 };
  if (kind === "video") return <IconVideo {...look} />;
  return kind === "audio" || kind === "voice" ? <IconAudio {...look} /> : <IconFile {...look} />;
}

/**
 * The widths leave room for the 2.2% gaps: two halves take 2 × 48.8 + 2.2 = 99.8%, and three
 * thirds take 3 × 31.8 + 2 × 2.2 = 99.8%. Slightly wider cells would wrap early. The bottom left
 * badge ignores touches, so a press on it reaches the photo below.
 */
const useStyles = makeStyles(({ colors }) => ({
  // Where room is short, they leave most of it to the emoji, names or formats that the user is choosing from.
  row: { flexGrow: 0, flexShrink: 3, maxHeight: MAX_HEIGHT, backgroundColor: colors.surface },
  cells: {
    ...PAGE_COLUMN,
    flexDirection: "row",
    flexWrap: "wrap",
    rowGap: spacing.sm,
    columnGap: "2.2%",
    padding: spacing.sm,
  },
  cell: {
    overflow: "hidden",
    borderRadius: radius.md,
    borderWidth: StyleSheet.hairlineWidth,
    borderColor: colors.border,
    backgroundColor: colors.surfaceMuted,
  },
  whole: { width: "100%", height: 180 },
  half: { width: "48.8%", aspectRatio: 1.4 },
  third: { width: "31.8%", aspectRatio: 1 },
  fill: { flex: 1 },
  chip: { alignItems: "center", justifyContent: "center", gap: spacing.xs, padding: spacing.sm },
  name: {
    maxWidth: "100%",
    color: colors.ink,
    fontSize: fontSize.xs,
    lineHeight: lineHeight.xs,
    textAlign: "center",
  },
  badge: {
    position: "absolute",
    alignItems: "center",
    justifyContent: "center",
    width: BADGE_SIZE,
    height: BADGE_SIZE,
    borderRadius: BADGE_SIZE / 2,
    backgroundColor: "rgba(0,0,0,0.6)",
  },
  topRight: { top: 10, right: 10 },
  bottomLeft: { bottom: 10, left: 10, pointerEvents: "none" },
}));
