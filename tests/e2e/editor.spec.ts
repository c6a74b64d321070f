/*
 * Drives the photo editor in a browser, once inside a chat between two phones and otherwise
 * through a harness that opens a picture directly, and judges the outcome by pixels and by the
 * exported document. Places are given as fractions of the photo, so a test measures the photo's
 * rectangle again after a step that can move it. In the harness, a picture goes in through
 * openPicture and comes back through save, which pairs the document with the exported file. Edits
 * and undo history build up within a test, so the order of gestures matters.
 */
import { writeFile } from "node:fs/promises";
import { createCanvas } from "@napi-rs/canvas";
import type { Page } from "@playwright/test";
import type { Point } from "../../src/media/editor/document/geometry";
import { TEXT_FONTS } from "../../src/media/editor/text/fonts";
import { SECRET_COLOR } from "../support/samplePhoto";
import { expect, test } from "./fixture";
import { button } from "./steps/account";
import {
  captionField,
  control,
  type EditorApp,
  editor,
  openEditorHarness,
  openTab,
  photoOfFinePrint,
  photoOnScreen,
  photoRect,
  photoShown,
  placesIn,
  placesOn,
  press,
  writeCaption,
} from "./steps/editor";
import { swipe, touch, twist, way } from "./steps/fingers";
import { aPhoto, pickFromGallery, sendAttachments, shownPictures, twoInChat } from "./steps/media";
import { filesOnPhone, mediaOnPhone, readOnPhone } from "./steps/phoneFiles";
import { cellDistances, colorDistance, pixelsOf } from "./steps/pixels";
import { composer } from "./steps/thread";

/**
 * The ink a stroke has when the test has picked no colour. A distance below 10 counts as this red.
 */
const PEN_RED = [255, 69, 58];
/** The print stands out by more than the first figure; under a blur no more than the second is left. */
const READABLE = 80;
const UNREADABLE = 10;
/** Of 255, in a cell of the grid. Any one stroke changes some cell by more, an edge that is a pixel off by less. */
const VISIBLE_CHANGE = 30;

const slider = (page: Page, name: string) => page.getByRole("slider", { name, exact: true });

