import type { Feature } from "geojson";
import type { LonLat } from "../../platform/maps";
import type { GeoPoint } from "../geoPoint";

/** The map takes the longitude first. */
export const toLonLat = ({ lat, lon }: GeoPoint): LonLat => [lon, lat];

export function fromLonLat(coordinates: unknown): GeoPoint | undefined {
  const [lon, lat] = Array.isArray(coordinates) ? coordinates : [];
  return typeof lon === "number" && typeof lat === "number" ? { lat, lon } : undefined;
}

const spanOf = (degrees: readonly number[]) => Math.max(...degrees) - Math.min(...degrees);

/** Gives the south-west and the north-east corner. Where the way across the date line is shorter, the box runs on beyond 180°. */
export function boxAround(points: readonly GeoPoint[]): [LonLat, LonLat] {
  const lats = points.map(({ lat }) => lat);
  const plain = points.map(({ lon }) => lon);
  const eastward = plain.map((lon) => (lon < 0 ? lon + 360 : lon));
  const lons = spanOf(plain) > 180 && spanOf(eastward) < spanOf(plain) ? eastward : plain;
  return [
    [Math.min(...lons), Math.min(...lats)],
    [Math.max(...lons), Math.max(...lats)],
  ];
}

export function pointFeature(point: GeoPoint, id?: string): Feature {
  return {
    type: "Feature",
    id,
    properties: { id },
    geometry: { type: "Point", coordinates: toLonLat(point) },
  };
}
