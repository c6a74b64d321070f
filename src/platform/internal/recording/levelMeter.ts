/** About a tenth of a second, and so the sound between two readings: no syllable goes unmeasured. */
const WINDOW_SAMPLES = 4096;

interface LevelMeter {
  /** The mean power of the latest sound, from 0 to 1. */
  readPower(): number;
  close(): Promise<void>;
}

export function createLevelMeter(stream: MediaStream): LevelMeter {
  const context = new AudioContext();
  const analyser = new AnalyserNode(context, { fftSize: WINDOW_SAMPLES });
  context.createMediaStreamSource(stream).connect(analyser);
  const samples = new Float32Array(WINDOW_SAMPLES);
  return {
    readPower() {
      analyser.getFloatTimeDomainData(samples);
      return samples.reduce((sum, sample) => sum + sample * sample, 0) / samples.length;
    },
    close: () => context.close(),
  };
}
