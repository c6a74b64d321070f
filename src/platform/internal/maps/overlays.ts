/*
 * Keeps the wanted sources and layers in two maps and brings the drawn map into line with them.
 * Setters record first and then call draw, so whatever is set while drawing is off waits for
 * resume. Removals take a thing off the map, if it is drawn, and then drop its record. A press is
 * looked up source by source, so one press can reach several callbacks.
 */
import type { Feature } from "geojson";
import type { AddLayerObject, GeoJSONSource, Map as LibraryMap, MapMouseEvent } from "maplibre-gl";
import { PlatformError } from "../../nativeModule";
import type { LayerDescription, SourceDescription } from "./records";

interface Source extends SourceDescription {
  onPress(features: Feature[]): void;
}

/** These are the app's own sources and layers. A new style wipes them off the map, so they are kept here as well. */
export function createOverlays(map: LibraryMap) {
  const sources = new Map<string, Source>();
  const layers = new Map<string, LayerDescription & { source: string }>();
  let canDraw = false;

  // Repeating it does no harm, since it adds only what the map lacks. Sources go first because a
  // layer needs its source there; a layer recorded earlier than its source waits until setSource
  // draws again.
  function draw(): void {
    if (!canDraw) return;
    for (const { id, data, cluster = false, clusterRadius = 50 } of sources.values()) {
      if (!map.getSource(id)) map.addSource(id, { type: "geojson", data, cluster, clusterRadius });
    }
    for (const layer of layers.values()) {
      // The library checks a layer against its schema as it takes it.
      if (sources.has(layer.source) && !map.getLayer(layer.id)) map.addLayer(layer as AddLayerObject);
    }
  }

  function eraseLayer(id: string): void {
    if (canDraw && map.getLayer(id)) map.removeLayer(id);
  }

  const drawnSource = (id: string) => (canDraw ? map.getSource<GeoJSONSource>(id) : undefined);
  const layerIdsOf = (sourceId: string) =>
    [...layers.values()].filter(({ source }) => source === sourceId).map(({ id }) => id);

  return {
    resume(): void {
      canDraw = true;
      draw();
    },
    /** The map takes nothing while it has no style, or once it has been removed. */
    suspend(): void {
      canDraw = false;
    },

    setSource(source: Source): void {
      sources.set(source.id, source);
      void drawnSource(source.id)?.setData(source.data);
      draw();
    },
    removeSource(id: string): void {
      // The library refuses to remove a source that a layer still uses. The layers stay recorded,
      // so setting the same source id again brings them back.
      for (const layerId of layerIdsOf(id)) eraseLayer(layerId);
      if (drawnSource(id)) map.removeSource(id);
      sources.delete(id);
    },

    setLayer(source: string, layer: LayerDescription): void {
      layers.set(layer.id, { ...layer, source });
      // draw skips a layer that is already there, so new paint goes in one property at a time: a
      // circle-radius of 4 becomes setPaintProperty(id, "circle-radius", 4).
      const repaints = canDraw && map.getLayer(layer.id) ? Object.entries(layer.paint ?? {}) : [];
      for (const paint of repaints) Reflect.apply(map.setPaintProperty, map, [layer.id, ...paint]);
      draw();
    },
    removeLayer(id: string): void {
      eraseLayer(id);
      layers.delete(id);
    },

    async clusterExpansionZoom(sourceId: string, { properties }: Feature): Promise<number> {
      const source = drawnSource(sourceId);
      if (!source) throw new PlatformError("MAP_FAILED", `the source ${sourceId} is not on the map`);
      return source.getClusterExpansionZoom(properties?.cluster_id);
    },

    press({ point }: MapMouseEvent): void {
      if (!canDraw) return;
      for (const { id, onPress } of sources.values()) {
        const features = map.queryRenderedFeatures(point, { layers: layerIdsOf(id) });
        if (features.length > 0) onPress(features);
      }
    },
  };
}
