/*
 * Loads the map code when the component mounts, opens a surface in its container and shares that
 * with the children through `MapContext`. Until then the children render with an empty state. If
 * loading or opening fails, a message takes the map's place and `blankAt` tells markers where the
 * middle is.
 */
import { createContext, useEffect, useImperativeHandle, useLayoutEffect, useRef, useState } from "react";
import { StyleSheet, View } from "react-native-web";
import { texts } from "../texts";
import type { LonLat, MapViewProps } from "./records";
import type { MapSurface } from "./surface";

interface MapState {
  surface?: MapSurface;
  isMissing?: boolean;
  /** The middle of a view without a map stands for the starting place. */
  blankAt?: LonLat;
}

export const MapContext = createContext<MapState>({});

export function BrowserMap(props: MapViewProps) {
  const { ref, styleUrl, style, children } = props;
  const container = useRef<HTMLDivElement>(null);
  // The surface outlives many renders, so it reads the props through this ref instead of keeping
  // those of the first.
  const latest = useRef(props);
  const [state, setState] = useState<MapState>({});
  const { surface } = state;

  useLayoutEffect(() => {
    latest.current = props;
  });

  useEffect(() => {
    const start = latest.current.initialCamera;
    let isGone = false;
    let opened: MapSurface | undefined;
    import("./surface")
      .then(({ openSurface }) => {
        // The view may have been unmounted while the import was under way, and a surface opened
        // now would never be closed.
        if (isGone || !container.current) return;
        opened = openSurface(container.current, latest.current.styleUrl, start, () => latest.current);
        setState({ surface: opened });
      })
      .catch((error) => {
        console.warn("[map] the map cannot be drawn:", error);
        container.current?.removeAttribute("aria-busy");
        setState({ isMissing: true, blankAt: start?.center });
      });
    // Covers both cases: a surface still loading is never opened, and one already open is closed.
    return () => {
      isGone = true;
      opened?.close();
    };
  }, []);

  // Runs once the surface is there and again at each change of style, without opening the map
  // anew.
  useEffect(() => surface?.showStyle(styleUrl), [surface, styleUrl]);

  useImperativeHandle(
    ref,
    () => ({
      // Moves asked for before the surface is open are dropped, not kept for later, and
      // `getCenter` then gives null.
      setCamera: (move) => surface?.camera.setCamera(move),
      fitBounds: (...fit) => surface?.camera.fitBounds(...fit),
      getCenter: async () => surface?.camera.getCenter() ?? null,
    }),
    [surface],
  );

  return (
    <View style={[styles.frame, style]}>
      <div ref={container} data-testid="map" aria-busy style={{ position: "absolute", inset: 0 }} />
      {state.isMissing && <p className="map-missing">{texts().mapMissing}</p>}
      <MapContext value={state}>{children}</MapContext>
    </View>
  );
}

const styles = StyleSheet.create({ frame: { overflow: "hidden" } });
