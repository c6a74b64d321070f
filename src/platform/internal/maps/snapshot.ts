import type { Map as LibraryMap } from "maplibre-gl";
import { setTimer } from "../../clock";
import { mkdir, writeBytes } from "../../files";
import { PlatformError } from "../../nativeModule";
import { uuid } from "../../random";
import { imagesDir } from "../files/scratch";
import { createMap, onTheMap, withinDetail } from "./library";
import type { SnapshotRequest } from "./records";

/** A server that never answers must not hold up the snapshots that wait behind this one. */
const GIVE_UP_AFTER_MS = 60_000;

const failure = (reason: string) => new PlatformError("MAP_FAILED", reason);

/** A picture with a tile missing would be kept for good, so it counts as a failure. */
function whenDrawn(map: LibraryMap, { center, zoom }: SnapshotRequest): Promise<void> {
  let cancel: (() => void) | undefined;
  let hasStyle = false;
  return new Promise<void>((resolve, reject) => {
    cancel = setTimer(() => reject(failure("the map took too long")), GIVE_UP_AFTER_MS);
    map.on("error", (event) => (!hasStyle || "sourceId" in event) && reject(failure(event.error.message)));
    map.on("webglcontextlost", () => reject(failure("the graphics context was lost")));
    map.on("style.load", () => {
      hasStyle = true;
      map.jumpTo({ center: onTheMap(center), zoom: withinDetail(map, zoom) });
    });
    map.on("idle", () => resolve());
  }).finally(() => cancel?.());
}

async function drawPng(request: SnapshotRequest): Promise<Blob> {
  const pixelRatio = window.devicePixelRatio;
  const container = document.createElement("div");
  const size = `width: ${request.widthPx / pixelRatio}px; height: ${request.heightPx / pixelRatio}px`;
  container.style.cssText = `position: fixed; top: 0; left: 0; visibility: hidden; ${size}`;
  document.body.append(container);
  let map: LibraryMap | undefined;
  try {
    map = createMap({
      container,
      style: request.styleUrl,
      pixelRatio,
      interactive: false,
      fadeDuration: 0,
      canvasContextAttributes: { preserveDrawingBuffer: true },
    });
    await whenDrawn(map, request);
    const canvas = map.getCanvas();
    const png = await new Promise<Blob | null>((resolve) => canvas.toBlob(resolve));
    if (!png) throw failure("the canvas gave no picture");
    return png;
  } finally {
    // A browser has few WebGL contexts, and takes the oldest away from whichever map has it.
    map?.remove();
    container.remove();
  }
}

export async function renderSnapshot(request: SnapshotRequest): Promise<string> {
  const png = await drawPng(request);
  const path = `${imagesDir}/${uuid()}.png`;
  await mkdir(imagesDir);
  await writeBytes(path, new Uint8Array(await png.arrayBuffer()));
  return `file://${path}`;
}
