/*
 * Drives the whole editor through its buttons, on a test platform whose files, alerts, transfers
 * and layout the tests control. Each test opens it with show or open, presses controls by their
 * labels, and reads what Owner has collected as answers. Many also list the cache folder, because
 * the editor has to delete its temporary files, yet leave those it hands over or that belong to an
 * earlier edit.
 */
import { act, fireEvent, screen, waitFor } from "@testing-library/react";
import { useState } from "react";
import { beforeEach, expect, it, vi } from "vitest";
import { renderThemed } from "../../../tests/support/renderThemed";
import { sampleStroke, sampleText } from "../../../tests/support/sampleEdits";
import { setLanguage } from "../../foundation/i18n/translate";
import { createSurface } from "../../platform/canvas";
import * as files from "../../platform/files";
import { cacheDir, documentDir, exists, list, mkdir, writeBytes, writeText } from "../../platform/files";
import { testPlatform } from "../../platform/testing";
import { flipCrop } from "./crop/crop";
import { createDoc, type EditDoc } from "./document/editDoc";
import { prepareEditSource } from "./editSource";
import { PhotoEditor } from "./PhotoEditor";
import type { PhotoEditResult, PhotoEditTarget } from "./photoEdit";

const PICKED = `${documentDir}/picked.jpg`;
/**
 * As large as the picked photo below, since a reopened document of another size is dropped.
 */
const doc = createDoc(80, 60);

beforeEach(async () => {
  vi.restoreAllMocks();
  testPlatform.reset();
  setLanguage("en");
  await Promise.all([mkdir(documentDir), mkdir(cacheDir)]);
  await writeBytes(PICKED, await createSurface(80, 60).jpeg(90));
});

/**
 * Goes down into folders and lists files alone, so an empty folder left behind does not count.
 */
async function cachedFiles(folder = cacheDir): Promise<string[]> {
  const found = (await list(folder)).map(({ isDir, path }) => (isDir ? cachedFiles(path) : [path]));
  return (await Promise.all(found)).flat().sort();
}

/**
 * Polls, because files may still be on their way out when the answer has come. Called without
 * paths, it expects an empty cache.
 */
const expectCache = (...paths: string[]) =>
  waitFor(async () => expect(await cachedFiles()).toEqual(paths.sort()));

/**
 * Clicks in one go without waiting in between, so later presses can meet an export that is still
 * running.
 */
const press = (...names: string[]) => {
  for (const name of names) fireEvent.click(screen.getByRole("button", { name }));
};

/**
 * The rejection makes waitFor try again until there is an alert.
 */
const alertShown = () =>
  waitFor(() => testPlatform.alerts.shown[0] ?? Promise.reject(new Error("No alert.")));

type Answer = PhotoEditResult | "cancelled";

/** The editor leaves the screen with its first answer, as it does in a thread. */
function Owner({ first, answers }: { first: PhotoEditTarget; answers: Answer[] }) {
  const [target, setTarget] = useState<PhotoEditTarget | null>(first);
  function leave(answer: Answer) {
    answers.push(answer);
    setTarget(null);
  }
  return <PhotoEditor target={target} onDone={leave} onCancel={() => leave("cancelled")} />;
}

function show(first: PhotoEditTarget) {
  // A plain array outside React, so it can still be read after the editor has been unmounted.
  const answers: Answer[] = [];
  return { answers, ...renderThemed(<Owner first={first} answers={answers} />) };
}

async function open(target: PhotoEditTarget = { srcPath: PICKED }) {
  const shown = show(target);
  await screen.findByTestId("crop-stage");
  return shown;
}

/**
 * Makes a real working copy first. The srcPath leads nowhere, which shows that a reopened edit
 * works from the paths it carries.
 */
async function earlierEdit(edited: EditDoc) {
  const { path } = await prepareEditSource(PICKED);
  return { srcPath: "/gone", edit: { originalPath: PICKED, sourcePath: path, doc: edited } };
}

