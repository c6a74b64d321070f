/*
 * Draws the ring for a message waiting in, or passing through, the send queue, and makes it a
 * pause and resume button. The queue item's phase picks the content: a glyph while paused or
 * waiting, otherwise progress read from the transfer stores by the message's media address. The
 * button acts on the item's group key, so one ring changes every message queued under that key.
 */
import { type ChatMessage, mediaAddress } from "../../chatdata/model/message";
import { messageMediaKind } from "../../chatdata/previews/messagePreview";
import { bestEffort } from "../../foundation/async/bestEffort";
import { t } from "../../foundation/i18n/translate";
import { Pressable, StyleSheet } from "../../foundation/trackedToolkit";
import { pauseMediaGroup, resumeMediaGroup } from "../../media/queue/mediaQueue";
import type { QueuePhase } from "../../media/queue/queuePolicy";
import { useQueueItem } from "../../media/queue/sendQueueStore";
import { useMediaProgress, usePrepareProgress } from "../../media/transfer/progressStore";
import { DualProgressRing } from "../../uikit/UiKit";
import { Glyph } from "./marks";

interface SendQueueRingProps {
  message: ChatMessage;
  size?: number;
  color?: string;
  trackColor?: string;
}

/** Shows where an own message stands in the send queue. A press pauses or resumes its whole album. */
export function SendQueueRing({ message, size = 40, ...colors }: SendQueueRingProps) {
  const item = useQueueItem(message.msgId);
  // Without an item there is no group to pause, and a failed one is left for the caller to mark.
  if (!item || item.phase === "failed") return null;
  const { phase, groupKey } = item;
  const isPaused = phase === "paused";
  const toggle = isPaused ? resumeMediaGroup : pauseMediaGroup;
  return (
    <Pressable
      accessibilityRole="button"
      accessibilityLabel={t(isPaused ? "chats.album.resume" : "chats.album.pause")}
      hitSlop={8}
      onPress={() => bestEffort(toggle(groupKey), "[queue] пауза не записана:")}
      style={[styles.ring, { width: size, height: size }]}
    >
      {phase === "paused" || phase === "waiting" ? (
        <Glyph of={phase} color={colors.color} />
      ) : (
        <QueueProgress message={message} phase={phase} size={size} {...colors} />
      )}
    </Pressable>
  );
}

/** A video's compression runs inside the ring of the upload. */
export function QueueProgress({ message, phase, ...look }: SendQueueRingProps & { phase: QueuePhase }) {
  // Both hooks run on every render, as React requires, and the choice is made below: preparation
  // counts for videos alone, and upload progress is held back until the phase is "uploading",
  // whatever the store contains.
  const prepare = usePrepareProgress(mediaAddress(message));
  const upload = useMediaProgress(mediaAddress(message));
  return (
    <DualProgressRing
      {...look}
      prepare={messageMediaKind(message) === "video" ? prepare : undefined}
      upload={phase === "uploading" ? upload : undefined}
    />
  );
}

const styles = StyleSheet.create({ ring: { alignItems: "center", justifyContent: "center" } });
