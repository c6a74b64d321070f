// The photo editor by itself, on pictures that are made in the page.
import { createRoot } from "react-dom/client";
import { registerAllBundles } from "../../../src/foundation/i18n/registerAllBundles";
import { setLanguage } from "../../../src/foundation/i18n/translate";
import { ThemeProvider } from "../../../src/foundation/theme";
import { installThemePatches } from "../../../src/foundation/theme/installThemePatches";
import { PhotoEditor } from "../../../src/media/editor/PhotoEditor";
import type { PhotoEditResult, PhotoEditTarget } from "../../../src/media/editor/photoEdit";
import { createSurface } from "../../../src/platform/canvas";
import { cacheDir, documentDir, exists, list, mkdir, writeBytes } from "../../../src/platform/files";
import { useDevicePerformanceStore } from "../../../src/uikit/device/devicePerformance";
import { drawSamplePhoto } from "../../support/samplePhoto";

export { createDoc } from "../../../src/media/editor/document/editDoc";
export { loadCanvasImage, prepareEditSource } from "../../../src/media/editor/editSource";
export { exportEditedPhoto } from "../../../src/media/editor/exportPhoto";
export { ensureFonts } from "../../../src/media/editor/text/fontLoader";
export { TEXT_FONTS } from "../../../src/media/editor/text/fonts";
export { readBytes } from "../../../src/platform/files";
export { loadSansSerif } from "../../../src/platform/sansSerif";
export { crowdedDoc, sampleText } from "../../support/sampleEdits";

registerAllBundles();
setLanguage("en");
installThemePatches();
// Whatever the machine, there is room for the fullest document that is measured.
useDevicePerformanceStore.setState({ override: "high" });
const root = createRoot(document.querySelector("#root") ?? document.body);

export const results: (PhotoEditResult | "cancelled")[] = [];

export function open(target: PhotoEditTarget | null): void {
  function leave(result: PhotoEditResult | "cancelled") {
    results.push(result);
    open(null);
  }
  root.render(
    <ThemeProvider>
      {target && <PhotoEditor target={target} onDone={leave} onCancel={() => leave("cancelled")} />}
    </ThemeProvider>,
  );
}

/** Answers the path, which lies outside the cache. */
export async function storeFile(bytes: ArrayLike<number>): Promise<string> {
  const path = `${documentDir}/${crypto.randomUUID()}`;
  await mkdir(documentDir);
  await writeBytes(path, Uint8Array.from(bytes));
  return path;
}

export async function storePhoto(width: number, height: number): Promise<string> {
  const surface = createSurface(width, height);
  drawSamplePhoto(surface.ctx, width, height);
  return storeFile(await surface.jpeg(90).finally(surface.release));
}

export async function cachedFiles(folder = cacheDir): Promise<string[]> {
  const entries = (await exists(folder)) ? await list(folder) : [];
  return (await Promise.all(entries.map(({ isDir, path }) => (isDir ? cachedFiles(path) : [path])))).flat();
}