test("an edited photo arrives as it was on the screen", async ({ page: annas, newPhone, backend }) => {
  // Eight minutes, since the test takes two phones through a chat, two rounds of editing and a
  // delivery.
  test.setTimeout(480_000);
  const boriss = await newPhone();
  await twoInChat(annas, boriss, backend);
  await pickFromGallery(annas, [photoOfFinePrint(2400, 1800)]);
  await button(annas, "Edit photo").tap();
  await photoShown(annas);
  const seen = () => photoOnScreen(annas);
  // Polls until the largest cell distance from the earlier picture is above VISIBLE_CHANGE or,
  // with hasChanged false, until it no longer is. One changed cell is enough, so a thin stroke
  // counts. With false it passes at the first match, so call it only after the step that has to
  // restore the picture.
  const expectChanged = (from: Awaited<ReturnType<typeof seen>>, hasChanged = true) =>
    expect
      .poll(async () => Math.max(...cellDistances(from, await seen(), 24)) > VISIBLE_CHANGE)
      .toBe(hasChanged);

  await test.step("crop, tilt, turn and mirror", async () => {
    // The colour has to be in the photo at the start, or its absence from the received file would
    // prove nothing.
    expect((await seen()).holds(SECRET_COLOR, 60)).toBe(true);
    const at = placesIn(await photoRect(annas));
    await swipe(annas, at(0, 0), at(0.25, 0.1));
    const dial = await placesOn(slider(annas, "Straighten"));
    // Dragging the dial to the left raises the value: 0.06 of its width ends at 4.
    await swipe(annas, dial(0.5, 0.6), dial(0.44, 0.6));
    await expect(slider(annas, "Straighten")).toHaveAttribute("aria-valuenow", "4");
    await press(annas, "Rotate 90°", "Flip");
  });

  await openTab(annas, "Draw");
  // Cropping and changing tabs can move and resize the photo, so its places are measured afresh
  // here, and again on the Text tab and after the edit is reopened.
  let at = placesIn(await photoRect(annas));
  await test.step("draw with every brush, and erase", async () => {
    // The four strokes lie at heights 0.06, 0.16, 0.26 and 0.36, so the eraser's pull at x 0.3
    // from 0.02 down to 0.4 crosses each of them.
    for (const [row, tool] of ["Pen", "Arrow", "Marker", "Neon"].entries()) {
      const before = await seen();
      await press(annas, tool);
      await swipe(annas, at(0.1, 0.06 + row * 0.1), at(0.7, 0.06 + row * 0.1));
      await expectChanged(before);
    }
    await press(annas, "Blur");
    // The two blurs cover places where the received file is measured at the end: (0.49, 0.49)
    // under this stroke and (0.98, 0.98) under the next. The point (0.1, 0.49) stays outside both
    // as the sharp sample.
    await swipe(annas, at(0.3, 0.5), at(0.7, 0.5));
    await swipe(annas, at(0.85, 0.85), at(1, 1));
    await press(annas, "Eraser");
    await swipe(annas, at(0.3, 0.02), at(0.3, 0.4));
  });

  await test.step("write in two fonts, turn a caption, undo and redo", async () => {
    await openTab(annas, "Text");
    at = placesIn(await photoRect(annas));
    await writeCaption(annas, at(0.4, 0.68), "Привет", "Lobster", "Yellow");
    await annas.touchscreen.tap(at(0.9, 0.1).x, at(0.9, 0.1).y);
    await writeCaption(annas, at(0.4, 0.88), "Hello", "Rubik Bubbles", "Background", "Blue");
    // A font that arrives late would redraw its caption after the reference picture is taken, and
    // the comparison after Undo would fail for that reason alone.
    for (const font of ["Lobster", "Rubik Bubbles"])
      await expect(control(annas, font)).not.toHaveAttribute("aria-busy", "true");
    // One reference serves three checks: the turn must differ from it, Undo must bring it back,
    // and Redo must leave it again.
    const upright = await seen();
    await touch(annas, twist(at(0.4, 0.88), -20, 25));
    await expectChanged(upright);
    await press(annas, "Undo");
    await expectChanged(upright, false);
    await press(annas, "Redo");
    await expectChanged(upright);
  });

  await openTab(annas, "Draw");
  // Taken on the Draw tab because the reopened editor is compared on that tab too.
  const saved = await seen();
  await press(annas, "Done");
  await expect(annas.getByRole("img", { name: "Edited" })).toBeVisible();

  await test.step("reopen the edit and change it", async () => {
    // A quick tap so near to "Done" would count as the second half of a double tap.
    await button(annas, "Edit photo").click();
    await photoShown(annas);
    await openTab(annas, "Draw");
    // The saved edits must look the same on reopening, before the green stroke adds a change of
    // its own.
    await expectChanged(saved, false);
    at = placesIn(await photoRect(annas));
    await press(annas, "Green");
    await swipe(annas, at(0.9, 0.1), at(0.9, 0.6));
    await expectChanged(saved);
  });

  const onStage = await seen();
  await press(annas, "Done");
  await expect(editor(annas)).toBeHidden();
  await sendAttachments(annas);

  await expect(shownPictures(boriss)).toHaveCount(1, { timeout: 60_000 });
  await expect.poll(() => mediaOnPhone(boriss)).toHaveLength(1);
  const file = await readOnPhone(boriss, (await mediaOnPhone(boriss))[0]!);
  const received = await pixelsOf(file);
  const distances = cellDistances(onStage, received, 24);
  // The file and the screen can differ in pixel size, so only their proportions are compared. One
  // digit allows a difference below 0.05.
  expect(received.size.width / received.size.height).toBeCloseTo(onStage.size.width / onStage.size.height, 1);
  // The worst cell reveals a stroke that is lost or misplaced; the mean reveals a slight change of
  // the whole picture that stays under the limit in each single cell.
  expect(Math.max(...distances)).toBeLessThan(VISIBLE_CHANGE);
  expect(distances.reduce((sum, distance) => sum + distance) / distances.length).toBeLessThan(4);

  // The print is still sharp here, so the low contrast at the next two places comes from the blur
  // and not from a coarse file.
  expect(received.contrast(0.1, 0.49, 0.02)).toBeGreaterThan(READABLE);
  expect(received.contrast(0.49, 0.49, 0.02)).toBeLessThan(UNREADABLE);
  expect(received.contrast(0.98, 0.98, 0.02)).toBeLessThan(UNREADABLE);
  expect(received.holds(SECRET_COLOR, 60)).toBe(false);

  // Caches must end up empty except for what lies in photo-edit-fonts. Polling gives the removal
  // time to finish.
  const leftovers = async () =>
    (await filesOnPhone(annas, "Caches")).filter((path) => !path.includes("/photo-edit-fonts/"));
  await expect.poll(leftovers).toEqual([]);
});

