export interface RecorderSettings {
  source: "mic";
  container: "mp4";
  codec: "aac";
  sampleRate: 44100;
  channels: 1;
  bitRate: 64000;
}

export interface RecordReport {
  positionMs: number;
  /** Decibels below full scale. */
  meteringDb?: number;
  /** The recorder has stopped by itself, as it does when its microphone goes. */
  hasStopped?: true;
}

export interface SoundRecorder {
  startRecorder(path: string, settings: RecorderSettings, metering: true): Promise<void>;
  /** The file is complete when this resolves. */
  stopRecorder(): Promise<void>;
  addRecordListener(listener: (report: RecordReport) => void): () => void;
}

export const RECORD_REPORT_MS = 100;
