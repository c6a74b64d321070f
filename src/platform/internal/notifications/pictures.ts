import { readBytes } from "../../files";

/** No system draws a notification's picture larger, and an address may not be of any length. */
const PICTURE_SIDE_PX = 720;
const ICON_SIDE_PX = 192;

function canvasOf(width: number, height: number): HTMLCanvasElement {
  return Object.assign(document.createElement("canvas"), { width, height });
}

function drawPicture(image: ImageBitmap): string {
  const scale = Math.min(1, PICTURE_SIDE_PX / Math.max(image.width, image.height));
  const canvas = canvasOf(Math.ceil(image.width * scale), Math.ceil(image.height * scale));
  canvas.getContext("2d")?.drawImage(image, 0, 0, canvas.width, canvas.height);
  return canvas.toDataURL("image/jpeg");
}

function drawCircle(image: ImageBitmap): string {
  const canvas = canvasOf(ICON_SIDE_PX, ICON_SIDE_PX);
  const context = canvas.getContext("2d");
  const radius = ICON_SIDE_PX / 2;
  context?.arc(radius, radius, radius, 0, 2 * Math.PI);
  context?.clip();
  context?.drawImage(image, 0, 0, ICON_SIDE_PX, ICON_SIDE_PX);
  return canvas.toDataURL("image/png");
}

/**
 * The browser cannot load a file of the app, so it gets the picture as a data address.
 * A picture that cannot be read is left out: the notification matters more.
 */
export async function pictureAddress(
  source: string | undefined,
  isRound = false,
): Promise<string | undefined> {
  if (!source || /^https?:/.test(source)) return source;
  try {
    const image = await createImageBitmap(new Blob([await readBytes(source)]));
    const address = isRound ? drawCircle(image) : drawPicture(image);
    image.close();
    return address;
  } catch (error) {
    console.warn("[notifications] a picture is left out:", error);
    return undefined;
  }
}
