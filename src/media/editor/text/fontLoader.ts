/*
 * Brings the editor's fonts from the server to the canvas and publishes their status in a store. A
 * load looks for the file in the cache folder, downloads it if absent, registers it, and only then
 * reports "ready". `runningLoads` lets simultaneous callers share one load, and failures end as a
 * status and a `false` answer instead of an exception.
 */
import { moveReplacing } from "../../../chatdata/files/mediaDirectory";
import { quietly } from "../../../foundation/async/quietly";
import { registerFont } from "../../../platform/canvas";
import { cacheDir, exists, mkdir, readBytes, unlink } from "../../../platform/files";
import { create } from "../../../platform/store";
import { transfer } from "../../../platform/transfers";
import { useAppConfigStore } from "../../../session/config/appConfigStore";
import { getApiBaseUrl } from "../../../session/transport/endpointStore";
import { fontCacheName, fontFileUrl, photoEditFontsBase, textFont } from "./fonts";

const LOAD_TIMEOUT_MS = 15_000;
const FONTS_DIR = `${cacheDir}/photo-edit-fonts`;

export type FontStatus = "idle" | "loading" | "ready" | "failed";
export type FontStatuses = Record<string, FontStatus>;

export const usePhotoEditFonts = create<{ status: FontStatuses }>()(() => ({ status: {} }));

const runningLoads = new Map<string, Promise<boolean>>();

/**
 * Components can pass the statuses they subscribed to; other callers read the store as it is now.
 * A font without a file is ready from the start.
 */
export function fontStatus(id: string, statuses = usePhotoEditFonts.getState().status): FontStatus {
  return textFont(id).file === null ? "ready" : (statuses[id] ?? "idle");
}

/** Answers whether the font can be drawn, and never rejects. A font that has failed is tried again. */
export function ensureFont(id: string): Promise<boolean> {
  const { file, family } = textFont(id);
  if (file === null || family === null || fontStatus(id) === "ready") return Promise.resolve(true);
  // The entry is removed when the load settles, so that a failed font can be started again.
  const load = runningLoads.get(id) ?? loadFont(id, family, file).finally(() => runningLoads.delete(id));
  runningLoads.set(id, load);
  return load;
}

/** Answers those that could not be loaded. */
export async function ensureFonts(ids: readonly string[]): Promise<string[]> {
  // Loading once per id keeps the answers in step with `distinct`, whose indexes the filter uses.
  const distinct = [...new Set(ids)];
  const loaded = await Promise.all(distinct.map(ensureFont));
  return distinct.filter((_, index) => !loaded[index]);
}

async function loadFont(id: string, family: string, file: string): Promise<boolean> {
  // Merges into the latest state, so that fonts loading side by side keep each other's status.
  const report = (next: FontStatus) =>
    usePhotoEditFonts.setState(({ status }) => ({ status: { ...status, [id]: next } }));
  const path = `${FONTS_DIR}/${fontCacheName(file)}`;
  report("loading");
  try {
    if (!(await exists(path))) await download(file, path);
    // Must precede "ready", since that status makes texts use the family by name and be measured
    // anew.
    await register(family, path);
    report("ready");
    return true;
  } catch (error) {
    console.warn(`[photoEdit] шрифт ${id} не загрузился`, error);
    report("failed");
    return false;
  }
}

async function download(file: string, path: string): Promise<void> {
  const base = photoEditFontsBase(useAppConfigStore.getState().config.photoEditFontsUrl, getApiBaseUrl());
  // Written under another name and moved when complete, because `loadFont` takes any file at
  // `path` for a finished download.
  const toPath = `${path}.part`;
  try {
    await mkdir(FONTS_DIR);
    const url = fontFileUrl(base, file);
    const { status } = await transfer({ method: "GET", url, toPath, timeoutMs: LOAD_TIMEOUT_MS }).done;
    // Without this check the body of an error page would be cached as a font.
    if (status !== 200) throw new Error(`HTTP ${status}`);
    await moveReplacing(toPath, path);
  } catch (error) {
    await quietly(unlink(toPath));
    throw error;
  }
}

async function register(family: string, path: string): Promise<void> {
  const bytes = await readBytes(path);
  try {
    await registerFont(family, bytes);
  } catch (cause) {
    // The next attempt downloads it anew.
    await quietly(unlink(path));
    throw new Error("файл шрифта не разобран", { cause });
  }
}
