/*
 * Shows many points on the map, with near ones gathered into counted circles. The points become
 * one GeoJSON source, which the map clusters itself, and three layers draw from it: cluster
 * circles, their counts and the single points. A press goes back the other way, from the map's
 * feature to a point and, for a cluster, the zoom that splits it.
 */
import type { Feature, FeatureCollection } from "geojson";
import { useMemo, useRef } from "react";
import { type LayerDescription, MapLayer, MapSource, type MapSourceHandle } from "../../platform/maps";
import type { GeoPoint } from "../geoPoint";
import { fromLonLat, pointFeature } from "./coordinates";
import { useSourceId } from "./useSourceId";

const CLUSTER_RADIUS = 50;
/**
 * The map gives point_count to clusters only, so this filter and its negation divide the features
 * between the layers without overlap.
 */
const IS_CLUSTER = ["has", "point_count"];

interface GeoClusterLayerProps {
  points: readonly { id: string; point: GeoPoint }[];
  color: string;
  textColor: string;
  /** The zoom is the one at which the pressed cluster falls apart; a single point has none. */
  onClusterPress?(point: GeoPoint, zoom?: number): void;
}

function layersOf(sourceId: string, color: string, textColor: string): LayerDescription[] {
  const circle = { "circle-color": color, "circle-stroke-color": textColor, "circle-stroke-width": 2 };
  // The order is the drawing order, so the counts lie above their circles. The radius goes in
  // steps: 16 below 10 points, 20 from 10 to 49, and 26 from 50 on.
  return [
    {
      id: `${sourceId}-clusters`,
      type: "circle",
      filter: IS_CLUSTER,
      paint: {
        ...circle,
        "circle-opacity": 0.9,
        "circle-radius": ["step", ["get", "point_count"], 16, 10, 20, 50, 26],
      },
    },
    {
      id: `${sourceId}-count`,
      type: "symbol",
      filter: IS_CLUSTER,
      paint: { "text-color": textColor },
      layout: {
        "text-field": ["get", "point_count_abbreviated"],
        "text-size": 13,
        "text-allow-overlap": true,
        "text-ignore-placement": true,
      },
    },
    {
      id: `${sourceId}-points`,
      type: "circle",
      filter: ["!", IS_CLUSTER],
      paint: { ...circle, "circle-radius": 6 },
    },
  ];
}

export function MapLibreClusterLayer({ points, color, textColor, onClusterPress }: GeoClusterLayerProps) {
  const id = useSourceId("geo-cluster-");
  const source = useRef<MapSourceHandle>(null);
  const layers = useMemo(() => layersOf(id, color, textColor), [id, color, textColor]);

  // Two points give a text such as "a@1,2|b@3,4". It changes with an id, a position or the order,
  // but not with a new array of equal content.
  const signature = points.map(({ id, point }) => `${id}@${point.lat},${point.lon}`).join("|");
  // biome-ignore lint/correctness/useExhaustiveDependencies: a new list of the same points must not be clustered anew
  const data = useMemo<FeatureCollection>(
    () => ({ type: "FeatureCollection", features: points.map(({ id, point }) => pointFeature(point, id)) }),
    [signature],
  );

  async function press([feature]: Feature[]): Promise<void> {
    const point = feature?.geometry.type === "Point" && fromLonLat(feature.geometry.coordinates);
    // Single points are reported as well as clusters; a press without a usable point is dropped.
    if (!point || !onClusterPress) return;
    const expansion = feature.properties?.cluster
      ? source.current?.getClusterExpansionZoom(feature)
      : undefined;
    // If the zoom cannot be found, the press is still reported, just without one. For a single
    // point the await yields undefined.
    onClusterPress(point, await expansion?.catch(() => undefined));
  }

  return (
    <MapSource ref={source} id={id} data={data} cluster clusterRadius={CLUSTER_RADIUS} onPress={press}>
      {layers.map((layer) => (
        <MapLayer key={layer.id} layer={layer} />
      ))}
    </MapSource>
  );
}
