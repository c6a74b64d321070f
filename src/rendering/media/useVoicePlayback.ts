/*
 * Ties a voice message's bubble to the shared voice player and supplies the bars of its waveform.
 * The message's media key decides whose playback is meant: callbacks are attached under it when
 * the bubble appears and again on a start, and the player's reports then fill the local state.
 * That state is only a copy for display, so toggling and seeking change it at once, ahead of the
 * next report. The waveform hook uses the same key but needs no playback.
 */
import { useEffect, useEffectEvent, useMemo, useState } from "react";
import { type ChatMessage, mediaAddress } from "../../chatdata/model/message";
import { alertError } from "../../foundation/errors/alertFailure";
import { t } from "../../foundation/i18n/translate";
import { getAudioAnalysis } from "../../media/prepare/audioAnalysis";
import { currentPlaybackKey, followPlayback, interruptPlayback } from "../../media/voice/currentPlayback";
import { pausePlayback, play, seekTo } from "../../media/voice/voicePlayer";
import { pseudoWaveform, resampleWave } from "../../media/voice/waveform";
import { clampFraction } from "../../uikit/indicators/fraction";
import { isMediaReady, stated } from "./mediaFacts";

const BARS = 30;
/** Silence still has a bar of this height. */
const LOWEST_BAR = 0.12;

/** One bubble's view of the app's voice player, which plays on when the bubble scrolls away. */
export function useVoicePlayback(message: ChatMessage) {
  const key = mediaAddress(message);
  const [playing, setPlaying] = useState(false);
  const [positionMs, setPositionMs] = useState(0);
  const [reportedMs, setReportedMs] = useState<number>();
  // The player's own length wins over the stated one. 0 stands for unknown: seek then does nothing
  // and progress stays 0.
  const durationMs = reportedMs ?? stated(message.media?.durationMs) ?? 0;

  function onProgress(position: number, length: number, isPlaying: boolean) {
    setPlaying(isPlaying);
    setPositionMs(position);
    // A report without a length must not wipe out one already known.
    if (length > 0) setReportedMs(length);
  }

  function onEnd() {
    setPlaying(false);
    setPositionMs(0);
  }

  // As an effect event it attaches the current callbacks without being a dependency, so the effect
  // reruns only for another key.
  const follow = useEffectEvent((msgKey: string) =>
    setPlaying(followPlayback(msgKey, { onProgress, onEnd })?.releaseSound !== undefined),
  );
  useEffect(() => follow(key), [key]);

  async function start() {
    setPlaying(true);
    try {
      if (!(await play(key, message.mediaPath ?? "", onProgress, onEnd))) setPlaying(false);
    } catch (error) {
      console.warn("[voice] не воспроизводится:", error);
      // Another message may have taken the player during the await, and its playback must go on.
      if (currentPlaybackKey() === key) interruptPlayback();
      alertError(t("chats.media.openFailed"));
    }
  }

  function toggle() {
    if (!playing) return void start();
    pausePlayback();
    setPlaying(false);
  }

  async function seek(fraction: number) {
    if (durationMs === 0) return;
    const target = Math.floor(fraction * durationMs);
    setPositionMs(target);
    // The player must hold this message before seekTo can move it.
    if (currentPlaybackKey() !== key) await start();
    seekTo(key, target);
  }

  return { playing, positionMs, progress: durationMs > 0 ? positionMs / durationMs : 0, toggle, seek };
}

/** From the sender's waveform, else from the file itself, else made up from the message's address. */
export function useWaveformBars(message: ChatMessage): number[] {
  const key = mediaAddress(message);
  // An empty waveform counts as none, which lets the analysis run.
  const sent = message.media?.waveform?.length ? message.media.waveform : undefined;
  const pathToAnalyse = !sent && isMediaReady(message) ? message.mediaPath : undefined;
  const [analysed, setAnalysed] = useState<number[]>();

  useEffect(() => {
    if (!pathToAnalyse) return;
    // An analysis that arrives after the path has changed or the bubble has gone is dropped.
    let isWanted = true;
    void getAudioAnalysis(pathToAnalyse).then((analysis) => isWanted && setAnalysed(analysis?.waveform));
    return () => {
      isWanted = false;
    };
  }, [pathToAnalyse]);

  const levels = sent ?? analysed;
  // Levels are squeezed into the range above the lowest bar: 0 gives 0.12, 0.5 gives 0.56 and 1
  // stays 1.
  return useMemo(
    () =>
      levels?.length
        ? resampleWave(levels, BARS).map((level) => LOWEST_BAR + (1 - LOWEST_BAR) * clampFraction(level))
        : pseudoWaveform(key, BARS),
    [levels, key],
  );
}
