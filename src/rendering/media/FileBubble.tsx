/*
 * Draws a file message as a card with an icon, the file's name, a note when the media is gone, and
 * the caption and footer. A hook picks at most one mark for the state of the transfer, which is
 * laid over the icon on a veil. A press on the card is left to pressMedia, which is given the step
 * that opens the file from its path.
 */
import type { ReactNode } from "react";
import type { ChatMessage } from "../../chatdata/model/message";
import { t } from "../../foundation/i18n/translate";
import { fontSize, fontWeight, lineHeight, radius, spacing, useTheme } from "../../foundation/theme";
import { StyleSheet, Text, View } from "../../foundation/trackedToolkit";
import { useQueueItem } from "../../media/queue/sendQueueStore";
import { mediaGoneLabel } from "../../uikit/indicators/mediaGoneLabel";
import { IconDownload, IconFile } from "../../uikit/UiKit";
import type { KindBubbleProps } from "../bubbles/bubbleProps";
import { BubbleFooter } from "../bubbles/parts/BubbleFooter";
import { CardFrame } from "../bubbles/parts/frames";
import { bubbleTone } from "../chrome/tone";
import { MediaCaption } from "./MediaFrame";
import { Glyph, ON_VEIL, Veil } from "./marks";
import { useMediaFilesCheck } from "./mediaFilesCheck";
import { needsDownload, pressMedia, useFileName } from "./mediaStatus";
import { openMediaFile } from "./openMediaFile";
import { SendQueueRing } from "./SendQueueRing";
import { TransferRing } from "./TransferRing";

const ICON_BOX_SIZE = 44;
const RING_SIZE = 30;

export function FileBubble(bubble: KindBubbleProps) {
  const { message, mine, statusGlyph, chips, onLongPress } = bubble;
  const { media, mediaState, sentAt } = message;
  const { colors } = useTheme();
  const tone = bubbleTone(colors, mine);
  // One value drives two things: the mark on its veil, and the dimming of the file icon beneath it
  // to 0.2.
  const mark = useStatusMark(message, mine);
  const fileName = useFileName(message);
  const goneText = mediaGoneLabel(mediaState);
  useMediaFilesCheck([message]);

  return (
    <CardFrame
      testID="file-bubble"
      onPress={() => pressMedia(message, (path) => void openMediaFile(path, media?.mime, media?.fileName))}
      onLongPress={onLongPress}
      mine={mine}
    >
      <View style={styles.row}>
        <View
          style={[styles.iconBox, { backgroundColor: mine ? colors.reactionOnAccent : colors.surfaceMuted }]}
        >
          <View style={mark !== undefined && styles.behindMark}>
            <IconFile color={tone.accent} size={24} />
          </View>
          {mark && <Veil opacity={0.35}>{mark}</Veil>}
        </View>
        <View style={styles.words}>
          <Text numberOfLines={2} style={[styles.name, { color: tone.text }]}>
            {fileName || t("chats.preview.file")}
          </Text>
          {goneText && <Text style={[styles.gone, { color: tone.muted }]}>{goneText}</Text>}
        </View>
      </View>
      <MediaCaption bubble={bubble} message={message} />
      <BubbleFooter
        meta={{ sentAt, statusGlyph, color: tone.muted, onAccent: mine, sizeBytes: media?.size }}
        reactions={chips}
      />
    </CardFrame>
  );
}

/**
 * The first state that applies wins, and the order matters, because an own message can be in the
 * queue, have a status and lack its file at the same time.
 */
function useStatusMark(message: ChatMessage, mine: boolean): ReactNode {
  const phase = useQueueItem(message.msgId)?.phase;
  // The status counts for own messages only; a received one can show just the download ring or the
  // download icon.
  const ownStatus = mine ? message.status : undefined;
  const isDownloading = message.mediaState === "downloading";
  // A running download goes before the queue: an own message that is queued and downloading falls
  // through to the TransferRing. A failed phase falls through too, and the message's status then
  // decides.
  if (mine && phase && phase !== "failed" && !isDownloading)
    return <SendQueueRing message={message} size={RING_SIZE} />;
  if (ownStatus === "sending" || isDownloading) return <TransferRing message={message} size={RING_SIZE} />;
  if (ownStatus === "failed") return <Glyph of="failed" />;
  // With no mark this has to be undefined, not null or false, because the bubble dims its icon for
  // anything else.
  return needsDownload(message) ? <IconDownload color={ON_VEIL} size={22} /> : undefined;
}

/**
 * The icon box clips what lies over it, so the veil keeps to the rounded corners.
 */
const styles = StyleSheet.create({
  row: { flexDirection: "row", alignItems: "center", gap: spacing.md },
  iconBox: {
    alignItems: "center",
    justifyContent: "center",
    width: ICON_BOX_SIZE,
    height: ICON_BOX_SIZE,
    overflow: "hidden",
    borderRadius: radius.md,
  },
  behindMark: { opacity: 0.2 },
  words: { flexShrink: 1 },
  name: { fontSize: fontSize.sm, lineHeight: lineHeight.sm, fontWeight: fontWeight.medium },
  gone: { fontSize: fontSize.xs, lineHeight: lineHeight.xs },
});
