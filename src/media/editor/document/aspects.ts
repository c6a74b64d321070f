export const ASPECT_IDS = [
  "free",
  "original",
  "1:1",
  "3:2",
  "2:3",
  "4:3",
  "3:4",
  "5:4",
  "4:5",
  "7:5",
  "5:7",
  "16:9",
  "9:16",
] as const;

export type AspectId = (typeof ASPECT_IDS)[number];

/** Width over height, or null when the crop is not locked. */
export function aspectRatio(aspect: AspectId, base: { w: number; h: number }): number | null {
  if (aspect === "free") return null;
  if (aspect === "original") return base.w / base.h;
  const [w, h] = aspect.split(":");
  return Number(w) / Number(h);
}

/** The lock as it reads after a quarter turn. */
export function swapAspect(aspect: AspectId): AspectId {
  const swapped = aspect.split(":").reverse().join(":");
  return ASPECT_IDS.find((id) => id === swapped) ?? aspect;
}
