import { createContext, useContext } from "react";
import { useWindowDimensions } from "../../foundation/trackedToolkit";
import { stated } from "./mediaFacts";

const WINDOW_SHARE = 0.65;
const MIN_WIDTH = 160;
const MAX_WIDTH = 280;
/** A bubble takes this share of what the row leaves it, less the room for its own frame. */
const ROW_SHARE = 0.8;
const FRAME_WIDTH = 6;

const UNKNOWN_ASPECT_RATIO = 4 / 3;
const MIN_HEIGHT = 120;
const MAX_HEIGHT = 320;

const MediaRowInset = createContext(0);

/** Given by a row that puts columns of its own beside the bubble: how wide they are. */
export const MediaRowInsetProvider = MediaRowInset.Provider;

export function mediaBoxWidth(windowWidth: number, rowInset: number): number {
  const width = roundWithin(windowWidth * WINDOW_SHARE, MIN_WIDTH, MAX_WIDTH);
  if (rowInset <= 0) return width;
  return Math.min(width, Math.floor((windowWidth - rowInset) * ROW_SHARE) - FRAME_WIDTH);
}

export function useMediaBoxWidth(): number {
  return mediaBoxWidth(useWindowDimensions().width, useContext(MediaRowInset));
}

/** The box keeps its width whatever the picture's shape; what does not fit is cropped. */
export function computePhotoBubbleSize(
  pictureWidth: number | undefined,
  pictureHeight: number | undefined,
  boxWidth: number,
): { width: number; height: number } {
  const [width, height] = [stated(pictureWidth), stated(pictureHeight)];
  const ratio = width && height ? width / height : UNKNOWN_ASPECT_RATIO;
  return { width: boxWidth, height: roundWithin(boxWidth / ratio, MIN_HEIGHT, MAX_HEIGHT) };
}

function roundWithin(value: number, min: number, max: number): number {
  return Math.round(Math.min(max, Math.max(min, value)));
}
