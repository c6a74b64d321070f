/*
 * Offers sound analysis as a native module that hands the work to a video job. Under Node it is
 * defined with null instead of the browser's version.
 */
import { blobAt } from "./internal/files/largeFiles";
import { defineNativeModule } from "./internal/nativeModules";
import { isNode } from "./internal/runtime";
import { runVideoJob } from "./internal/video/runVideoJob";
import type { SoundAnalysis } from "./internal/video/soundAnalysis";

export type { SoundAnalysis };

export interface AudioAnalyzerModule {
  analyze(path: string, bars: number, bands: number, frames: number): Promise<SoundAnalysis>;
}

const inBrowser: AudioAnalyzerModule = {
  async analyze(path, bars, bands, frames) {
    // The path is resolved to a blob first, so a file that cannot be read rejects before a job
    // starts.
    return runVideoJob("analyze", { file: await blobAt(path), shape: { bars, bands, frames } });
  },
};

export const AudioAnalyzer = defineNativeModule("AudioAnalyzer", isNode ? null : inBrowser);