async function editedIn(answers: Answer[]) {
  await waitFor(() => expect(answers).toMatchObject([{ kind: "edited" }]));
  return answers[0] as Extract<PhotoEditResult, { kind: "edited" }>;
}

/**
 * Taps at one point of a tab's stage. The stage gets its size by hand, as the test page lays
 * nothing out, and the tap lies within it.
 */
function tapStage(tab: string) {
  fireEvent.click(screen.getByRole("tab", { name: tab }));
  const stage = screen.getByTestId(`${tab.toLowerCase()}-stage`);
  testPlatform.layout(`${tab.toLowerCase()}-stage`, { x: 0, y: 0, width: 390, height: 400 });
  fireEvent.mouseDown(stage, { clientX: 60, clientY: 300 });
  fireEvent.mouseUp(stage, { clientX: 60, clientY: 300 });
}

it("hands over the export and the working copy, and takes no other answer meanwhile", async () => {
  const { answers } = await open();
  // The first Done starts the export; the second one, Close and Undo must all be ignored until it
  // ends.
  press("Rotate 90°", "Done", "Done", "Close", "Undo");
  const { path, width, height, edit } = await editedIn(answers);

  // A quarter turn swaps the sides, so 80 by 60 comes out as 60 by 80.
  expect([width, height, edit.originalPath, testPlatform.alerts.shown]).toEqual([60, 80, PICKED, []]);
  await expectCache(path, edit.sourcePath);
});

it.each([
  ["done without a change", ["Done"], { kind: "reverted", originalPath: PICKED }],
  ["done after two mirrors", ["Flip", "Flip", "Done"], { kind: "reverted", originalPath: PICKED }],
  ["close after all was undone", ["Flip", "Undo", "Close"], "cancelled"],
])("leaves nothing but the picked file after %s", async (_, presses, answer) => {
  const { answers } = await open();
  press(...presses);

  // Read without waiting: with nothing to export, the answer comes within the press itself.
  expect(answers).toEqual([answer]);
  await expectCache();
  expect(await exists(PICKED)).toBe(true);
});

it("asks before it discards steps, even ones that add up to nothing", async () => {
  const { answers } = await open();
  // Two mirrors give the first picture again, but the history holds two steps, and Close goes by
  // the history. Done, in the test above, goes by the result and reports a revert.
  press("Flip", "Flip", "Close");
  testPlatform.alerts.press("Keep editing");
  expect(answers).toEqual([]);

  testPlatform.back();
  testPlatform.alerts.press("Discard");
  expect(answers).toEqual(["cancelled"]);
});

// Undoing back to the earlier edit changes nothing, so Done counts as a cancel. Reset removes that
// edit as well, so Done reports a revert.
it.each([
  ["stays as it was", ["Rotate 90°", "Undo", "Done"], "cancelled"],
  ["is taken back", ["Reset", "Done"], { kind: "reverted", originalPath: PICKED }],
])("leaves the working copy to its owner when a reopened edit %s", async (_, presses, answer) => {
  const target = await earlierEdit(flipCrop(doc));
  const { answers } = await open(target);
  press(...presses);

  expect(answers).toEqual([answer]);
  await expectCache(target.edit.sourcePath);
});

// The copy made anew is 80 by 60. A document for 81 by 60 does not fit it, so its mirroring is
// lost and flipH ends as false.
it.each([
  ["keeps the document that fits", flipCrop(doc), true],
  ["drops one of another size", flipCrop(createDoc(81, 60)), false],
])("makes a lost working copy anew, and %s", async (_, earlier, flipH) => {
  const { answers } = await open({
    srcPath: "/gone",
    edit: { originalPath: PICKED, sourcePath: `${cacheDir}/lost`, doc: earlier },
  });
  // The turn gives both cases a change to save; without one, Done would not export.
  press("Rotate 90°", "Done");
  const { path, edit } = await editedIn(answers);

  expect(edit.doc.crop.flipH).toBe(flipH);
  await expectCache(path, edit.sourcePath);
});

