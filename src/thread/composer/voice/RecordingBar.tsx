/*
 * Shows a running or held voice recording in place of the composer's controls: a dot, the time, a
 * note, and the buttons to cancel and to send. It keeps no state of its own; everything follows
 * from the `RecordingProgress` that `useVoiceRecording` produces. While the microphone opens or
 * the sent file is being stored, a spinner replaces the send button, but cancel stays within
 * reach.
 */
import { formatMediaDuration } from "../../../foundation/format/durations";
import { t } from "../../../foundation/i18n/translate";
import { fontSize, makeStyles, spacing, useTheme } from "../../../foundation/theme";
import { ActivityIndicator, Text, View } from "../../../foundation/trackedToolkit";
import { IconButton, IconClose, IconSend } from "../../../uikit/UiKit";
import { PANEL_CONTENT_HEIGHT } from "../../frame/ThreadBottomPanel";
import { TILT_DEGREES } from "../sendButton/sendMicMotion";
import type { RecordingProgress } from "./useVoiceRecording";

/**
 * Results of the callbacks are ignored, so the async `cancel` and `send` of the hook can be passed
 * as they are.
 */
interface RecordingBarProps extends RecordingProgress {
  onCancel(): unknown;
  onSend(): unknown;
}

/** How long before the limit the time that is left begins to show. */
const COUNTDOWN_MS = 60_000;

export function RecordingBar({ onCancel, onSend, ...progress }: RecordingBarProps) {
  const { elapsedMs, limitReached, isSent } = progress;
  const { colors } = useTheme();
  const styles = useStyles();
  // Compared with `undefined` and not tested for truth, because 0 is the valid time of a recording
  // that has just begun.
  const isStarting = elapsedMs === undefined;
  const isWaiting = isStarting || isSent;
  return (
    <View style={styles.bar}>
      <View style={[styles.dot, isWaiting && styles.pale]} />
      {!isStarting && (
        <Text role="timer" style={[styles.time, limitReached && styles.alarming]}>
          {formatMediaDuration(elapsedMs)}
        </Text>
      )}
      <Text numberOfLines={1} style={[styles.note, limitReached && styles.alarming]}>
        {noteOn(progress)}
      </Text>
      <IconButton accessibilityLabel={t("chats.voice.cancel")} onPress={onCancel}>
        <IconClose color={colors.muted} size={22} />
      </IconButton>
      {isWaiting ? (
        <ActivityIndicator color={colors.brand} style={styles.wait} />
      ) : (
        <IconButton round tone="brand" accessibilityLabel={t("chats.voice.send")} onPress={onSend}>
          <View style={styles.plane}>
            <IconSend color={colors.onAccent} size={22} />
          </View>
        </IconButton>
      )}
    </View>
  );
}

/**
 * The order of the checks matters: without a time there is nothing to subtract, and a reached
 * limit replaces the countdown. With a limit of 300000 and 245000 elapsed, 55000 are left and the
 * countdown shows; at 200000 elapsed the note stays empty.
 */
function noteOn({ elapsedMs, limitMs, limitReached }: RecordingProgress): string | null {
  if (elapsedMs === undefined) return t("chats.voice.starting");
  if (limitReached) return t("chats.voice.limitReached");
  // The last progress report can lie past the limit while the recorder is still being stopped and
  // `limitReached` is not yet set. The clamp keeps the countdown at zero then.
  const leftMs = Math.max(0, limitMs - elapsedMs);
  return leftMs <= COUNTDOWN_MS ? `\u2212${formatMediaDuration(leftMs)}` : null;
}

/**
 * Digits of equal width keep the time and the countdown from jittering as they change.
 */
const useStyles = makeStyles(({ colors }) => ({
  bar: { flex: 1, flexDirection: "row", alignItems: "center", gap: spacing.sm, height: PANEL_CONTENT_HEIGHT },
  dot: { width: 10, height: 10, marginLeft: spacing.sm, borderRadius: 5, backgroundColor: colors.danger },
  pale: { backgroundColor: colors.muted },
  time: { color: colors.ink, fontSize: fontSize.md, fontVariant: ["tabular-nums"] },
  note: { flex: 1, color: colors.muted, fontSize: fontSize.sm, fontVariant: ["tabular-nums"] },
  wait: { width: PANEL_CONTENT_HEIGHT },
  plane: { paddingLeft: 4, transform: [{ rotate: `${TILT_DEGREES}deg` }] },
  alarming: { color: colors.danger },
}));
