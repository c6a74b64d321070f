/*
 * Times the photo editor and drives gestures through it. Opening and exporting get their limits
 * from `bareMs`, the browser's own work measured in the same page, so they follow the speed of the
 * machine. The gesture tests open a prepared document, send touches at a fixed pace through
 * `watchFrames`, and read frame times and thread time around them. The last test wraps the
 * functions that give canvas contexts and bitmaps before the app loads, then counts the surfaces
 * still holding pixels. The tests share no state, as `withPhoto` gives each its own app and photo.
 */
import type { Page } from "@playwright/test";
import type { Point } from "../src/media/editor/document/geometry";
import { expect, test } from "../tests/e2e/fixture";
import {
  type EditorApp,
  editor,
  openEditorHarness,
  openTab,
  photoRect,
  photoShown,
  placesIn,
  press,
} from "../tests/e2e/steps/editor";
import { swipe, twist, way } from "../tests/e2e/steps/fingers";
import { LATE_MS, threadClock } from "./app/frames";
import { median, report } from "./report";

const RUNS = 5;
const GESTURE_FRAMES = 120;
const FRAME_MS = 1000 / 60;

async function withPhoto(page: Page) {
  const app = await openEditorHarness(page);
  return { app, photo: await app.evaluate((app) => app.storePhoto(4000, 3000)) };
}

/**
 * Waits until the editor is really gone, so that the next opening is not timed against the old
 * one.
 */
async function closeEditor(page: Page, app: EditorApp): Promise<void> {
  await app.evaluate((app) => app.open(null));
  await expect(editor(page)).toBeHidden();
}

/** Runs in the page: the least that decoding a picture, scaling it and writing a JPEG can take, at the app's qualities. */
async function bareMs(
  app: Awaited<ReturnType<EditorApp["jsonValue"]>>,
  job: { path: string; side: number; withDecoding: boolean },
) {
  // Reading the file comes before the clock starts, so storage is not part of the floor.
  const blob = new Blob([await app.readBytes(job.path)]);
  let startedAt = performance.now();
  const picture = await createImageBitmap(blob);
  // An export starts from a picture that is already decoded, so its floor leaves the decoding out
  // by starting the clock again.
  if (!job.withDecoding) startedAt = performance.now();
  // Keeps the 4:3 shape of the photo: a side of 3072 gives a height of 2304, and 2048 gives 1536.
  const canvas = new OffscreenCanvas(job.side, job.side * 0.75);
  const ctx = canvas.getContext("2d");
  if (!ctx) throw new Error("There is no canvas.");
  ctx.imageSmoothingQuality = job.withDecoding ? "high" : "medium";
  ctx.drawImage(picture, 0, 0, canvas.width, canvas.height);
  await canvas.convertToBlob({ type: "image/jpeg", quality: job.withDecoding ? 0.95 : 0.92 });
  // Frees the pixels at once, so that they don't pile up over the runs.
  picture.close();
  return performance.now() - startedAt;
}

test("opening and exporting a photo of 12 megapixels", async ({ page }) => {
  const { app, photo } = await withPhoto(page);
  // Made once, outside the timing: the exports work on this copy, while each opening starts from
  // the photo itself.
  const copy = await app.evaluate((app, photo) => app.prepareEditSource(photo), photo);
  const times: Record<"bareOpen" | "open" | "bareExport" | "export", number[]> = {
    bareOpen: [],
    open: [],
    bareExport: [],
    export: [],
  };

  for (let run = 0; run < RUNS; run++) {
    // The floor is taken in every run next to the app's own time, so that both see the machine in
    // the same state.
    times.bareOpen.push(await app.evaluate(bareMs, { path: photo, side: 3072, withDecoding: true }));
    times.open.push(
      await app.evaluate(async (app, srcPath) => {
        const startedAt = performance.now();
        app.open({ srcPath });
        // Looks once a frame until the sheet with the photo is in the document.
        while (!document.querySelector("[data-testid=photo-sheet]")) await new Promise(requestAnimationFrame);
        // A frame callback runs before its frame is painted. The timeout lets the painting happen
        // before the clock is read.
        await new Promise((painted) => setTimeout(painted));
        return performance.now() - startedAt;
      }, photo),
    );
    await closeEditor(page, app);

    times.bareExport.push(await app.evaluate(bareMs, { path: copy.path, side: 2048, withDecoding: false }));
    times.export.push(
      await app.evaluate(async (app, copy) => {
        // The image and the document are ready before the clock starts, so only the export itself
        // is timed.
        const [image, doc] = [await app.loadCanvasImage(copy.path), app.crowdedDoc(copy, 20, 2)];
        const startedAt = performance.now();
        await app.exportEditedPhoto(image, doc, null);
        return performance.now() - startedAt;
      }, copy),
    );
  }

  // The medians of the floors become the limits: with 200 ms for each, opening may take 400 ms and
  // exporting 600 ms.
  const [bareOpen, bareExport] = [median(times.bareOpen), median(times.bareExport)];
  report({ what: "a bare decode, scale to 3072 and encode", value: bareOpen, unit: "ms" });
  report({
    what: "opening the editor",
    value: median(times.open),
    unit: "ms",
    limit: Math.round(2 * bareOpen),
  });
  report({ what: "a bare draw and encode at 2048", value: bareExport, unit: "ms" });
  report({
    what: "exporting 20 strokes and two texts",
    value: median(times.export),
    unit: "ms",
    limit: Math.round(3 * bareExport),
  });
});

