import { createCanvas, loadImage } from "@napi-rs/canvas";
import type { JSHandle, Locator, Page } from "@playwright/test";
import type { Point, Rect } from "../../../src/media/editor/document/geometry";
import { drawSamplePhoto } from "../../support/samplePhoto";
import { expect, openHarness } from "../fixture";
import type * as EditorHarness from "../harness/editor.harness";
import type { DeviceFile } from "./media";
import { type Pixels, pixelsOf } from "./pixels";

export type EditorApp = JSHandle<typeof EditorHarness>;

export const editor = (page: Page) => page.getByTestId("photo-editor");
export const stage = (page: Page) => page.getByTestId(/^(crop|text|draw)-stage$/);
export const captionField = (page: Page) => editor(page).getByRole("textbox");

/** The last of its name, which for "Done" is the one of the caption that is being typed. */
export const control = (page: Page, name: string) =>
  editor(page).getByRole("button", { name, exact: true }).last();

export async function press(page: Page, ...names: string[]): Promise<void> {
  for (const name of names) await control(page, name).tap();
}

export const openEditorHarness = (page: Page): Promise<EditorApp> => openHarness(page, "editor");

/** Waits until the photo is drawn, and the window no longer fades in. */
export async function photoShown(page: Page): Promise<void> {
  await expect(page.getByTestId("photo-sheet")).toBeVisible({ timeout: 60_000 });
  await editor(page).evaluate(() =>
    Promise.allSettled(
      document
        .getAnimations()
        .filter(({ effect }) => effect?.getTiming().iterations === 1)
        .map(({ finished }) => finished),
    ),
  );
}

export async function openTab(page: Page, name: "Crop" | "Text" | "Draw"): Promise<void> {
  await page.getByRole("tab", { name, exact: true }).tap();
  await expect(page.getByTestId(`${name.toLowerCase()}-stage`).getByTestId("photo-sheet")).toBeVisible();
}

/** Where the photo is on the screen, found by its pixels, as a user finds it. */
export function photoRect(page: Page): Promise<Rect> {
  return page
    .getByTestId("photo-sheet")
    .locator("canvas")
    .evaluate((canvas: HTMLCanvasElement) => {
      // Reading the editor's own canvas often would make the browser treat it differently.
      const copy = new OffscreenCanvas(canvas.width, canvas.height).getContext("2d")!;
      copy.drawImage(canvas, 0, 0);
      const { data, width, height } = copy.getImageData(0, 0, canvas.width, canvas.height);
      const isPhoto = (x: number, y: number) => data[4 * (y * width + x) + 3]! > 127;
      const across = Array.from({ length: width }, (_, x) => isPhoto(x, height >> 1));
      const down = Array.from({ length: height }, (_, y) => isPhoto(width >> 1, y));
      const box = canvas.getBoundingClientRect();
      const points = box.width / width;
      const [x, y] = [box.x + across.indexOf(true) * points, box.y + down.indexOf(true) * points];
      return { x, y, w: across.filter(Boolean).length * points, h: down.filter(Boolean).length * points };
    });
}

/** Names points by shares of the rectangle's sides. */
export function placesIn({ x, y, w, h }: Rect) {
  return (across: number, down: number): Point => ({ x: x + across * w, y: y + down * h });
}

export async function placesOn(target: Locator) {
  const { x, y, width, height } = (await target.boundingBox())!;
  return placesIn({ x, y, w: width, h: height });
}

/** Presses the toolbar's controls while the text is being typed. Leaves the caption selected. */
export async function writeCaption(
  page: Page,
  at: Point,
  text: string,
  ...controls: string[]
): Promise<void> {
  await page.touchscreen.tap(at.x, at.y);
  await expect(captionField(page)).toBeFocused();
  await press(page, ...controls);
  await expect(captionField(page)).toBeFocused();
  await page.keyboard.insertText(text);
  await press(page, "Done");
  await expect(captionField(page)).toBeHidden();
}

export function photoOfFinePrint(width: number, height: number): DeviceFile {
  const canvas = createCanvas(width, height);
  drawSamplePhoto(canvas.getContext("2d") as unknown as CanvasRenderingContext2D, width, height);
  return { name: "page.jpg", mimeType: "image/jpeg", buffer: canvas.toBuffer("image/jpeg") };
}

/** What the user sees of the photo. */
export async function photoOnScreen(page: Page): Promise<Pixels> {
  const { x, y, w, h } = await photoRect(page);
  // A screenshot is cut at whole points, and the photo's edges are not.
  const screen = await loadImage(await page.screenshot());
  const ratio = screen.width / page.viewportSize()!.width;
  const photo = createCanvas(Math.round(w * ratio), Math.round(h * ratio));
  photo.getContext("2d").drawImage(screen, -Math.round(x * ratio), -Math.round(y * ratio));
  return pixelsOf(photo.toBuffer("image/png"));
}
