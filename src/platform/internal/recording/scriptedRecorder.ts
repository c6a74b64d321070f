import { setRepeating } from "../../clock";
import { writeText } from "../../files";
import { createListeners } from "../listeners";
import { RECORD_REPORT_MS, type RecordReport, type SoundRecorder } from "./soundRecorder";

export interface ScriptedRecording {
  /** One for each report, until they run out. */
  levels: readonly number[];
  /** The position stands still from here on. */
  durationMs: number;
}

interface Microphone {
  script?: ScriptedRecording;
  running?: { path: string; stopReports(): void };
}

export const scriptedMicrophone: Microphone = {};

const reports = createListeners<RecordReport>();

/** Node has no microphone: what the test has scripted is reported as the clock moves. */
export const scriptedRecorder: SoundRecorder = {
  async startRecorder(path) {
    const { levels = [], durationMs = Number.POSITIVE_INFINITY } = scriptedMicrophone.script ?? {};
    let count = 0;
    const stopReports = setRepeating(() => {
      const meteringDb = levels[count++];
      reports.emit({ positionMs: Math.min(count * RECORD_REPORT_MS, durationMs), meteringDb });
    }, RECORD_REPORT_MS);
    scriptedMicrophone.running = { path, stopReports };
  },

  async stopRecorder() {
    const { running } = scriptedMicrophone;
    scriptedMicrophone.running = undefined;
    running?.stopReports();
    if (running) await writeText(running.path, "recorded sound");
  },

  addRecordListener: (listener) => reports.add(listener).remove,
};
