/*
 * Draws the bubble of a voice message or audio file: a round button, a waveform, a time line, and
 * the caption and footer. The message's state decides what the button shows and whether a press
 * plays, downloads or does nothing. The bubble and its button share one press handler, so both act
 * alike. Playback state comes from a hook and is passed down, while the playback rate is read from
 * the settings store by the pill that changes it.
 */
import type { ChatMessage } from "../../chatdata/model/message";
import { messageMediaKind } from "../../chatdata/previews/messagePreview";
import { formatMediaDuration } from "../../foundation/format/durations";
import { t } from "../../foundation/i18n/translate";
import { fontSize, fontWeight, radius, spacing, useTheme } from "../../foundation/theme";
import { Pressable, StyleSheet, Text, View } from "../../foundation/trackedToolkit";
import { downloadMedia } from "../../media/download/download";
import { useMediaSettingsStore } from "../../media/mediaSettingsStore";
import { useQueueItem } from "../../media/queue/sendQueueStore";
import { setPlaybackRate } from "../../media/voice/voicePlayer";
import { nextVoiceRate, voiceRateLabel } from "../../media/voiceRate";
import { mediaGoneLabel } from "../../uikit/indicators/mediaGoneLabel";
import { IconAudio, IconDownload, IconMic, IconPause, IconPlay, Waveform } from "../../uikit/UiKit";
import type { KindBubbleProps } from "../bubbles/bubbleProps";
import { BubbleFooter } from "../bubbles/parts/BubbleFooter";
import { BubbleFrame } from "../bubbles/parts/frames";
import { bubbleTone } from "../chrome/tone";
import { MediaCaption } from "./MediaFrame";
import { Glyph } from "./marks";
import { isMediaReady, stated } from "./mediaFacts";
import { useMediaFilesCheck } from "./mediaFilesCheck";
import { needsDownload, useFileName } from "./mediaStatus";
import { SendQueueRing } from "./SendQueueRing";
import { TransferRing } from "./TransferRing";
import { useVoicePlayback, useWaveformBars } from "./useVoicePlayback";

const MIN_CONTENT_WIDTH = 196;
const BUTTON_SIZE = 44;
/**
 * Smaller than the button, so that a ring leaves 7 of the circle's colour free on each side: (44 -
 * 30) / 2.
 */
const RING_SIZE = 30;
const ICON_SIZE = 22;

/** A voice message or an audio file. */
export function AudioBubble(props: KindBubbleProps) {
  const { message, mine, statusGlyph, chips, onLongPress } = props;
  const { media, sentAt } = message;
  const { colors } = useTheme();
  const tone = bubbleTone(colors, mine);
  const { playing, positionMs, progress, toggle, seek } = useVoicePlayback(message);
  const bars = useWaveformBars(message);
  useMediaFilesCheck([message]);

  const isVoice = messageMediaKind(message) === "voice";
  const fileName = useFileName(message);
  const isPlayable = isMediaReady(message);
  // Stays true while paused part of the way through, so the position and the rate pill remain. At
  // position 0 and not playing, the time line goes back to the full length.
  const hasBegun = playing || positionMs > 0;

  // Being playable comes first. A message that is neither playable nor lacking its file ignores
  // the press, and ButtonFace then offers no button, as it tests the same two facts.
  function press() {
    if (isPlayable) toggle();
    else if (lacksFile(message)) void downloadMedia(message);
  }

  return (
    <BubbleFrame place={props} tinted={mine} onPress={press} onLongPress={onLongPress}>
      <View style={styles.player} testID="audio-bubble">
        <View
          style={[styles.button, { backgroundColor: mine ? colors.reactionOnAccent : colors.surfaceMuted }]}
        >
          <ButtonFace
            message={message}
            mine={mine}
            playing={playing}
            onPress={press}
            onLongPress={onLongPress}
          />
        </View>
        <View style={styles.details}>
          {!isVoice && fileName ? (
            <Text numberOfLines={2} style={[styles.name, { color: tone.text }]}>
              {fileName}
            </Text>
          ) : null}
          <Waveform
            bars={bars}
            progress={progress}
            activeColor={tone.accent}
            inactiveColor={mine ? colors.reactionOnAccentMine : colors.surfaceMuted}
            onSeek={isPlayable ? seek : undefined}
            onLongPress={onLongPress}
          />
          <View style={styles.timeRow}>
            <Text style={[styles.time, { color: tone.muted }]}>
              {timeLabel(message, hasBegun ? positionMs : undefined)}
            </Text>
            {isVoice && isPlayable && hasBegun && <RatePill mine={mine} />}
          </View>
        </View>
      </View>
      <MediaCaption bubble={props} message={message} />
      <BubbleFooter
        meta={{ sentAt, statusGlyph, color: tone.muted, onAccent: mine, sizeBytes: media?.size }}
        reactions={chips}
      />
    </BubbleFrame>
  );
}

