// This is the vector map. Its library is large, and is loaded when the first map or snapshot is wanted.
import type { ComponentType } from "react";
import { BrowserLayer, BrowserMarker, BrowserSource } from "./internal/maps/BrowserContents";
import { BrowserMap } from "./internal/maps/BrowserMap";
import type {
  MapLayerProps,
  MapMarkerProps,
  MapSourceProps,
  MapViewProps,
  SnapshotRequest,
} from "./internal/maps/records";
import {
  ScriptedLayer,
  ScriptedMap,
  ScriptedMarker,
  ScriptedSource,
  scriptedSnapshot,
} from "./internal/maps/scripted";
import { isNode } from "./internal/runtime";

export type {
  LayerDescription,
  LonLat,
  MapHandle,
  MapPadding,
  MapSourceHandle,
  MapViewProps,
} from "./internal/maps/records";
export { setMapRequestHeader } from "./internal/maps/requestHeaders";

export const MapView: ComponentType<MapViewProps> = isNode ? ScriptedMap : BrowserMap;
export const MapMarker: ComponentType<MapMarkerProps> = isNode ? ScriptedMarker : BrowserMarker;
export const MapSource: ComponentType<MapSourceProps> = isNode ? ScriptedSource : BrowserSource;
export const MapLayer: ComponentType<MapLayerProps> = isNode ? ScriptedLayer : BrowserLayer;

/** Answers with the uri of a PNG. The sizes are in the screen's own pixels. */
export async function takeMapSnapshot(request: SnapshotRequest): Promise<string> {
  if (isNode) return scriptedSnapshot();
  return (await import("./internal/maps/snapshot")).renderSnapshot(request);
}
