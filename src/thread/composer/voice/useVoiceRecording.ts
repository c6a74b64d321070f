import { useEffect, useEffectEvent, useRef, useState } from "react";
import { alertError, alertFailure } from "../../../foundation/errors/alertFailure";
import { t } from "../../../foundation/i18n/translate";
import { onCallBegins } from "../../../media/giveWay";
import {
  cancelRecording,
  discardRecording,
  MAX_RECORDING_MS,
  startRecording,
  stopRecording,
  subscribeRecordProgress,
  type VoiceRecording,
} from "../../../media/voice/voiceRecorder";
import { now } from "../../../platform/clock";
import type { ChatInputPanelProps } from "../composerProps";

export interface RecordingProgress {
  /** Not there while the microphone is being opened. What is said then is not heard. */
  elapsedMs?: number;
  limitMs: number;
  limitReached: boolean;
  /** The user has sent it, and its file is being stored. */
  isSent?: true;
}

/** One recording, from the press on the microphone until it is sent or thrown away. */
interface Take {
  /** There while the recorder runs. */
  unsubscribe?(): void;
  /** There once the user, the limit or a call has stopped the recorder. */
  held?: Promise<VoiceRecording | null>;
  isSent?: true;
}

/** The microphone takes the place of "send", so the second half of a double tap would start a recording. */
const DOUBLE_TAP_MS = 500;

async function stopRecorder(): Promise<VoiceRecording | null> {
  try {
    return await stopRecording();
  } catch (error) {
    console.warn("[chat] запись голосового не завершилась:", error);
    await cancelRecording();
    alertFailure(error, t("chats.voice.failed"));
    return null;
  }
}

export function useVoiceRecording(owner: Pick<ChatInputPanelProps, "onSendVoice" | "onRecordingChange">) {
  const [progress, setProgress] = useState<RecordingProgress>();
  const current = useRef<Take>(undefined);
  const sentAt = useRef(Number.NEGATIVE_INFINITY);

  async function start(): Promise<void> {
    if (current.current || Math.abs(now() - sentAt.current) < DOUBLE_TAP_MS) return;
    const take: Take = {};
    const limitMs = MAX_RECORDING_MS;
    current.current = take;
    setProgress({ limitMs, limitReached: false });
    // A microphone that opens only during a call would record it.
    const stopWaitingForCalls = onCallBegins(() => current.current === take && leave());
    try {
      await startRecording();
    } catch {
      if (current.current !== take) return;
      leave();
      return alertError(t("chats.voice.microphonePermissionDenied"));
    } finally {
      stopWaitingForCalls();
    }
    // The user may have thought better of it, left the screen or taken a call while the microphone was being opened.
    if (current.current !== take) return cancelRecording();

    setProgress({ elapsedMs: 0, limitMs, limitReached: false });
    owner.onRecordingChange?.(true);
    const stopProgress = subscribeRecordProgress((elapsedMs, hasStopped) => {
      if (take.held !== undefined) return;
      setProgress({ elapsedMs, limitMs, limitReached: false });
      const limitReached = elapsedMs >= limitMs;
      if (limitReached || hasStopped) void hold(take, { limitMs, limitReached });
      if (hasStopped) alertError(t("call.micUnavailable"));
    });
    const stopWatchingCalls = onCallBegins(() => void hold(take, { limitMs, limitReached: false }));
    take.unsubscribe = () => {
      stopProgress();
      stopWatchingCalls();
    };
  }

  /** The bar stays until the user sends the recording or throws it away. */
  async function hold(take: Take, limit: Omit<RecordingProgress, "elapsedMs">): Promise<void> {
    stopListening(take);
    take.held = stopRecorder();
    const recording = await take.held;
    if (current.current !== take) return;
    if (recording) setProgress({ elapsedMs: recording.durationMs, ...limit });
    else leave();
  }

  function stopListening(take: Take): void {
    if (!take.unsubscribe) return;
    take.unsubscribe();
    take.unsubscribe = undefined;
    owner.onRecordingChange?.(false);
  }

  /** Closes the bar and hands out the take, unless its recorder has not even started. */
  function leave(): Take | undefined {
    const take = current.current;
    current.current = undefined;
    setProgress(undefined);
    if (!take?.unsubscribe && !take?.held) return undefined;
    stopListening(take);
    return take;
  }

  async function cancel(): Promise<void> {
    const take = leave();
    if (!take) return;
    if (take.held === undefined) return cancelRecording();
    const recording = await take.held;
    if (recording) await discardRecording(recording.path);
  }

  /** The bar stays until the file is stored, for which a script may have to come over a slow line. */
  async function send(): Promise<void> {
    const take = current.current;
    if (!take || take.isSent) return;
    sentAt.current = now();
    take.isSent = true;
    setProgress((last) => last && { ...last, isSent: true });
    stopListening(take);
    take.held ??= stopRecorder();
    const recording = await take.held;
    if (current.current !== take) return;
    leave();
    if (recording) await owner.onSendVoice?.(recording.path, recording.durationMs, recording.waveform);
  }

  const onUnmount = useEffectEvent(() => {
    if (!current.current?.isSent) void cancel();
  });
  useEffect(() => () => onUnmount(), []);

  return { isAvailable: !!owner.onSendVoice, progress, start, cancel, send };
}