it("says so when the file is no picture", async () => {
  await writeText(PICKED, "no picture");
  const { answers } = show({ srcPath: PICKED });

  expect(await alertShown()).toMatchObject({ message: "Could not open the photo" });
  expect([answers, await cachedFiles()]).toEqual([["cancelled"], []]);
});

it("stays open with its work when the export fails", async () => {
  const { answers } = await open();
  // Set only after opening, which writes the working copy through the same call.
  testPlatform.files.fail("writeBytes", new Error("The disk is full."));
  press("Flip", "Done");
  expect(await alertShown()).toMatchObject({ message: "Could not save the photo" });

  testPlatform.files.fail("writeBytes", null);
  // The flip is not pressed again: it must have survived the failed export.
  press("Done");
  expect((await editedIn(answers)).edit.doc.crop.flipH).toBe(true);
});

it.each(["opens", "exports"])(
  "deletes the file that is finished after it went away while it %s",
  async (when) => {
    // The write to catch while opening comes before the stage appears, so that case must not wait
    // for it. The export case must wait, or the spy would catch the opening's write instead.
    const { answers, unmount } = when === "opens" ? show({ srcPath: PICKED }) : await open();
    // Taken before the spy is in place, so the mock can still do the real write.
    const { writeBytes: write } = files;
    const written = new Promise<void>((resolve) => {
      vi.spyOn(files, "writeBytes").mockImplementationOnce(async (path, bytes) => {
        await write(path, bytes);
        // The file is complete by now, but the editor has not yet heard of it. It has to delete
        // the file although it is gone from the screen.
        unmount();
        resolve();
      });
    });
    if (when === "exports") press("Flip", "Done");

    await written;
    await expectCache();
    expect(answers).toEqual([]);
  },
);

it("marks a font that failed, and asks before it saves without it", async () => {
  testPlatform.transfers.answer(() => ({ status: 404 }));
  const { answers } = await open(await earlierEdit({ ...doc, objects: [sampleText({ font: "lobster" })] }));
  // Gives Done something to save; an unchanged edit would end without an export, and so without
  // the question.
  press("Flip");
  fireEvent.click(screen.getByRole("tab", { name: "Text" }));
  await screen.findByLabelText("Retry loading font");

  press("Done");
  expect(await alertShown()).toMatchObject({ title: "Font failed to load" });
  // Closing the alert without a choice counts as a refusal: nothing is saved, and the next Done
  // asks again.
  await act(async () => testPlatform.alerts.dismiss());
  expect(answers).toEqual([]);

  press("Done");
  await alertShown();
  testPlatform.alerts.press("Save anyway");
  await editedIn(answers);
});

it("lets the back button end the typing, and not the editor", async () => {
  const { answers } = await open();
  tapStage("Text");
  fireEvent.change(screen.getByRole("textbox"), { target: { value: "Hello" } });
  testPlatform.back();
  expect([answers, testPlatform.alerts.shown]).toEqual([[], []]);

  // The typed text must already be in the document, since the back button ended the typing by
  // keeping it.
  press("Done");
  expect((await editedIn(answers)).edit.doc.objects).toMatchObject([{ text: "Hello" }]);
});

it("tells of its limits, and still erases at them", async () => {
  // Fills the document up to both limits, 300 strokes and 20 texts, so the next tap on either
  // stage is refused with a message.
  const layers = Array.from({ length: 300 }, () => sampleStroke("pen", [1, 1], 1));
  const objects = Array.from({ length: 20 }, (_, index) => sampleText({ id: `o${index}` }));
  const { answers } = await open(await earlierEdit({ ...doc, layers, objects }));
  tapStage("Text");
  expect(screen.getByRole("alert").textContent).toBe("Text limit reached for this photo");
  tapStage("Draw");
  expect(screen.getByRole("alert").textContent).toBe("Stroke limit reached — undo some");

  press("Eraser");
  tapStage("Draw");
  press("Done");
  // The first 300 layers are the old strokes, so the slice holds just what was added: one erasing
  // stroke beyond the limit.
  expect((await editedIn(answers)).edit.doc.layers.slice(300)).toMatchObject([{ kind: "erase" }]);
});
