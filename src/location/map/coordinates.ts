import type { Feature } from "geojson";
import type { LonLat } from "../../platform/maps";
import type { GeoPoint } from "../geoPoint";

/** The map takes the longitude first. */
export const toLonLat = ({ lat, lon }: GeoPoint): LonLat => [lon, lat];

export function fromLonLat(coordinates: unknown): GeoPoint | undefined {
  const [lon, lat] = Array.isArray(coordinates) ? coordinates : [];
  return typeof lon === "number" && typeof lat === "number" ? { lat, lon } : undefined;
}

export function pointFeature(point: GeoPoint, id?: string): Feature {
  return {
    type: "Feature",
    id,
    properties: { id },
    geometry: { type: "Point", coordinates: toLonLat(point) },
  };
}
