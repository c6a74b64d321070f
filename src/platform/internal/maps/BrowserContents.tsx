/*
 * Puts markers, sources and layers on the map that `BrowserMap` hands down through its context.
 * They draw little themselves: effects pass their props to the surface once it exists, and take
 * them back on unmount. A layer learns from a second context which source it belongs to.
 */
import type { Feature } from "geojson";
import { createContext, use, useEffect, useEffectEvent, useImperativeHandle, useState } from "react";
import { createPortal } from "react-dom";
import { PlatformError } from "../../nativeModule";
import { MapContext } from "./BrowserMap";
import type { MapLayerProps, MapMarkerProps, MapSourceProps } from "./records";

const SourceId = createContext("");

export function BrowserMarker({ coordinates: [lon, lat], anchor, children }: MapMarkerProps) {
  const { surface, blankAt } = use(MapContext);
  const [element] = useState(() => document.createElement("div"));

  useEffect(() => surface?.addMarker(element, [lon, lat]), [surface, element, lon, lat]);

  const anchored = (
    <div
      data-testid="map-marker"
      style={{ transform: `translate(${-100 * anchor.x}%, ${-100 * anchor.y}%)` }}
    >
      {children}
    </div>
  );
  // Without a map the portal's element is not placed on a surface, so only a marker exactly at the
  // starting place is drawn, in the middle of the view.
  if (blankAt?.[0] !== lon || blankAt[1] !== lat) return createPortal(anchored, element);
  return <div style={{ position: "absolute", top: "50%", left: "50%" }}>{anchored}</div>;
}

export function BrowserSource({ ref, id, data, cluster, clusterRadius, onPress, children }: MapSourceProps) {
  const overlays = use(MapContext).surface?.overlays;
  // Keeps a new `onPress` from setting the source again, while a press still reaches the latest
  // one.
  const press = useEffectEvent((features: Feature[]) => onPress?.(features));

  // Kept apart from the effect below, so that new data updates the source without removing it
  // first.
  useEffect(() => () => overlays?.removeSource(id), [overlays, id]);
  useEffect(
    () => overlays?.setSource({ id, data, cluster, clusterRadius, onPress: (features) => press(features) }),
    [overlays, id, data, cluster, clusterRadius],
  );

  useImperativeHandle(ref, () => ({
    async getClusterExpansionZoom(feature) {
      if (!overlays) throw new PlatformError("MAP_FAILED", "there is no map");
      return overlays.clusterExpansionZoom(id, feature);
    },
  }));

  return <SourceId value={id}>{children}</SourceId>;
}

export function BrowserLayer({ layer }: MapLayerProps) {
  const overlays = use(MapContext).surface?.overlays;
  const sourceId = use(SourceId);

  useEffect(() => () => overlays?.removeLayer(layer.id), [overlays, layer.id]);
  // React runs a child's effects before its parent's, so on mounting the layer is set before the
  // source around it.
  useEffect(() => overlays?.setLayer(sourceId, layer), [overlays, sourceId, layer]);

  return null;
}
