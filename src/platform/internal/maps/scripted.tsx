/*
 * Stands in for the map components with plain views and one shared record. Mounted maps list
 * themselves in it, camera calls are appended to its commands in the order they come, and the
 * snapshot is read back from it. The record is module-wide, so commands and the snapshot last
 * beyond the map that was shown.
 */
import { useEffect, useImperativeHandle, useRef } from "react";
import { View } from "react-native-web";
import { PlatformError } from "../../nativeModule";
import type {
  CameraMove,
  LonLat,
  MapLayerProps,
  MapMarkerProps,
  MapPadding,
  MapSourceProps,
  MapViewProps,
} from "./records";

type MapCommand =
  | ({ kind: "setCamera" } & CameraMove)
  | { kind: "fitBounds"; southWest: LonLat; northEast: LonLat; padding: number | MapPadding };

/** In Node nothing is drawn, and the maps only note what they are told. */
export const scriptedMaps: {
  shown: { current: MapViewProps }[];
  commands: MapCommand[];
  snapshot: string | null;
} = { shown: [], commands: [], snapshot: null };

export function ScriptedMap(props: MapViewProps) {
  // The ref object is registered once, on mounting, and refilled on each render, so a reader of
  // shown finds the newest props and callbacks. Its identity is also how unmounting finds the
  // entry to take out.
  const latest = useRef(props);
  latest.current = props;
  useEffect(() => {
    scriptedMaps.shown.push(latest);
    return () => void scriptedMaps.shown.splice(scriptedMaps.shown.indexOf(latest), 1);
  }, []);
  useImperativeHandle(props.ref, () => ({
    setCamera: (move) => void scriptedMaps.commands.push({ kind: "setCamera", ...move }),
    fitBounds: (southWest, northEast, padding) =>
      void scriptedMaps.commands.push({ kind: "fitBounds", southWest, northEast, padding }),
    // Recorded moves do not change this answer; it stays the initial centre, or null without one.
    getCenter: async () => props.initialCamera?.center ?? null,
  }));
  return (
    <View testID="map" style={props.style}>
      {props.children}
    </View>
  );
}

export const ScriptedMarker = ({ children }: MapMarkerProps) => <View testID="map-marker">{children}</View>;

export const ScriptedSource = ({ id, children }: MapSourceProps) => <View testID={id}>{children}</View>;

export const ScriptedLayer = ({ layer }: MapLayerProps) => <View testID={layer.id} />;

export function scriptedSnapshot(): string {
  if (scriptedMaps.snapshot === null) throw new PlatformError("MAP_FAILED", "no snapshot was prepared");
  return scriptedMaps.snapshot;
}