/** The fingers move once a frame, and do not wait for the page, as real ones don't. */
async function watchFrames(page: Page, ways: Point[][]) {
  // Touches go through the DevTools protocol, which can hold several fingers down at once.
  const devtools = await page.context().newCDPSession(page);
  // Each way is one finger, and its index is the id that ties its touches together from step to
  // step. The zeros only satisfy the types, as long as the ways are equally long.
  const send = (type: "touchStart" | "touchMove", step: number) =>
    devtools.send("Input.dispatchTouchEvent", {
      type,
      touchPoints: ways.map((points, id) => ({ x: 0, y: 0, ...points[step], id })),
    });
  // What the last press has started must not count.
  await page.evaluate(
    () => new Promise((drawn) => requestAnimationFrame(() => requestAnimationFrame(drawn))),
  );
  // The handle keeps the recorder in the page, where it collects the time of every frame while the
  // touches are sent from outside.
  const watch = await page.evaluateHandle(() => {
    const watch = { times: [] as number[], isOver: false };
    requestAnimationFrame(function onFrame(time) {
      watch.times.push(time);
      if (!watch.isOver) requestAnimationFrame(onFrame);
    });
    return watch;
  });

  // The promises are gathered, not awaited one by one. Waiting for each answer would slow the
  // fingers down to the pace of a busy page and hide its late frames.
  const sent = [send("touchStart", 0)];
  // The first way sets the number of steps for all fingers.
  for (let step = 1; step < (ways[0]?.length ?? 0); step++) {
    await new Promise((next) => setTimeout(next, FRAME_MS));
    sent.push(send("touchMove", step));
  }
  // The fingers are lifted only after every move has been handled.
  await Promise.all(sent);
  await devtools.send("Input.dispatchTouchEvent", { type: "touchEnd", touchPoints: [] });
  // Stops the recorder and reads its times in one call. `Object.assign` changes the watched object
  // itself, so the loop sees the flag at its next frame.
  const times = await watch.evaluate((watch) => Object.assign(watch, { isOver: true }).times);
  // There is one gap fewer than there are times: 121 frames give 120 gaps, of which 6 late ones
  // make 5%.
  const gaps = times.slice(1).map((time, index) => time - (times[index] ?? time));
  return { count: gaps.length, latePercent: (100 * gaps.filter((ms) => ms > LATE_MS).length) / gaps.length };
}

