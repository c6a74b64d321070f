import { Map as LibraryMap, type MapOptions, prewarm, setWorkerUrl } from "maplibre-gl";
import workerUrl from "maplibre-gl/dist/maplibre-gl-worker.mjs?worker&url";
import type { LonLat } from "./records";
import { headersFor } from "./requestHeaders";

/** The flat map ends at 85.05°. A place beyond stands this close to its edge, where a camera can still centre on it. */
const MAX_LATITUDE = 84.9;

export const onTheMap = ([lon, lat]: LonLat): LonLat => [
  lon,
  Math.max(-MAX_LATITUDE, Math.min(MAX_LATITUDE, lat)),
];

/** Throws where there is no WebGL. */
export function createMap(options: MapOptions): LibraryMap {
  setWorkerUrl(workerUrl);
  // The workers would otherwise end with each map and start again for the next.
  prewarm();
  return new LibraryMap({
    attributionControl: false,
    transformRequest: (url) => ({ url, headers: headersFor(url) }),
    ...options,
  });
}

/** A style whose data are coarse names the deepest zoom at which it still shows something. */
export function withinDetail(map: LibraryMap, zoom: number): number {
  const detailZoom: unknown = Reflect.get(Object(map.getStyle()?.metadata), "detailZoom");
  return typeof detailZoom === "number" ? Math.min(zoom, detailZoom) : zoom;
}
