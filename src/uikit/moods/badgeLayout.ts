/** On a smaller avatar the mood's picture would be a few points wide. */
export const MOOD_BADGE_MIN_SIZE = 36;

export interface BoxSize {
  width: number;
  height: number;
}

export interface Corner {
  left: number;
  top: number;
}

/** The avatar's square, and the satellite that overlaps its lower left corner. */
export interface MoodBadgeLayout extends BoxSize {
  satellite: { size: number; left: number; bottom: number };
  /** The width of the ring in the mood's colour. */
  ring: number;
  /** The width of the rim in the background's colour. */
  gap: number;
}

export function moodBadgeLayout(width: number): MoodBadgeLayout | null {
  if (width < MOOD_BADGE_MIN_SIZE) return null;
  const overhang = Math.round(width * 0.08);
  const satellite = { size: Math.round(width * 0.46), left: -overhang, bottom: -overhang };
  return { width, height: width, satellite, ring: 2, gap: 1.5 };
}

/** The anchor of a satellite that belongs to a plain avatar. */
export function satelliteAtCorner(box: BoxSize, { satellite }: MoodBadgeLayout): Corner {
  return { left: satellite.left, top: box.height - satellite.size - satellite.bottom };
}
