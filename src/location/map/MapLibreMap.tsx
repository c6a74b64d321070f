/*
 * Wraps the platform's map so that the rest of the app deals in points with lat and lon, and not
 * in the map's own order of coordinates. Camera commands from the handle pass through one
 * function, which holds them back until the map has loaded. Presses and moves come back converted.
 * Markers are placed as children of the map.
 */
import { type ReactNode, type Ref, useImperativeHandle, useRef } from "react";
import { type StyleProp, StyleSheet, View, type ViewStyle } from "../../foundation/trackedToolkit";
import { type MapHandle, MapMarker, type MapPadding, MapView } from "../../platform/maps";
import type { GeoPoint } from "../geoPoint";
import { boxAround, fromLonLat, toLonLat } from "./coordinates";

const MOVE_MS = 400;
const SINGLE_POINT_ZOOM = 15;
const FIT_PADDING = 64;
const START_ZOOM = 14;

export interface GeoMapHandle {
  fitPoints(points: readonly GeoPoint[], padding?: number | MapPadding): void;
  /** Without a zoom, the present one stays. */
  centerOn(point: GeoPoint, zoom?: number): void;
  /**
   * Null means that there is no view yet, or that it gave no usable coordinates.
   */
  getCenter(): Promise<GeoPoint | null>;
}

interface GeoMapProps {
  ref?: Ref<GeoMapHandle>;
  styleUrl: string;
  style?: StyleProp<ViewStyle>;
  initialCenter?: GeoPoint;
  /** It counts only together with a centre. */
  initialZoom?: number;
  onPress?(point: GeoPoint): void;
  /** Only the user's own moves are reported. */
  onRegionChange?(region: { center: GeoPoint; zoom: number }): void;
  children?: ReactNode;
}

type CameraCommand = (view: MapHandle) => void;

function bringIntoView(view: MapHandle, points: readonly GeoPoint[], padding: number | MapPadding): void {
  const [southWest, northEast] = boxAround(points);
  // A single point makes a box without size, from which no sensible zoom follows, so it gets a
  // fixed one. Both corners are then that point.
  if (points.length > 1) {
    view.fitBounds(southWest, northEast, padding, MOVE_MS);
  } else {
    // An even padding would not shift a centred point, so only separate edges are passed on.
    const edges = typeof padding === "number" ? undefined : padding;
    view.setCamera({ center: southWest, zoom: SINGLE_POINT_ZOOM, padding: edges, durationMs: MOVE_MS });
  }
}

export function MapLibreMap({
  ref,
  styleUrl,
  style,
  initialCenter,
  initialZoom = START_ZOOM,
  onPress,
  onRegionChange,
  children,
}: GeoMapProps) {
  const view = useRef<MapHandle>(null);
  // Until the map has loaded, the latest command waits here; the earlier ones would only be undone by it.
  const camera = useRef<{ isLoaded: boolean; waiting?: CameraCommand }>({ isLoaded: false });

  // Before loading, a command replaces the one that waits. After loading it runs at once, or is
  // dropped if the view is gone.
  function run(command: CameraCommand): void {
    if (!camera.current.isLoaded) camera.current.waiting = command;
    else if (view.current) command(view.current);
  }

  function onFinishLoading(): void {
    const { waiting } = camera.current;
    // The flag must be set before the waiting command runs, or run would only put it back to wait.
    // The new object also forgets that command.
    camera.current = { isLoaded: true };
    if (waiting) run(waiting);
  }

  useImperativeHandle(ref, () => ({
    fitPoints(points, padding = FIT_PADDING) {
      // The box around no points would have infinite corners, so an empty list leaves the camera
      // alone.
      if (points.length > 0) run((map) => bringIntoView(map, points, padding));
    },
    centerOn: (point, zoom) =>
      run((map) => map.setCamera({ center: toLonLat(point), zoom, durationMs: MOVE_MS })),
    getCenter: async () => fromLonLat(await view.current?.getCenter()) ?? null,
  }));

  return (
    <MapView
      ref={view}
      styleUrl={styleUrl}
      style={[StyleSheet.absoluteFill, style]}
      initialCamera={initialCenter && { center: toLonLat(initialCenter), zoom: initialZoom }}
      onFinishLoading={onFinishLoading}
      onPress={({ coordinates }) => {
        const point = fromLonLat(coordinates);
        if (point) onPress?.(point);
      }}
      onRegionChange={({ center: coordinates, zoom = 0, userInteraction }) => {
        // Moves made by the camera commands arrive here too and are held back by the
        // userInteraction check.
        const center = fromLonLat(coordinates);
        if (center && userInteraction) onRegionChange?.({ center, zoom });
      }}
    >
      {children}
    </MapView>
  );
}

interface GeoMarkerProps {
  point: GeoPoint;
  /** This spot of the marker stands on the point, in fractions of its size. */
  anchor?: { x: number; y: number };
  children: ReactNode;
}

/**
 * By default the middle of the marker stands on the point. A pin with its tip at the middle of its
 * bottom edge needs { x: 0.5, y: 1 }.
 */
export function MapLibreMarker({ point, anchor = { x: 0.5, y: 0.5 }, children }: GeoMarkerProps) {
  return (
    <MapMarker coordinates={toLonLat(point)} anchor={anchor}>
      <View collapsable={false} style={{ alignItems: "center" }}>
        {children}
      </View>
    </MapMarker>
  );
}
