import { useEffect, useEffectEvent, useRef, useState } from "react";
import { alertError } from "../../../foundation/errors/alertFailure";
import { t } from "../../../foundation/i18n/translate";
import type { ChatInputPanelProps } from "../composerProps";
import { composerPorts, type VoiceRecorder, type VoiceRecording } from "../ports";

export interface RecordingProgress {
  elapsedMs: number;
  limitMs: number;
  limitReached: boolean;
}

/** One recording, from the press on the microphone until it is sent or thrown away. */
interface Take {
  recorder: VoiceRecorder;
  /** There while the recorder runs. */
  unsubscribe?(): void;
  /** There once the limit has stopped the recorder. */
  held?: Promise<VoiceRecording | null>;
}

const warn = (error: unknown) => void console.warn("[chat] запись голосового не завершилась:", error);

function stopRecorder({ recorder }: Take): Promise<VoiceRecording | null> {
  return recorder.stopRecording().catch((error: unknown) => warn(error) ?? null);
}

export function useVoiceRecording(owner: Pick<ChatInputPanelProps, "onSendVoice" | "onRecordingChange">) {
  const { voiceRecorder } = composerPorts;
  const [progress, setProgress] = useState<RecordingProgress>();
  const current = useRef<Take>(undefined);

  async function start(): Promise<void> {
    if (!voiceRecorder || current.current) return;
    const take: Take = { recorder: voiceRecorder };
    current.current = take;
    try {
      await voiceRecorder.startRecording();
    } catch {
      current.current = undefined;
      return alertError(t("chats.voice.microphonePermissionDenied"));
    }
    // The screen may have closed while the user was being asked for the microphone.
    if (current.current !== take) return voiceRecorder.cancelRecording().catch(warn);

    const limitMs = voiceRecorder.MAX_RECORDING_MS;
    setProgress({ elapsedMs: 0, limitMs, limitReached: false });
    owner.onRecordingChange?.(true);
    take.unsubscribe = voiceRecorder.subscribeRecordProgress((elapsedMs) => {
      if (take.held !== undefined) return;
      setProgress({ elapsedMs, limitMs, limitReached: false });
      if (elapsedMs >= limitMs) void holdAtLimit(take, limitMs);
    });
  }

  async function holdAtLimit(take: Take, limitMs: number): Promise<void> {
    stopListening(take);
    take.held = stopRecorder(take);
    const recording = await take.held;
    if (current.current !== take) return;
    if (recording) setProgress({ elapsedMs: recording.durationMs, limitMs, limitReached: true });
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
    if (!take?.held) return take?.recorder.cancelRecording().catch(warn);
    const recording = await take.held;
    if (recording) await take.recorder.discardRecording(recording.path).catch(warn);
  }

  async function send(): Promise<void> {
    const take = leave();
    const recording = take && (await (take.held ?? stopRecorder(take)));
    if (recording) await owner.onSendVoice?.(recording.path, recording.durationMs, recording.waveform);
  }

  const onUnmount = useEffectEvent(() => void cancel());
  useEffect(() => () => onUnmount(), []);

  return { isAvailable: !!voiceRecorder && !!owner.onSendVoice, progress, start, cancel, send };
}
