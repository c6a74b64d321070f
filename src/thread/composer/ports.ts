export interface VoiceRecording {
  path: string;
  durationMs: number;
  waveform?: number[];
}

export interface VoiceRecorder {
  MAX_RECORDING_MS: number;
  /** Asks for the microphone first, and rejects when it is refused. */
  startRecording(): Promise<void>;
  /** Null for a recording too short to keep. */
  stopRecording(): Promise<VoiceRecording | null>;
  /** Stops the recorder and deletes its file. */
  cancelRecording(): Promise<void>;
  discardRecording(path: string): Promise<void>;
  subscribeRecordProgress(listener: (positionMs: number) => void): () => void;
}

export interface ComposerPorts {
  /** While it is absent, the composer offers no microphone. */
  voiceRecorder?: VoiceRecorder;
}

export const composerPorts: ComposerPorts = {};

export function bindComposerPorts(ports: Partial<ComposerPorts>): void {
  Object.assign(composerPorts, ports);
}