async function openPicture(page: Page, app: EditorApp, picture: Buffer | [width: number, height: number]) {
  // The argument of evaluate is serialised on its way into the page, so the bytes travel as a
  // plain array of numbers. A pair of numbers instead asks the harness for a photo of that size.
  const srcPath = Buffer.isBuffer(picture)
    ? await app.evaluate((app, bytes) => app.storeFile(bytes), [...picture])
    : await app.evaluate((app, size) => app.storePhoto(...size), picture);
  await app.evaluate((app, srcPath) => app.open({ srcPath }), srcPath);
  await photoShown(page);
}

/**
 * Takes the newest result, because one harness can export several pictures in a row, and throws if
 * that is missing or is not an edit. The pixels come from the exported file and not from the
 * screen.
 */
async function save(page: Page, app: EditorApp) {
  await press(page, "Done");
  await expect(editor(page)).toBeHidden();
  const result = await app.evaluate((app) => app.results.at(-1));
  if (typeof result !== "object" || result.kind !== "edited") throw new Error("Nothing was exported.");
  return { doc: result.edit.doc, picture: await pixelsOf(await readOnPhone(page, result.path)) };
}

async function mouseDrag(page: Page, from: Point, to: Point): Promise<void> {
  await page.mouse.move(from.x, from.y);
  await page.mouse.down();
  // Four moves instead of one leap, so the editor sees the pointer travel.
  await page.mouse.move(to.x, to.y, { steps: 4 });
  await page.mouse.up();
}

