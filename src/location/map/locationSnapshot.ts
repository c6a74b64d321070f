import { moveReplacing } from "../../chatdata/files/mediaDirectory";
import { safeName } from "../../chatdata/files/safeName";
import type { MessageRef } from "../../chatdata/model/message";
import { cacheDir, exists, mkdir, unlink } from "../../platform/files";
import type { GeoPoint } from "../geoPoint";
import { mapProvider } from "./mapProvider";

const SNAPSHOT_DIR = `${cacheDir}/locsnap`;
const SNAPSHOT_ZOOM = 15;
const MAX_RENDERS_AT_ONCE = 2;

/** A sender chooses the id of a message, so the id alone does not tell two messages apart. */
export interface SnapshotKey extends MessageRef {
  conversationId: string;
  isDark: boolean;
}

/** These are the paths at which a picture is known to lie. */
const finished = new Set<string>();
/** A job that is taken out of here before its end is no longer wanted. */
const underWay = new Map<string, Promise<string | null>>();

const waiting: (() => void)[] = [];
let running = 0;

/** This is djb2, in base 36. */
export function shortHash(text: string): string {
  let hash = 5381;
  for (let unit = 0; unit < text.length; unit++) hash = (hash * 33 + text.charCodeAt(unit)) >>> 0;
  return hash.toString(36);
}

/** A conversation has a folder, and so has each of its messages, so that their pictures can go with them. */
function folderOf(conversationId: string, message?: MessageRef): string {
  const names = message ? [conversationId, message.senderId, message.msgId] : [conversationId];
  return [SNAPSHOT_DIR, ...names.map(safeName)].join("/");
}

const fileFor = (key: SnapshotKey, styleUrl: string) =>
  `${folderOf(key.conversationId, key)}/${key.isDark ? "d" : "l"}-${shortHash(styleUrl)}.png`;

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

async function removeIfThere(path: string): Promise<void> {
  if (await exists(path)) await unlink(path);
}

/** Answers with the path of the picture, which is another than the given one when it could not be put there. */
async function produce(path: string, render: () => Promise<string | null>): Promise<string | undefined> {
  if (await exists(path)) return path;
  const rendered = (await render())?.replace(/^file:\/\//, "");
  if (!rendered) return undefined;
  await mkdir(path.slice(0, path.lastIndexOf("/")));
  await moveReplacing(rendered, path).catch((error) =>
    console.warn("[map] снимок карты не сохранён:", error),
  );
  return (await exists(path)) ? path : rendered;
}

function startJob(path: string, render: () => Promise<string | null>): Promise<string | null> {
  const isWanted = () => underWay.get(path) === job;
  const job: Promise<string | null> = limited(async () => {
    const made = await produce(path, async () => (isWanted() ? render() : null));
    if (!made) return null;
    if (!isWanted()) return removeIfThere(made).then(() => null);
    if (made === path) finished.add(path);
    return `file://${made}`;
  }).finally(() => isWanted() && underWay.delete(path));
  underWay.set(path, job);
  return job;
}

/** Never looks at the disk, so a bubble can ask for its first frame. */
export function cachedLocationSnapshot(key: SnapshotKey, styleUrl: string): string | null {
  const path = fileFor(key, styleUrl);
  return finished.has(path) ? `file://${path}` : null;
}

/** Answers with the picture of a place, which is made once for each key and style. */
export function locationSnapshot(
  key: SnapshotKey,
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
  return underWay.get(path) ?? startJob(path, render);
}

function removeFolder(folder: string): Promise<void> {
  for (const table of [finished, underWay]) {
    for (const path of table.keys()) if (path.startsWith(`${folder}/`)) table.delete(path);
  }
  return removeIfThere(folder);
}

/** A picture shows where somebody was, so it must not outlive its message. Without one, the whole conversation's go. */
export const removeLocationSnapshots = (conversationId: string, message?: MessageRef) =>
  removeFolder(folderOf(conversationId, message));

export const clearLocationSnapshots = () => removeFolder(SNAPSHOT_DIR);
