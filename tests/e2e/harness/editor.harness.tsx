// The photo editor by itself, on pictures that are made in the page.
import { createRoot } from "react-dom/client";
import { registerAllBundles } from "../../../src/foundation/i18n/registerAllBundles";
import { setLanguage } from "../../../src/foundation/i18n/translate";
import { ThemeProvider } from "../../../src/foundation/theme";
import { installThemePatches } from "../../../src/foundation/theme/installThemePatches";
import { IDENTITY } from "../../../src/media/editor/document/geometry";
import { PhotoEditor } from "../../../src/media/editor/PhotoEditor";
import type { PhotoEditResult, PhotoEditTarget } from "../../../src/media/editor/photoEdit";
import { drawPlacedText, lineParagraph } from "../../../src/media/editor/text/drawText";
import { ensureFonts } from "../../../src/media/editor/text/fontLoader";
import { TEXT_FONTS } from "../../../src/media/editor/text/fonts";
import { createSurface } from "../../../src/platform/canvas";
import { documentDir, mkdir, writeBytes } from "../../../src/platform/files";
import { loadSansSerif } from "../../../src/platform/sansSerif";
import { useDevicePerformanceStore } from "../../../src/uikit/device/devicePerformance";
import { sampleText } from "../../support/sampleEdits";
import { drawSamplePhoto } from "../../support/samplePhoto";

export { loadCanvasImage, prepareEditSource } from "../../../src/media/editor/editSource";
export { exportEditedPhoto } from "../../../src/media/editor/exportPhoto";
export { readBytes } from "../../../src/platform/files";
export { crowdedDoc } from "../../support/sampleEdits";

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

/** Every font in every style, in Russian and English, each on a line of its own. */
export async function fontSheet(): Promise<string> {
  await Promise.all([loadSansSerif(), ensureFonts(TEXT_FONTS.map(({ id }) => id))]);
  const { ctx } = createSurface(1500, 90 * TEXT_FONTS.length);
  ctx.fillStyle = "#789";
  ctx.fillRect(0, 0, ctx.canvas.width, ctx.canvas.height);
  TEXT_FONTS.forEach(({ id: font }, row) => {
    (["plain", "outline", "plate"] as const).forEach((style, column) => {
      const text = sampleText(
        { font, style, text: "Ёж, привет! Hello", color: "#FFD60A" },
        250 + 500 * column,
        45 + 90 * row,
      );
      drawPlacedText(ctx, { width: 500, height: 500 }, text, IDENTITY);
    });
  });
  return ctx.canvas.toDataURL();
}

/** The inked box of each letter, as the editor draws it. A letter that a font lacks has the box of the fallback's. */
export function letterShapes(font: string, letters: string): string[] {
  const { ctx } = createSurface(1, 1);
  // Painting leaves the paragraph's font on the canvas.
  lineParagraph("", font, { color: "#000000", fontSize: 1000 }).paint(ctx, 0, 0);
  return [...letters].map((letter) => {
    const { width, actualBoundingBoxRight, actualBoundingBoxAscent } = ctx.measureText(letter);
    return [letter, width, actualBoundingBoxRight, actualBoundingBoxAscent].join();
  });
}