/** A state that claims a file without naming it is mended by a download too. */
function lacksFile(message: ChatMessage): boolean {
  const { mediaState, mediaPath } = message;
  // An empty path counts as none. A state of "downloaded" without a path gives true here, whatever
  // needsDownload says; with a path, needsDownload alone decides.
  return needsDownload(message) || ((mediaState === "local" || mediaState === "downloaded") && !mediaPath);
}

function timeLabel({ media, mediaState }: ChatMessage, positionMs: number | undefined): string {
  // A position of 0 is kept, since only a missing one falls back to the length: playback that has
  // just begun shows 0 and not the full duration.
  const shownMs = positionMs ?? stated(media?.durationMs);
  const note = mediaState === "failed" ? t("chats.media.retry") : mediaGoneLabel(mediaState);
  // The length may be unknown and the note absent. Both are filtered out, so the dot appears only
  // between two parts, and with neither the label is an empty string.
  return [shownMs !== undefined && formatMediaDuration(shownMs), note].filter(Boolean).join(" · ");
}

/**
 * Whatever is added here must also be taken out by name in ButtonFace, or it is spread onto the
 * Pressable with the two press handlers.
 */
interface ButtonFaceProps {
  message: ChatMessage;
  mine: boolean;
  playing: boolean;
  onPress(): void;
  onLongPress?(): void;
}

/**
 * Shows the first state that applies, so the order of the checks is the rule: a running download,
 * the send queue, the message's own status, and only then something to press. The rings and the
 * failed mark are not pressable themselves.
 */
function ButtonFace({ message, mine, playing, ...presses }: ButtonFaceProps) {
  const { colors } = useTheme();
  const queueItem = useQueueItem(message.msgId);
  const color = bubbleTone(colors, mine).accent;
  const ring = {
    message,
    size: RING_SIZE,
    color,
    trackColor: mine ? colors.reactionOnAccentMine : colors.border,
  };
  // Undefined for a message from someone else, so that its status can show neither a sending ring
  // nor a failed mark.
  const ownStatus = mine ? message.status : undefined;

  if (message.mediaState === "downloading") return <TransferRing {...ring} />;
  // A failed queue item is passed over, and the message's own status below decides between the
  // ring and the failed mark.
  if (mine && queueItem && queueItem.phase !== "failed") return <SendQueueRing {...ring} />;
  if (ownStatus === "sending") return <TransferRing {...ring} />;
  if (ownStatus === "failed") return <Glyph of="failed" color={color} />;

  const playback = playing
    ? { Icon: IconPause, label: t("gallery.pause") }
    : { Icon: IconPlay, label: t("chats.voice.play") };
  // False when no file is lacking, which leaves no action unless the media is ready. Then the
  // plain icon is shown, as a button would do nothing.
  const download = lacksFile(message) && { Icon: IconDownload, label: t("gallery.download") };
  const action = isMediaReady(message) ? playback : download;
  if (!action) {
    const Icon = messageMediaKind(message) === "voice" ? IconMic : IconAudio;
    return <Icon color={color} size={ICON_SIZE} />;
  }
  return (
    <Pressable {...presses} role="button" aria-label={action.label} style={styles.button}>
      <action.Icon color={color} size={ICON_SIZE} />
    </Pressable>
  );
}

function RatePill({ mine }: { mine: boolean }) {
  const { colors } = useTheme();
  const voiceRate = useMediaSettingsStore((state) => state.voiceRate);
  // The label follows the stored rate, not the press: it changes once the store holds the new
  // rate.
  const rate = voiceRateLabel(voiceRate);
  return (
    <Pressable
      role="button"
      aria-label={t("chats.media.voiceRate", { rate })}
      hitSlop={8}
      onPress={() => setPlaybackRate(nextVoiceRate(voiceRate))}
      style={[styles.pill, { backgroundColor: mine ? colors.reactionOnAccent : colors.brandSoft }]}
    >
      <Text style={[styles.rate, { color: bubbleTone(colors, mine).accent }]}>{rate}</Text>
    </Pressable>
  );
}

/**
 * The button style is used twice, for the tinted circle and for the Pressable inside it, so that
 * the touch area fills the whole circle.
 */
const styles = StyleSheet.create({
  player: { minWidth: MIN_CONTENT_WIDTH, flexDirection: "row", alignItems: "center", gap: spacing.sm },
  button: {
    width: BUTTON_SIZE,
    height: BUTTON_SIZE,
    borderRadius: BUTTON_SIZE / 2,
    alignItems: "center",
    justifyContent: "center",
  },
  details: { flexGrow: 1, flexShrink: 1, gap: 2 },
  name: { fontSize: fontSize.sm, fontWeight: fontWeight.semibold },
  // As high as the pill, so that the bubble does not grow when playback begins.
  timeRow: { minHeight: 20, flexDirection: "row", alignItems: "center", justifyContent: "space-between" },
  time: { flexShrink: 1, fontSize: fontSize.xs, fontVariant: ["tabular-nums"] },
  pill: { paddingHorizontal: spacing.sm, paddingVertical: 2, borderRadius: radius.sm },
  rate: { fontSize: fontSize.xs, fontWeight: fontWeight.bold },
});
