// Photos that come by themselves, and a message sent meanwhile, on a line of 1 Mbit/s.
import { randomFillSync } from "node:crypto";
import { createCanvas } from "@napi-rs/canvas";
import { expect } from "../tests/e2e/fixture";
import { lineOf, sendFromGallery, twoInChat } from "../tests/e2e/steps/media";
import { mediaOnPhone } from "../tests/e2e/steps/phoneFiles";
import { message, sendMessage } from "../tests/e2e/steps/thread";
import { test } from "./fixture";
import { report } from "./report";

/**
 * 125,000 bytes of 8 bits make 1 Mbit.
 */
const BYTES_A_SECOND = 125_000;
const PHOTOS = 16;
/** Photos of 770 kB take 100 s on such a line, if nothing is fetched twice. */
const ALL_PHOTOS_LIMIT_S = 130;
const MESSAGE_LIMIT_S = 3;

test("a slow line", async ({ page: annas, newPhone, backend }) => {
  const boriss = await newPhone();
  await twoInChat(annas, boriss, backend);
  const setLine = await lineOf(boriss);
  // The line is slowed only once the chat stands, and only for Boris. Neither the setup nor the
  // sending of the photos has to pass through it.
  await setLine(BYTES_A_SECOND, BYTES_A_SECOND);

  const photos = Array.from({ length: PHOTOS }, (_, number) => grainyPhoto(`${number}.jpg`));
  // The clock below starts when the message with this text is visible at Boris's side, so making
  // and sending the photos is not counted.
  await sendFromGallery(annas, photos, "The whole walk");
  await expect(message(boriss, "The whole walk")).toBeVisible({ timeout: 120_000 });

  const startedAt = performance.now();
  const secondsSince = (time: number) => (performance.now() - time) / 1000;
  const waits: number[] = [];
  // Photos that never come end the loop after 2 × 130 = 260 seconds, and the shortfall appears in
  // the report.
  while ((await mediaOnPhone(boriss)).length < PHOTOS && secondsSince(startedAt) < 2 * ALL_PHOTOS_LIMIT_S) {
    const text = `Message ${waits.length}`;
    const sentAt = performance.now();
    await sendMessage(boriss, text);
    // Any of the three marks will do, since a message may already be delivered or read when it is
    // looked at.
    await message(boriss, text)
      .getByTestId(/^ticks-(sent|delivered|read)$/)
      .waitFor();
    waits.push(secondsSince(sentAt));
    // The photos are counted again only after this pause, so their total time can be some five
    // seconds too long.
    await boriss.waitForTimeout(5000);
  }
  const arrived = (await mediaOnPhone(boriss)).length;
  report({ what: `photos that arrive, of ${PHOTOS}`, value: arrived, unit: "photos", atLeast: PHOTOS });
  report({
    what: `${PHOTOS} photos at 1 Mbit/s`,
    value: secondsSince(startedAt),
    unit: "s",
    limit: ALL_PHOTOS_LIMIT_S,
  });
  report({
    what: "the slowest message meanwhile",
    value: Math.max(...waits),
    unit: "s",
    limit: MESSAGE_LIMIT_S,
  });
});

/** The grain keeps the photo at some 770 kB after it has been compressed for sending. */
function grainyPhoto(name: string) {
  const canvas = createCanvas(1600, 1200);
  const ctx = canvas.getContext("2d");
  const image = ctx.createImageData(canvas.width, canvas.height);
  randomFillSync(image.data);
  for (let index = 0; index < image.data.length; index++) {
    // Every fourth byte is the alpha value and stays opaque. The others are squeezed from 0–255
    // into 80–182: a random 200 becomes 80 + 200 / 2.5 = 160.
    image.data[index] = index % 4 === 3 ? 255 : 80 + (image.data[index] ?? 0) / 2.5;
  }
  ctx.putImageData(image, 0, 0);
  return { name, mimeType: "image/jpeg", buffer: canvas.toBuffer("image/jpeg", 90) };
}
