// Framing and cutting a photo of 12 megapixels, in the app as it is shipped.
import type { Page } from "@playwright/test";
import { test } from "../tests/e2e/fixture";
import { button, newPerson, openProfile, signUp } from "../tests/e2e/steps/account";
import { aPhoto } from "../tests/e2e/steps/media";
import { pickToCrop, saveCrop } from "../tests/e2e/steps/profile";
import { lateFramesDuring } from "./app/lateFrames";
import { median, report } from "./report";

const ROUNDS = 3;
/**
 * A tenth of a radian each, so 180 moves are 18 radians, nearly three turns.
 */
const MOVES = 180;

/**
 * The press lands on the circle's first point, 195 + 60 = 255 across and 380 down, so the drag
 * starts without a jump.
 */
async function circleWithFinger(page: Page): Promise<void> {
  await page.mouse.move(255, 380);
  await page.mouse.wheel(0, -400);
  await page.mouse.down();
  for (let move = 0; move < MOVES; move++)
    await page.mouse.move(195 + 60 * Math.cos(move / 10), 380 + 60 * Math.sin(move / 10));
  await page.mouse.up();
}

/** The request for the upload addresses names the sizes of both files, so they exist when it is sent. */
async function saveMs(page: Page): Promise<number> {
  // The promise is wrapped in an object because `evaluateHandle` would wait for a bare one, and
  // the press comes only later. Listening on the window in the capture phase hears the release
  // before the app's own handlers can stop it.
  const press = await page.evaluateHandle(() => ({
    at: new Promise<number>((pressed) =>
      addEventListener("pointerup", () => pressed(Date.now()), { once: true, capture: true }),
    ),
  }));
  // The wait is set up before the press, so that a quick response is not missed.
  const [response] = await Promise.all([
    page.waitForResponse("**/account.uploadProfilePhoto"),
    saveCrop(page),
  ]);
  // Playwright gives the start of a request in milliseconds since the epoch, as `Date.now()` does,
  // so the two can be subtracted. A time from `performance.now()` could not.
  return response.request().timing().startTime - (await press.evaluate(({ at }) => at));
}

/**
 * The floor for saving: one decode, one draw at full size and one JPEG, with none of the app's
 * code.
 */
function bareMs(page: Page, jpeg: Buffer): Promise<number> {
  return page.evaluate(async (base64) => {
    // The bytes are unpacked before the clock starts, as the base64 is needed only to carry them
    // into the page.
    const file = await (await fetch(`data:image/jpeg;base64,${base64}`)).blob();
    const startedAt = performance.now();
    const picture = await createImageBitmap(file);
    const canvas = new OffscreenCanvas(picture.width, picture.height);
    canvas.getContext("2d", { alpha: false, willReadFrequently: true })?.drawImage(picture, 0, 0);
    await canvas.convertToBlob({ type: "image/jpeg", quality: 0.85 });
    return performance.now() - startedAt;
  }, jpeg.toString("base64"));
}

test("the crop screen", async ({ page, backend }) => {
  const photo = aPhoto("large.jpg", { width: 4000, height: 3000 });
  await signUp(page, backend, newPerson("Anna"));
  await openProfile(page);

  const [late, saves, floors]: [number[], number[], number[]] = [[], [], []];
  for (let round = 0; round < ROUNDS; round++) {
    await button(page, "Photo").click();
    await pickToCrop(button(page, "Choose from gallery"), photo);
    await page.getByTestId("crop-stage").locator("img").waitFor({ state: "attached" });
    // The order matters: the gesture needs the crop screen open, and saving ends the round's work
    // on it.
    late.push(await lateFramesDuring(page, () => circleWithFinger(page)));
    saves.push(await saveMs(page));
    // Taken in every round, so that a slow spell of the machine weighs on the floor as well as on
    // the saving.
    floors.push(await bareMs(page, photo.buffer));
  }
  report({
    what: "crop of 12 megapixels: late frames under the finger",
    value: median(late),
    unit: "%",
    limit: 5,
  });
  report({ what: "crop of 12 megapixels: bare decode and encode", value: median(floors), unit: "ms" });
  // The limit follows the machine: a floor of 150 ms allows 300 ms.
  report({
    what: "crop of 12 megapixels: from Save to both files",
    value: median(saves),
    unit: "ms",
    limit: Math.round(2 * median(floors)),
  });
});
