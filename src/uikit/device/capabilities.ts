/*
 * Turns a performance class and the reduce-motion setting into one record of what views may
 * animate, autoplay and edit. Reduced motion replaces the whole visual part whatever the class,
 * while the photo limits follow the class alone.
 */
import type { PerformanceClass } from "./performanceClass";

export interface PhotoEditLimits {
  maxLayers: number;
  maxObjects: number;
}

/** What a view reads before it animates, autoplays or edits, instead of deciding for itself. */
export interface DeviceCapabilities {
  stickerAnimation: "still" | "once" | "loop";
  stickerPanelAutoplay: boolean;
  decorativeAnimations: boolean;
  /** Also decides whether mood videos play at all. */
  videoNoteAutoplay: boolean;
  callEqualizer: "static" | "lite" | "full";
  photoEditLimits: PhotoEditLimits;
}

type Visuals = Omit<DeviceCapabilities, "photoEditLimits">;

const STILL: Visuals = {
  stickerAnimation: "still",
  stickerPanelAutoplay: false,
  decorativeAnimations: false,
  videoNoteAutoplay: false,
  callEqualizer: "static",
};

const LIVELY: Visuals = {
  stickerAnimation: "loop",
  stickerPanelAutoplay: true,
  decorativeAnimations: true,
  videoNoteAutoplay: true,
  callEqualizer: "full",
};

/**
 * Low starts from STILL and raises two values, so its stickers play once; under reduced motion
 * even that is gone, which makes the setting stricter than the lowest class.
 */
const VISUALS: Record<PerformanceClass, Visuals> = {
  low: { ...STILL, stickerAnimation: "once", callEqualizer: "lite" },
  average: { ...LIVELY, stickerPanelAutoplay: false },
  high: LIVELY,
};

const PHOTO_EDIT_LIMITS: Record<PerformanceClass, PhotoEditLimits> = {
  low: { maxLayers: 150, maxObjects: 10 },
  average: { maxLayers: 300, maxObjects: 20 },
  high: { maxLayers: 500, maxObjects: 30 },
};

/**
 * Hands out the table's own object, which all callers share, so nobody may change it.
 */
export function photoEditLimitsFor(performanceClass: PerformanceClass): PhotoEditLimits {
  return PHOTO_EDIT_LIMITS[performanceClass];
}

export function capabilitiesFor(
  performanceClass: PerformanceClass,
  reduceMotion: boolean,
): DeviceCapabilities {
  // High with reduced motion gives stickerAnimation "still" but still 500 layers.
  return {
    ...(reduceMotion ? STILL : VISUALS[performanceClass]),
    photoEditLimits: photoEditLimitsFor(performanceClass),
  };
}