for (const [name, layers, texts] of [
  ["one text alone", 0, 1],
  ["300 layers and 20 texts", 300, 20],
] as const) {
  test(`gestures on ${name}`, async ({ page }) => {
    const { app, photo } = await withPhoto(page);
    // The document is filled before the editor opens, so the gestures meet all its layers from the
    // start.
    await app.evaluate(
      async (app, { photo, layers, texts }) => {
        const copy = await app.prepareEditSource(photo);
        app.open({
          srcPath: photo,
          edit: { originalPath: photo, sourcePath: copy.path, doc: app.crowdedDoc(copy, layers, texts) },
        });
      },
      { photo, layers, texts },
    );
    await photoShown(page);

    const busyMs = await threadClock(page);

    /** Undoing it shows that the gesture did change the document. */
    async function measure(what: string, ways: Point[][]) {
      const busyBefore = await busyMs();
      const frames = await watchFrames(page, ways);
      // The thread's whole time is spread over the recorded frames: 360 ms over 120 of them is 3
      // ms each.
      const work = ((await busyMs()) - busyBefore) / frames.count;
      // It also puts the document back, so that each gesture starts from the same one.
      await press(page, "Undo");
      report({ what: `late frames, ${name}: ${what}`, value: frames.latePercent, unit: "%", limit: 5 });
      report({ what: "  work of the page's thread for each frame", value: work, unit: "ms" });
    }

    let at = placesIn(await photoRect(page));
    await measure("dragging the crop frame", [
      way([at(0, 0), at(0.6, 0.5), at(0.2, 0.2)], GESTURE_FRAMES / 2),
    ]);

    await openTab(page, "Text");
    // The rectangle is read again after each change of tab, as the photo may then have another
    // place or size.
    at = placesIn(await photoRect(page));
    await measure("turning a text", twist(at(0.5, 0.5), 200, 10, 12, GESTURE_FRAMES));

    await openTab(page, "Draw");
    at = placesIn(await photoRect(page));
    const zigzag = way([at(0.1, 0.1), at(0.9, 0.3), at(0.1, 0.6), at(0.9, 0.9)], GESTURE_FRAMES / 3);
    // The order matters for the last tool: the blur's stroke has just been undone by `measure`,
    // and Redo brings it back for the eraser.
    for (const tool of ["Pen", "Marker", "Neon", "Blur", "Eraser"]) {
      await press(page, tool);
      // An eraser is kept only where there is ink.
      if (tool === "Eraser") await press(page, "Redo");
      await measure(`a stroke of the ${tool.toLowerCase()}`, [zigzag]);
    }
  });
}

// Pixels that are not given up stay in memory until garbage collection, so repeated rounds would
// add up. Each round uses tools that draw, then leaves the editor.
test("what twenty rounds of opening, drawing and closing leave behind", async ({ page }) => {
  // Must come before `withPhoto`, as an init script runs ahead of the scripts of pages loaded
  // after it.
  await page.addInitScript(() => {
    // Holding the surfaces here keeps them from being collected, so one that was never released
    // can't drop out of the count.
    const made: { width: number; height: number }[] = [];
    // Puts the list on the window, where the expression at the end of the test finds it by name.
    Object.assign(window, { made });
    const { getContext } = HTMLCanvasElement.prototype;
    Object.assign(HTMLCanvasElement.prototype, {
      getContext(this: HTMLCanvasElement, ...args: Parameters<typeof getContext>) {
        // A canvas can be asked for its context many times, but must be counted once.
        if (!made.includes(this)) made.push(this);
        return getContext.apply(this, args);
      },
    });
    // Kept before the function is replaced, or the wrapper would call itself.
    const decode = createImageBitmap;
    Object.assign(window, {
      async createImageBitmap(source: ImageBitmapSource) {
        const picture = await decode(source);
        made.push(picture);
        return picture;
      },
    });
  });
  const { app, photo } = await withPhoto(page);
  for (let round = 0; round < 20; round++) {
    await app.evaluate((app, srcPath) => app.open({ srcPath }), photo);
    await photoShown(page);
    await openTab(page, "Draw");
    const at = placesIn(await photoRect(page));
    for (const tool of ["Neon", "Blur", "Eraser"]) {
      await press(page, tool);
      await swipe(page, at(0.2, 0.2), at(0.8, 0.8));
    }
    // Ten rounds end with Done and ten by closing from outside, so both ways out have to release
    // what was made.
    if (round % 2 === 0) await press(page, "Done");
    else await app.evaluate((app) => app.open(null));
    await expect(editor(page)).toBeHidden();
  }
  // A released canvas is one pixel large, and a closed picture has none.
  const areas = await page.evaluate<number[]>("made.map(({ width, height }) => width * height)");
  // Sizes are compared by area: a canvas shrunk to 1 by 1 passes, and so does a closed bitmap with
  // 0, while a single larger surface breaks the limit.
  report({
    what: `surfaces and pictures left unreleased, of ${areas.length}`,
    value: areas.filter((area) => area > 1).length,
    unit: "",
    limit: 0,
  });
});
