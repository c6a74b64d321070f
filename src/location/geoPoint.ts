/*
 * Checks coordinates, measures the distance between two points on a sphere by the haversine
 * formula, and words a distance for the user.
 */
import { t } from "../foundation/i18n/translate";

/** Both are in degrees. */
export interface GeoPoint {
  lat: number;
  lon: number;
}

const EARTH_DIAMETER_M = 12_742_017.6;

export const radians = (degrees: number) => (degrees * Math.PI) / 180;

/**
 * Null, a missing member, a numeric string and NaN all fail, while the limits 90 and 180
 * themselves pass.
 */
export function isValidPoint(point: { lat?: unknown; lon?: unknown } | null | undefined): point is GeoPoint {
  const { lat, lon } = point ?? {};
  return typeof lat === "number" && typeof lon === "number" && Math.abs(lat) <= 90 && Math.abs(lon) <= 180;
}

export function distanceMeters(a: GeoPoint, b: GeoPoint): number {
  const haversine = (degrees: number) => Math.sin(radians(degrees) / 2) ** 2;
  const h =
    haversine(b.lat - a.lat) + Math.cos(radians(a.lat)) * Math.cos(radians(b.lat)) * haversine(b.lon - a.lon);
  // For points on opposite sides of the globe, rounding can lift the root slightly above 1, where
  // `asin` would give NaN.
  return EARTH_DIAMETER_M * Math.asin(Math.min(1, Math.sqrt(h)));
}

/** The decimal sign is a comma in every language. */
export function formatDistance(metres: number): string {
  if (metres < 1000) return t("geo.distance.m", { n: Math.round(metres) });
  const km = metres / 1000;
  // Below 10 km one decimal is kept, from there on none: 1234 m gives "1,2" and 12 600 m gives 13.
  return t("geo.distance.km", { n: km < 10 ? km.toFixed(1).replace(".", ",") : Math.round(km) });
}
