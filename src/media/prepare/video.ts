/*
 * Decides whether a video is compressed or copied as it is, carries that out, and works out which
 * way it stands. The account's limits, or defaults in their absence, give a bit rate; with the
 * length this makes a budget in bytes, and a video within it is only copied without its tags.
 * Compression that fails ends in the same copy, but a cancelled one rejects. The chosen path, the
 * time and the gain go to the diagnostics log.
 */
import { diagLog } from "../../foundation/diagnostics/diagLog";
import { now } from "../../platform/clock";
import { compressVideo, copyVideoWithoutTags } from "../../platform/video";
import { useLimitsStore } from "../../session/account/limitsStore";
import { clampFraction } from "../../uikit/indicators/fraction";
import { sizeIfKnown } from "../mediaFiles";

export const VIDEO_DEFAULT_MAX_HEIGHT = 720;
export const VIDEO_DEFAULT_BITRATE_KBPS = 2500;
/** The sound may add this much to the picture's bit rate in a file that counts as small enough. */
export const AUDIO_ALLOWANCE_KBPS = 128;

export interface VideoLimits {
  videoMaxHeight: number;
  videoBitrateKbps?: number;
  videoAllowOriginal?: boolean;
}

export type VideoTranscodeDecision =
  { kind: "original" } | { kind: "compress"; maxHeight: number; bitrateKbps: number };

export interface VideoInput {
  sizeBytes: number;
  durationMs?: number;
}

interface Size {
  width: number;
  height: number;
}

export function videoLimitsFromStore(): VideoLimits | undefined {
  const { videoMaxHeight, videoBitrateKbps, videoAllowOriginal } = useLimitsStore.getState().limits ?? {};
  // Without a height, or with a height of 0, the other limits are dropped as well and the defaults
  // apply as a set.
  return videoMaxHeight ? { videoMaxHeight, videoBitrateKbps, videoAllowOriginal } : undefined;
}

/** A video of unknown length is always compressed. */
export function pickVideoTranscodeParams(
  limits: VideoLimits | undefined,
  { sizeBytes, durationMs = 0 }: VideoInput,
): VideoTranscodeDecision {
  const maxHeight = limits?.videoMaxHeight ?? VIDEO_DEFAULT_MAX_HEIGHT;
  const bitrateKbps = limits?.videoBitrateKbps ?? VIDEO_DEFAULT_BITRATE_KBPS;
  // Kilobits per second times milliseconds are bits, and 8 of them a byte: (2500 + 128) × 10,000 /
  // 8 = 3,285,000 bytes for ten seconds.
  const budgetBytes = ((bitrateKbps + AUDIO_ALLOWANCE_KBPS) * durationMs) / 8;
  // The length is tested on its own because an unknown one counts as 0 and gives a budget of 0,
  // which an empty file would still meet.
  const fits = durationMs > 0 && sizeBytes <= budgetBytes;
  return fits ? { kind: "original" } : { kind: "compress", maxHeight, bitrateKbps };
}

/**
 * Makes a temporary MP4 without the source's tags, which may say where it was filmed. A video that is small enough,
 * or that cannot be compressed, keeps its picture and its sound.
 */
export async function compressVideoForSend(
  path: string,
  limits: VideoLimits | undefined,
  input: VideoInput,
  onProgress: (fraction: number) => void,
  signal: AbortSignal,
): Promise<string> {
  const { sizeBytes, durationMs = "unknown" } = input;
  log(`вход size=${sizeBytes}Б duration=${durationMs}мс, лимиты=${describeLimits(limits)}`);
  const decision = pickVideoTranscodeParams(limits, input);
  if (decision.kind === "original") {
    log("решение original — уже укладывается в целевой битрейт");
    return copyVideoWithoutTags(path);
  }

  const { maxHeight, bitrateKbps } = decision;
  log(`решение compress maxHeight=${maxHeight} bitrateKbps=${bitrateKbps}`);
  const startedAt = now();
  try {
    // The limit is a height, but the compressor takes the longer side, reckoned here for 16:9: 720
    // gives 1280, and 480 gives 853 after rounding. The bit rate goes from kilobits to bits.
    const target = { maxSize: Math.round((maxHeight * 16) / 9), bitrate: bitrateKbps * 1000 };
    const report = (fraction: number) => onProgress(clampFraction(fraction));
    const output = await compressVideo(path, target, report, signal);
    log(
      `транскод завершён elapsed=${now() - startedAt}мс ${describeGain(sizeBytes, await sizeIfKnown(output))}`,
    );
    return output;
  } catch (error) {
    // A cancelled compression lands here too. Without this line it would count as a failure, and
    // the video would be copied for sending after all.
    signal.throwIfAborted();
    console.warn("[chat] транскод видео не удался, отправляю оригинал:", error);
    log(`транскод упал elapsed=${now() - startedAt}мс, отправляю оригинал`);
    return copyVideoWithoutTags(path);
  }
}

/** A picker may report a turned video as it is stored, so the preview decides which way it stands. */
export function videoDimensions(picked: Partial<Size>, preview?: Partial<Size>): Size | undefined {
  const [stored, shown] = [usable(picked), usable(preview)];
  // With just one usable size there is nothing to compare, so that one is taken; with neither the
  // result is undefined.
  if (!stored || !shown) return stored ?? shown;
  // The preview only decides the direction, the numbers stay the picked ones: 1920x1080 with a
  // 288x512 preview becomes 1080x1920. A square counts as not portrait.
  return isPortrait(stored) === isPortrait(shown) ? stored : { width: stored.height, height: stored.width };
}

function usable({ width = 0, height = 0 }: Partial<Size> = {}): Size | undefined {
  return width > 0 && height > 0 ? { width, height } : undefined;
}

const isPortrait = ({ width, height }: Size) => height > width;

const log = (line: string) => diagLog("media", `видео: ${line}`);

function describeLimits(limits: VideoLimits | undefined): string {
  if (!limits) return "null (дефолты Free)";
  return `${limits.videoMaxHeight}p/${limits.videoBitrateKbps}кбит/с/orig=${limits.videoAllowOriginal}`;
}

function describeGain(before: number, after: number | undefined): string {
  if (after === undefined) return "размер выхода неизвестен";
  // An input size of 0 has no ratio, so none is worked out.
  return `outSize=${after}Б коэффициент=${before > 0 ? (after / before).toFixed(2) : "н/д"}`;
}
