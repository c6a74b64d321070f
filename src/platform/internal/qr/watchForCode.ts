import jsQR from "jsqr";
import { setTimer } from "../../clock";

/** A code that fills a third of the picture still has four pixels to a module. More would only cost time. */
const MAX_PICTURE_SIDE = 960;
/** Reading holds the page's thread, so the page gets this long between two pictures. */
const PAUSE_MS = 80;

/** Reads the camera's pictures until one holds a code, or until it is stopped. */
export function watchForCode(view: HTMLVideoElement, onCode: (text: string) => void): () => void {
  const canvas = new OffscreenCanvas(1, 1);
  const ctx = canvas.getContext("2d", { alpha: false, willReadFrequently: true });

  function read(): string | undefined {
    if (!ctx || view.readyState < view.HAVE_CURRENT_DATA || view.videoWidth === 0) return undefined;
    const scale = Math.min(1, MAX_PICTURE_SIDE / Math.max(view.videoWidth, view.videoHeight));
    canvas.width = Math.round(view.videoWidth * scale);
    canvas.height = Math.round(view.videoHeight * scale);
    ctx.drawImage(view, 0, 0, canvas.width, canvas.height);
    const { data, width, height } = ctx.getImageData(0, 0, canvas.width, canvas.height);
    return jsQR(data, width, height, { inversionAttempts: "dontInvert" })?.data;
  }

  function look(): void {
    // The next look is set first, so that a picture on which the reader trips does not end the scan.
    cancel = setTimer(look, PAUSE_MS);
    const text = read();
    cancel();
    if (text) onCode(text);
    else cancel = setTimer(look, PAUSE_MS);
  }

  let cancel = setTimer(look, 0);
  return () => cancel();
}
