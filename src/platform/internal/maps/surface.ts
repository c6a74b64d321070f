import "maplibre-gl/dist/maplibre-gl.css";
import "./surface.css";
import { AttributionControl, type Map as LibraryMap, type LngLat, Marker } from "maplibre-gl";
import { texts } from "../texts";
import { createMap, onTheMap, withinDetail } from "./library";
import { createOverlays } from "./overlays";
import type { Camera, LonLat, MapEvents, MapHandle } from "./records";
import { headerChanges } from "./requestHeaders";

/** A fit goes no deeper than a few streets. Places that it could not tell apart there are shown as one. */
const MAX_FIT_ZOOM = 16;

/** It stands in for a style that cannot be had, so that the camera, the markers and the layers still work. */
const NO_STYLE = { version: 8 as const, sources: {}, layers: [] };

export type MapSurface = ReturnType<typeof openSurface>;

/** A map that has been dragged round the world counts on beyond 180°. */
const lonLatOf = (place: LngLat): LonLat => place.wrap().toArray();

function cameraOf(map: LibraryMap): MapHandle {
  const setCamera: MapHandle["setCamera"] = ({ center, zoom, padding, durationMs }) => {
    const { top = 0, right = 0, bottom = 0, left = 0 } = padding ?? {};
    map.easeTo({
      center: onTheMap(center),
      zoom: zoom === undefined ? map.getZoom() : withinDetail(map, zoom),
      // The library's own padding would stay with the map, and shift every later move.
      offset: [(left - right) / 2, (top - bottom) / 2],
      duration: durationMs,
    });
  };
  return {
    setCamera,
    fitBounds(southWest, northEast, padding, durationMs) {
      const bounds: [LonLat, LonLat] = [onTheMap(southWest), onTheMap(northEast)];
      const zoom = map.cameraForBounds(bounds, { padding })?.zoom;
      if (zoom !== undefined && zoom <= MAX_FIT_ZOOM + 1) {
        map.fitBounds(bounds, { padding, maxZoom: MAX_FIT_ZOOM, linear: true, duration: durationMs });
        return;
      }
      const center: LonLat = [(southWest[0] + northEast[0]) / 2, (southWest[1] + northEast[1]) / 2];
      const edges = typeof padding === "number" ? undefined : padding;
      setCamera({ center, zoom: zoom && MAX_FIT_ZOOM, padding: edges, durationMs });
    },
    getCenter: async () => lonLatOf(map.getCenter()),
  };
}

function reportMoves(map: LibraryMap, events: () => MapEvents): void {
  let isByUser = false;
  map.on("move", ({ originalEvent }) => {
    // The library names no event for a single notch of the wheel.
    isByUser ||= originalEvent !== undefined || map.scrollZoom.isZooming();
  });
  map.on("moveend", ({ originalEvent }) => {
    const userInteraction = isByUser || originalEvent !== undefined;
    isByUser = false;
    events().onRegionChange?.({ center: lonLatOf(map.getCenter()), zoom: map.getZoom(), userInteraction });
  });
}

/** This is one map on the screen. It throws where there is no WebGL. */
export function openSurface(
  container: HTMLElement,
  styleUrl: string,
  start: Camera | undefined,
  events: () => MapEvents,
) {
  const map = createMap({
    container,
    center: start && onTheMap(start.center),
    locale: { "Map.Title": texts().map },
    dragRotate: false,
    touchPitch: false,
    maxPitch: 0,
  });
  map.touchZoomRotate.disableRotation();
  map.keyboard.disableRotation();
  // The screens lay their cards along the bottom edge.
  map.addControl(new AttributionControl({ compact: false }), "top-right");

  const overlays = createOverlays(map);
  let style = { url: "", state: "missing" };
  let hasStarted = false;
  let wasBlank = false;

  function loadStyle(url: string): void {
    overlays.suspend();
    style = { url, state: url ? "loading" : "missing" };
    map.setStyle(url || NO_STYLE, { diff: false });
  }

  map.on("style.load", () => {
    if (style.state === "loading") style.state = "shown";
    overlays.resume();
    // The camera was set while no style said how deep it may go.
    if (wasBlank) map.setZoom(withinDetail(map, map.getZoom()));
    wasBlank = style.state === "missing";
    if (hasStarted) return;
    hasStarted = true;
    if (start) map.jumpTo({ center: onTheMap(start.center), zoom: withinDetail(map, start.zoom) });
    events().onFinishLoading?.();
  });
  map.on("error", ({ error }) => {
    console.warn("[map] a part of the map is missing:", error.message);
    if (style.state !== "loading") return;
    style.state = "missing";
    map.setStyle(NO_STYLE, { diff: false });
  });
  map.on("click", (event) => {
    overlays.press(event);
    events().onPress?.({ coordinates: lonLatOf(event.lngLat) });
  });
  map.on("dataloading", () => container.setAttribute("aria-busy", "true"));
  map.on("movestart", () => container.setAttribute("aria-busy", "true"));
  map.on("idle", () => container.setAttribute("aria-busy", "false"));
  reportMoves(map, events);

  // A style that was refused may only have lacked its token, or the network.
  const retry = () => style.state === "missing" && loadStyle(style.url);
  const retries = headerChanges.add(retry);
  window.addEventListener("online", retry);
  loadStyle(styleUrl);

  return {
    camera: cameraOf(map),
    overlays,
    showStyle(url: string): void {
      if (url !== style.url) loadStyle(url);
    },
    addMarker(element: HTMLElement, place: LonLat) {
      const marker = new Marker({ element, anchor: "top-left" }).setLngLat(onTheMap(place)).addTo(map);
      return () => void marker.remove();
    },
    close(): void {
      retries.remove();
      window.removeEventListener("online", retry);
      overlays.suspend();
      map.remove();
    },
  };
}
