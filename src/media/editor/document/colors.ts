/*
 * Converts colours between hex text, channel numbers and hues in degrees. Hex text is read by one
 * parser and written by one formatter, so unreadable input turns white and channels out of range
 * are clamped in one place each. Mixing, hues and contrast are plain arithmetic between those two
 * ends.
 */
import { clampNum } from "./geometry";

export const PALETTE = [
  { id: "white", hex: "#FFFFFF" },
  { id: "red", hex: "#FF453A" },
  { id: "orange", hex: "#FF9F0A" },
  { id: "yellow", hex: "#FFD60A" },
  { id: "green", hex: "#32D74B" },
  { id: "teal", hex: "#30D5C8" },
  { id: "blue", hex: "#0A84FF" },
  { id: "purple", hex: "#BF5AF2" },
] as const;

/**
 * Runs while the module loads, so hueToHex and what it calls must stay hoisted functions or
 * imports, not constants declared further down.
 */
export const HUE_STOPS = [0, 60, 120, 180, 240, 300, 360].map(hueToHex);

/** Above this share of white's brightness, black reads better on a colour than white does. */
const LIGHT_COLOR_LUMA = 0.6;

type Channels = [red: number, green: number, blue: number];

/** What is no colour reads as white. */
function channelsOf(hex: string): Channels {
  // Six digits are required: the short form #00F also reads as white.
  const value = /^#[0-9a-f]{6}$/i.test(hex) ? Number.parseInt(hex.slice(1), 16) : 0xffffff;
  return [value >> 16, (value >> 8) & 0xff, value & 0xff];
}

function hexOf(channels: readonly number[]): string {
  const pairs = channels.map((channel) =>
    Math.round(clampNum(channel, 0, 255))
      .toString(16)
      .padStart(2, "0"),
  );
  return `#${pairs.join("").toUpperCase()}`;
}

/** The fully saturated colour of a hue in degrees. */
export function hueToHex(hue: number): string {
  // The second remainder brings negative hues into range: -60 becomes 300, which is sector 5.
  const sector = (((hue % 360) + 360) % 360) / 60;
  const x = 1 - Math.abs((sector % 2) - 1);
  const sectors = [
    [1, x, 0],
    [x, 1, 0],
    [0, 1, x],
    [0, x, 1],
    [x, 0, 1],
  ];
  // Sector 5 is not in the list and takes the fallback, red with a falling blue.
  return hexOf((sectors[Math.floor(sector)] ?? [1, 0, x]).map((share) => share * 255));
}

/** In whole degrees from 0 to 359. A grey has the hue 0. */
export function hexToHue(hex: string): number {
  const [red, green, blue] = channelsOf(hex);
  const max = Math.max(red, green, blue);
  const spread = max - Math.min(red, green, blue);
  if (spread === 0) return 0;
  const degrees = (sector: number) => Math.round(sector * 60 + 360) % 360;
  if (max === red) return degrees((green - blue) / spread);
  return degrees(max === green ? (blue - red) / spread + 2 : (red - green) / spread + 4);
}

export function mixHex(from: string, to: string, t: number): string {
  const [start, end] = [channelsOf(from), channelsOf(to)];
  return hexOf(([0, 1, 2] as const).map((channel) => start[channel] + (end[channel] - start[channel]) * t));
}

export function contrastColor(hex: string): string {
  const [red, green, blue] = channelsOf(hex);
  // Green weighs most: #30D5C8 comes to about 0.69 and gets black, #0A84FF to about 0.45 and gets
  // white.
  return (0.2126 * red + 0.7152 * green + 0.0722 * blue) / 255 > LIGHT_COLOR_LUMA ? "#000000" : "#FFFFFF";
}
