import type { FeatureCollection } from "geojson";
import { useMemo } from "react";
import { type LayerDescription, MapLayer, MapSource } from "../../platform/maps";
import type { GeoPoint } from "../geoPoint";
import { pointFeature } from "./coordinates";
import { accuracyRadiusStops, HALO_MAX_ZOOM } from "./halo";
import { useSourceId } from "./useSourceId";

const BLUE = "#4A8AD4";

const DOT_PAINT = {
  "circle-radius": 7,
  "circle-color": BLUE,
  "circle-stroke-color": "#FFFFFF",
  "circle-stroke-width": 2.5,
};

/** The radius doubles with each step of the zoom, so two stops give it truly at all of them. */
const haloPaint = ([farthest, nearest]: [number, number]) => ({
  "circle-radius": ["interpolate", ["exponential", 2], ["zoom"], 0, farthest, HALO_MAX_ZOOM, nearest],
  "circle-color": BLUE,
  "circle-opacity": 0.15,
  "circle-stroke-color": BLUE,
  "circle-stroke-opacity": 0.3,
  "circle-stroke-width": 1,
});

export function MapLibreUserDot({
  point: { lat, lon },
  accuracyMeters,
}: {
  point: GeoPoint;
  accuracyMeters?: number;
}) {
  const id = useSourceId("geo-user-");
  const data = useMemo<FeatureCollection>(
    () => ({ type: "FeatureCollection", features: [pointFeature({ lat, lon })] }),
    [lat, lon],
  );
  const halo = useMemo<LayerDescription | null>(() => {
    const stops = accuracyRadiusStops(lat, accuracyMeters);
    return stops && { id: `${id}-halo`, type: "circle", paint: haloPaint(stops) };
  }, [id, lat, accuracyMeters]);
  const dot = useMemo<LayerDescription>(() => ({ id: `${id}-dot`, type: "circle", paint: DOT_PAINT }), [id]);

  return (
    <MapSource id={id} data={data}>
      {halo && <MapLayer layer={halo} />}
      {/* A layer is added above all others, so the dot is added again when a halo appears. */}
      <MapLayer key={halo ? "overHalo" : "alone"} layer={dot} />
    </MapSource>
  );
}
