import { radians } from "../geoPoint";

/** A halo any wider would cover the map and tell nothing. */
export const MAX_ACCURACY_M = 2000;
export const HALO_MAX_ZOOM = 22;

/** This holds at zoom 0 on the equator. */
const METRES_PER_PIXEL = 156_543.033_92;

/** Gives the halo's radius in pixels at zoom 0 and at the deepest zoom, or null where none is drawn. */
export function accuracyRadiusStops(
  lat: number,
  accuracyMeters: number | null | undefined,
): [number, number] | null {
  if (!accuracyMeters || accuracyMeters < 0 || accuracyMeters > MAX_ACCURACY_M) return null;
  // The latitude is asked, not its cosine, which in floating point is not quite 0 at a pole.
  if (!(Math.abs(lat) < 90)) return null;
  const radius = accuracyMeters / (METRES_PER_PIXEL * Math.cos(radians(lat)));
  return [radius, radius * 2 ** HALO_MAX_ZOOM];
}
