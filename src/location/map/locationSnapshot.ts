import { moveReplacing } from "../../chatdata/files/mediaDirectory";
import { cacheDir, exists, mkdir } from "../../platform/files";
import type { GeoPoint } from "../geoPoint";
import { mapProvider } from "./mapProvider";

const SNAPSHOT_DIR = `${cacheDir}/locsnap`;
const SNAPSHOT_ZOOM = 15;
const MAX_RENDERS_AT_ONCE = 2;

/** These are the paths at which a picture is known to lie. */
const finished = new Set<string>();
const underWay = new Map<string, Promise<string | null>>();

const waiting: (() => void)[] = [];
let running = 0;

/** This is djb2, in base 36. */
export function shortHash(text: string): string {
  let hash = 5381;
  for (let unit = 0; unit < text.length; unit++) hash = (hash * 33 + text.charCodeAt(unit)) >>> 0;
  return hash.toString(36);
}

/** The key holds a message id, which its sender chose. */
const fileFor = (key: string, styleUrl: string) =>
  `${SNAPSHOT_DIR}/${key.replace(/[^\w-]/g, "_")}-${shortHash(styleUrl)}.png`;

/** A job that ends hands its place straight to the next, so that no newcomer slips in between. */
async function limited<T>(job: () => Promise<T>): Promise<T> {
  if (running < MAX_RENDERS_AT_ONCE) running++;
  else await new Promise<void>((resolve) => waiting.push(resolve));
  try {
    return await job();
  } finally {
    const next = waiting.shift();
    if (next) next();
    else running--;
  }
}

async function rememberIfThere(path: string): Promise<string | null> {
  if (!(await exists(path))) return null;
  finished.add(path);
  return `file://${path}`;
}

async function produce(path: string, render: () => Promise<string | null>): Promise<string | null> {
  const earlier = await rememberIfThere(path);
  if (earlier) return earlier;
  const rendered = await render();
  if (!rendered) return null;
  await mkdir(SNAPSHOT_DIR);
  await moveReplacing(rendered.replace(/^file:\/\//, ""), path).catch((error) =>
    console.warn("[map] снимок карты не сохранён:", error),
  );
  return (await rememberIfThere(path)) ?? rendered;
}

/** Never looks at the disk, so a bubble can ask for its first frame. */
export function cachedLocationSnapshot(key: string, styleUrl: string): string | null {
  const path = fileFor(key, styleUrl);
  return finished.has(path) ? `file://${path}` : null;
}

/** Answers with the picture of a place, which is made once for each key and style. */
export function locationSnapshot(
  key: string,
  styleUrl: string,
  center: GeoPoint,
  widthPx: number,
  heightPx: number,
): Promise<string | null> {
  const cached = cachedLocationSnapshot(key, styleUrl);
  if (cached) return Promise.resolve(cached);

  const path = fileFor(key, styleUrl);
  const render = () =>
    mapProvider().snapshotMap({ styleUrl, center, zoom: SNAPSHOT_ZOOM, widthPx, heightPx });
  const job = underWay.get(path) ?? limited(() => produce(path, render)).finally(() => underWay.delete(path));
  underWay.set(path, job);
  return job;
}
