import { setRepeating } from "../../clock";
import { toPlatformError } from "../errors";
import { runFileJob } from "../files/largeFiles";
import { createListeners } from "../listeners";
import { runVideoJob } from "../video/runVideoJob";
import { createLevelMeter } from "./levelMeter";
import {
  RECORD_REPORT_MS,
  type RecorderSettings,
  type RecordReport,
  type SoundRecorder,
} from "./soundRecorder";
import { recordStream, releaseStream, saveAsMp4 } from "./streamRecording";

/** Not every browser has an AAC encoder; Opus in the same container plays wherever the app runs. */
const SOUND_TYPES = ["audio/mp4;codecs=mp4a.40.2", "audio/mp4;codecs=opus", "audio/mp4"];
const SILENCE_DB = -160;

const decibels = (power: number) => Math.max(SILENCE_DB, 10 * Math.log10(power));

const reports = createListeners<RecordReport>();
let finishRunning: (() => Promise<void>) | undefined;

export const browserRecorder: SoundRecorder = {
  async startRecorder(path, settings) {
    // The end of the recording needs these scripts, and the line may be gone by then.
    void Promise.allSettled([runFileJob.preload(), runVideoJob.preload()]);
    let stream: MediaStream | undefined;
    try {
      stream = await navigator.mediaDevices.getUserMedia({
        audio: { sampleRate: settings.sampleRate, channelCount: settings.channels },
      });
      await browserRecorder.stopRecorder();
      finishRunning = record(stream, path, settings);
    } catch (error) {
      if (stream) releaseStream(stream);
      throw toPlatformError(error, "RECORDING_FAILED");
    }
  },

  async stopRecorder() {
    const finish = finishRunning;
    finishRunning = undefined;
    await finish?.();
  },

  addRecordListener: (listener) => reports.add(listener).remove,
};

function record(stream: MediaStream, path: string, { bitRate }: RecorderSettings): () => Promise<void> {
  const recording = recordStream(stream, SOUND_TYPES, { audioBitsPerSecond: bitRate });
  // Chromium would go on with silence when the microphone is unplugged or its permission is taken away.
  for (const track of stream.getTracks()) track.onended = recording.stop;
  const meter = createLevelMeter(stream);
  const startedAt = performance.now();
  const position = () => Math.round(performance.now() - startedAt);
  const stopReports = setRepeating(
    () => reports.emit({ positionMs: position(), meteringDb: decibels(meter.readPower()) }),
    RECORD_REPORT_MS,
  );
  // What was said until the microphone went is kept.
  const released = Promise.allSettled([recording.ended]).then(() => {
    stopReports();
    releaseStream(stream);
    if (finishRunning === finish) reports.emit({ positionMs: position(), hasStopped: true });
    return meter.close();
  });

  async function finish(): Promise<void> {
    recording.stop();
    await released;
    await saveAsMp4(await recording.ended, path);
  }
  return finish;
}