test("a mouse and a keyboard do all that fingers do", async ({ page }) => {
  const app = await openEditorHarness(page);
  await openPicture(page, app, [800, 800]);
  let at = placesIn(await photoRect(page));
  await mouseDrag(page, at(1, 0.5), at(0.75, 0.5));
  const dial = await placesOn(slider(page, "Straighten"));
  await mouseDrag(page, dial(0.5, 0.6), dial(0.7, 0.6));
  // Nothing is clicked before the key, so the drag itself has to leave the keyboard focus on the
  // dial.
  await page.keyboard.press("ArrowRight");
  await expect(slider(page, "Straighten")).toHaveAttribute("aria-valuenow", "-12");
  await slider(page, "Straighten").dblclick();
  await expect(slider(page, "Straighten")).toHaveAttribute("aria-valuenow", "0");
  // Takes back the reset, the key press and the drag of the dial. The crop is older and stays,
  // which the export shows by its width of 600 with straighten at 0.
  await press(page, "Undo", "Undo", "Undo");

  await openTab(page, "Draw");
  at = placesIn(await photoRect(page));
  const size = await placesOn(slider(page, "Size"));
  // The drag ends beyond the slider, at 1.2 of its width, and the value must stop at 24.
  await mouseDrag(page, size(0.5, 0.5), size(1.2, 0.5));
  await expect(slider(page, "Size")).toHaveAttribute("aria-valuenow", "24");
  await mouseDrag(page, at(0.2, 0.9), at(0.8, 0.9));

  await openTab(page, "Text");
  at = placesIn(await photoRect(page));
  await page.mouse.click(at(0.5, 0.5).x, at(0.5, 0.5).y);
  // Keys go to whatever has the focus, so the click on the photo must have opened a caption ready
  // for typing.
  await page.keyboard.type("Hi");
  // None of these may end the typing.
  await captionField(page).click();
  await control(page, "Custom color").click();
  await slider(page, "Hue").click();
  await expect(captionField(page)).toBeFocused();
  await control(page, "Done").click();
  await mouseDrag(page, at(0.5, 0.5), at(0.5, 0.25));

  const { doc, picture } = await save(page, app);
  // Pulling the right edge in to 0.75 leaves 600 of 800. The -1 accepts a difference below 5,
  // which absorbs the rounding of places on the screen.
  expect(doc.crop).toMatchObject({ w: expect.closeTo(600, -1), h: 800, straighten: 0 });
  // The caption was dragged from 0.5 to 0.25 of the height, and 0.25 × 800 = 200. The click landed
  // in the middle of the Hue slider, so the colour is close to cyan: no red, with green and blue
  // near their top.
  expect(doc.objects).toMatchObject([
    { text: "Hi", color: expect.stringMatching(/^#00F.F.$/), transform: { cy: expect.closeTo(200, -1) } },
  ]);
  expect(colorDistance(picture.meanColor(0.5, 0.9), PEN_RED)).toBeLessThan(10);
});

test("ink follows the finger while it is down, and a second finger calls it off", async ({ page }) => {
  const app = await openEditorHarness(page);
  await openPicture(page, app, [1200, 1200]);
  await openTab(page, "Draw");
  const at = placesIn(await photoRect(page));
  const isInked = async (x: number, y: number) =>
    colorDistance((await photoOnScreen(page)).meanColor(x, y), PEN_RED) < 10;

  // The check runs while the finger is still down, so it sees the ink before the stroke is
  // finished.
  await touch(page, [way([at(0.2, 0.3), at(0.8, 0.3)])], () =>
    expect.poll(() => isInked(0.5, 0.3)).toBe(true),
  );
  // Both fingers draw here at once, and neither may leave a stroke behind.
  await touch(page, [way([at(0.2, 0.6), at(0.4, 0.6)]), way([at(0.6, 0.6), at(0.8, 0.6)])]);
  await press(page, "Eraser");
  // The eraser crosses the first stroke at (0.5, 0.3). The red must go, and the fine print beneath
  // it must be readable again, so the photo itself is not rubbed out.
  await touch(page, [way([at(0.5, 0.1), at(0.5, 0.5)])], async () => {
    await expect.poll(() => isInked(0.5, 0.3)).toBe(false);
    expect((await photoOnScreen(page)).contrast(0.49, 0.29, 0.02)).toBeGreaterThan(READABLE);
  });
  await press(page, "Blur");
  await swipe(page, at(0.8, 0.2), at(1, 0));

  const { doc, picture } = await save(page, app);
  // Matching an array also checks its length, so a stroke left by the two fingers would fail here
  // as a fourth layer.
  expect(doc.layers).toMatchObject([{ tool: "pen" }, { kind: "erase" }, { tool: "blur" }]);
  // This is the corner of the photo itself, where a blur would fade out.
  expect(picture.contrast(0.98, 0, 0.02)).toBeLessThan(UNREADABLE);
});

test("on a phone that lies on its side, the photo is large and the tools are beside it", async ({ page }) => {
  await page.setViewportSize({ width: 640, height: 300 });
  const app = await openEditorHarness(page);
  await openPicture(page, app, [1200, 900]);
  // More than half of the screen's 300 pixels of height. It is asked again on the Text tab, where
  // other tools take up room.
  expect((await photoRect(page)).h).toBeGreaterThan(150);
  await press(page, "Flip");
  await openTab(page, "Text");
  const photo = await photoRect(page);
  expect(photo.h).toBeGreaterThan(150);
  await writeCaption(page, placesIn(photo)(0.5, 0.5), "Hi", "Background");
  // The document calls the style "plate" that the button calls "Background".
  expect((await save(page, app)).doc).toMatchObject({ crop: { flipH: true }, objects: [{ style: "plate" }] });
});

test("odd pictures and odd captions open and export", async ({ page }) => {
  test.slow();
  const app = await openEditorHarness(page);
  // The right half stays transparent, so one canvas serves both for the turned JPEG and for the
  // see-through PNG.
  const redOnTheLeft = createCanvas(60, 40);
  Object.assign(redOnTheLeft.getContext("2d"), { fillStyle: "#F00" }).fillRect(0, 0, 30, 40);
  const jpeg = redOnTheLeft.toBuffer("image/jpeg");
  // An EXIF block whose one entry asks for a quarter turn clockwise.
  const exif = Buffer.from("ffe100224578696600004d4d002a00000008000101120003000000010006000000000000", "hex");

  // Flips a picture and exports it. Blur is picked but never drawn with, so merely choosing it has
  // to work on pictures as small as one pixel.
  async function mirrored(picture: Parameters<typeof openPicture>[2]) {
    await openPicture(page, app, picture);
    await press(page, "Flip");
    await openTab(page, "Draw");
    await press(page, "Blur");
    return (await save(page, app)).picture;
  }

  expect((await mirrored([1, 1])).size).toEqual({ width: 1, height: 1 });
  // The long side comes out at 2048, a scale of 0.2048, and 20 × 0.2048 = 4.096 becomes 4.
  expect((await mirrored([10_000, 20])).size).toEqual({ width: 2048, height: 4 });
  // A JPEG opens with a marker of two bytes, and the EXIF block has to follow it. The turn makes
  // 60 × 40 into 40 × 60 and brings the red left half to the top, where the flip leaves it.
  const turned = await mirrored(Buffer.concat([jpeg.subarray(0, 2), exif, jpeg.subarray(2)]));
  expect(turned.size).toEqual({ width: 40, height: 60 });
  expect(colorDistance(turned.meanColor(0.5, 0.2), [255, 0, 0])).toBeLessThan(10);
  const transparent = await mirrored(redOnTheLeft.toBuffer("image/png"));
  // The flip has moved the transparent half to the left, where it must come out white.
  expect(colorDistance(transparent.meanColor(0.2, 0.5), [255, 255, 255])).toBeLessThan(10);

  // Neither caption has a space to break at. The second consists of emoji made of several code
  // points each.
  for (const caption of ["Ж".repeat(1000), "👨‍👩‍👧🇷🇺".repeat(80)]) {
    await openPicture(page, app, [600, 600]);
    await openTab(page, "Text");
    await writeCaption(page, placesIn(await photoRect(page))(0.5, 0.5), caption, "Background", "Red");
    const { doc, picture } = await save(page, app);
    expect(doc.objects).toMatchObject([{ text: caption }]);
    // One line in the middle would leave the top as it was, where the sky has more blue than red.
    const [red, , blue] = picture.meanColor(0.35, 0.05, 0.2);
    expect(red! - blue!).toBeGreaterThan(30);
  }
});

test("each font draws Russian and English with glyphs of its own", async ({ page }, info) => {
  const app = await openEditorHarness(page);
  const sheet = await app.evaluate((app) => app.fontSheet());
  await writeFile(info.outputPath("fonts.png"), sheet.split(",")[1]!, "base64");

  // Shapes of all the fonts go into one list, so a repeat between two fonts counts as much as one
  // within a font. Two fonts lacking Ж that fell back to the same substitute would show up as such
  // a repeat.
  const shapes = await app.evaluate(
    (app, fonts) => fonts.flatMap(({ id }) => app.letterShapes(id, "ЖЁЯдйфыRQWagk")),
    TEXT_FONTS,
  );
  // indexOf finds the first equal shape, so the filter keeps only the repeats.
  expect(shapes.filter((shape, index) => shapes.indexOf(shape) !== index)).toEqual([]);
});

test("the keys undo a step of the editor, and nothing in the hidden composer", async ({
  page,
  newPhone,
  backend,
}) => {
  await twoInChat(page, await newPhone(), backend);
  // Typing and then deleting five characters gives the composer an undo history, so a key press
  // that reached it could change "Hills".
  await composer(page).pressSequentially("Hills gone");
  for (const _ of " gone") await page.keyboard.press("Backspace");
  await pickFromGallery(page, [aPhoto("hills.jpg")]);
  await button(page, "Edit photo").click();
  await photoShown(page);
  await press(page, "Flip");
  await page.keyboard.press("Control+z");
  await expect(control(page, "Undo")).toBeDisabled();
  // The flip was the only step and is already undone, so this press finds nothing left in the
  // editor and must not pass on to the composer. The redo after it must still bring the flip back.
  await page.keyboard.press("Control+z");
  await page.keyboard.press("Control+Shift+z");
  await expect(control(page, "Undo")).toBeEnabled();
  await press(page, "Done");
  await expect(page.getByRole("img", { name: "Edited" })).toBeVisible();
  await expect(composer(page)).toHaveText("Hills");
});
