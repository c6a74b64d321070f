/*
 * Sends pictures, videos, voice messages and files between two phones and checks what arrives
 * against what was sent, by bytes, size, tracks or hidden notes. The tests look at three places:
 * the screen, the files on each phone, and what the backend keeps, where no readable sample may
 * turn up. Interruptions are made on purpose: a lost connection, a reload, a cancel, a hanging
 * decoder. The tests of compression and of forged messages call code through a harness instead of
 * the app's buttons.
 */
import { randomBytes } from "node:crypto";
import { writeFile } from "node:fs/promises";
import { loadImage } from "@napi-rs/canvas";
import { ALL_FORMATS, BufferSource, Input } from "mediabunny";
import type { TestBackend } from "../support/backend";
import { pngBomb, withCameraNotes } from "../support/pictures";
import { expect, openHarness, test } from "./fixture";
import type * as HostilePeer from "./harness/hostilePeer.harness";
import type * as Storage from "./harness/storage.harness";
import { button } from "./steps/account";
import { openChatWith } from "./steps/contacts";
import {
  aPhoto,
  aVideo,
  blobsAtBackend,
  chooseInAttachSheet,
  downloadOf,
  expectNoTemporaries,
  filesAtBackend,
  lineOf,
  sendAttachments,
  sendFile,
  sendFromGallery,
  shownPictures,
  twoInChat,
} from "./steps/media";
import { filesOnPhone, mediaOnPhone, readOnPhone } from "./steps/phoneFiles";
import { chooseInMessageMenu, composer, message, sendMessage } from "./steps/thread";
import { sendVoiceMessage } from "./steps/viewing";

test.describe.configure({ timeout: 300_000 });
// A trace would keep a copy of every upload.
test.use({ trace: "off" });

/**
 * A position put into the notes of pictures and videos before they are sent, and searched for in
 * what arrives.
 */
const PLACE = "52.5200N 13.4050E";
/** Compressing and ciphering take long on a busy machine. */
const PATIENT = { timeout: 120_000 };

/** Looks in all that the backend keeps for the beginning, the middle and the end of each. */
function expectNeverInTheClear(backend: TestBackend, ...secrets: (Buffer | string)[]): void {
  // Taking 32 bytes at three places also catches a secret of which just the beginning or the end
  // is stored openly. For 100 bytes the samples start at 0, 34 and 68. A secret shorter than 32
  // bytes, such as a file name, gives a negative offset, which Math.max lifts to 0, so it is
  // searched for as a whole.
  const samples = secrets
    .map((secret) => Buffer.from(secret))
    .flatMap((bytes) =>
      [0, 0.5, 1].map((share) => bytes.subarray(Math.max(0, share * (bytes.length - 32))).subarray(0, 32)),
    );
  for (const [path, read] of filesAtBackend(backend)) {
    const content = read();
    // The path goes in as the message, so a failure names the file.
    expect(
      samples.filter((sample) => content.includes(sample)),
      path,
    ).toEqual([]);
  }
}

test("an album arrives upright and without its place, and a deleted photo goes everywhere", async ({
  page: annas,
  newPhone,
  backend,
}) => {
  const boriss = await newPhone();
  await twoInChat(annas, boriss, backend);
  const large = aPhoto("large.jpg", { width: 4000, height: 3000 });
  const turned = { ...large, buffer: withCameraNotes(large.buffer, PLACE) };

  await sendFromGallery(
    annas,
    [turned, aPhoto("dusk.jpg", { hue: 20 }), aPhoto("night.jpg", { hue: 260 })],
    "From the hills",
  );

  await expect(shownPictures(boriss)).toHaveCount(3, PATIENT);
  await expect(message(boriss, "From the hills").getByTestId("album-tile")).toHaveCount(3);
  const album = await mediaOnPhone(boriss);
  const received = await Promise.all(album.map((path) => readOnPhone(boriss, path)));
  const sizes = (await Promise.all(received.map((bytes) => loadImage(bytes)))).map(
    ({ width, height }) => `${width}x${height}`,
  );
  // The first photo is shrunk from 4000x3000 to a longer side of 2048, which gives 2048x1536, and
  // turned upright: 1536x2048. The other two stay at 1600x1200. Sorting makes the order of the
  // files irrelevant.
  expect(sizes.sort()).toEqual(["1536x2048", "1600x1200", "1600x1200"]);
  for (const bytes of received)
    expect([bytes.includes(PLACE), bytes.includes("Exif")]).toEqual([false, false]);
  expectNeverInTheClear(backend, ...received, "From the hills", "large.jpg");

  const blobs = blobsAtBackend(backend);
  await chooseInAttachSheet(annas, "Take photo");
  await button(annas, "Take the photo").click();
  await expect(button(annas, "Remove attachment")).toBeVisible();
  await sendAttachments(annas, "By mistake");
  await expect(shownPictures(boriss)).toHaveCount(4, PATIENT);
  // One photo adds one blob. The list from before is compared again after the deletion: it must be
  // back exactly, with the album's blobs untouched.
  expect(blobsAtBackend(backend)).toHaveLength(blobs.length + 1);

  await chooseInMessageMenu(annas, "By mistake", "Delete for everyone");
  for (const page of [annas, boriss]) {
    await expect(shownPictures(page)).toHaveCount(3);
    // Each photo of the album has its preview beside it.
    await expect.poll(() => filesOnPhone(page, "Documents/chat-media")).toHaveLength(6);
  }
  await expect.poll(() => blobsAtBackend(backend)).toEqual(blobs);
  await expectNoTemporaries(annas, boriss);
});

test("a photo of 200 megapixels is sent once it is ready, without a picture that only a file can hold", async ({
  page: annas,
  newPhone,
  backend,
}) => {
  const boriss = await newPhone();
  await twoInChat(annas, boriss, backend);
  // The file chooser opens during the click, so the wait for it has to be running already.
  const [chooser] = await Promise.all([
    annas.waitForEvent("filechooser"),
    chooseInAttachSheet(annas, "Photo or video from gallery"),
  ]);
  await chooser.setFiles([
    { name: "town.png", mimeType: "image/png", buffer: pngBomb(14_096) },
    { name: "hill.heic", mimeType: "image/heic", buffer: Buffer.from("unknown here") },
  ]);
  // Both are still being prepared when Send is pressed. What is typed after that is a new draft,
  // and the delayed sending must not clear it.
  await expect(annas.getByTestId("pending-attachments").getByRole("progressbar")).toHaveCount(2);
  await composer(annas).fill("The whole town");
  await button(annas, "Send").click();
  await composer(annas).fill("Half a wo");
  await expect(annas.getByText("Can only be sent as a file: hill.heic")).toBeVisible(PATIENT);
  await button(annas, "OK").click();
  await expect(message(annas, "The whole town")).toBeVisible(PATIENT);
  await expect(composer(annas)).toHaveText("Half a wo");
  // As soon as the photo shows, it outlasts the page.
  await annas.reload();
  const arrived = message(boriss, "The whole town").getByTestId("media-picture").locator("img");
  // The chat draws a reduced picture, 512 wide, rather than the full one.
  await expect(arrived).toHaveJSProperty("naturalWidth", 512, PATIENT);
  await expect(shownPictures(boriss)).toHaveCount(1);
});

test("what is recorded and picked without a connection goes out when it is back", async ({
  page: annas,
  newPhone,
  backend,
}) => {
  const boriss = await newPhone();
  await twoInChat(annas, boriss, backend);
  // It is the last script that is fetched ahead.
  await annas.waitForFunction(() =>
    performance.getEntriesByType("resource").some(({ name }) => name.includes("VideoNoteRecorder")),
  );
  // A script that had not been loaded could not be fetched from here on, which is why the wait
  // above comes first.
  await annas.context().setOffline(true);
  await sendVoiceMessage(annas, 2);
  await sendFromGallery(annas, [aPhoto("tunnel.jpg")], "In the tunnel");
  // Her own phone must show the message while there is still no connection.
  await expect(message(annas, "In the tunnel")).toBeVisible();
  await annas.context().setOffline(false);
  await expect(message(boriss, "In the tunnel")).toBeVisible(PATIENT);
  await expect(boriss.getByTestId("message-row")).toHaveCount(2, PATIENT);
});

test("a large video arrives smaller, with its poster and its sound, and so does a filmed one", async ({
  page: annas,
  newPhone,
  backend,
}) => {
  const boriss = await newPhone();
  await twoInChat(annas, boriss, backend);
  const video = await aVideo(annas, {
    width: 1920,
    height: 1080,
    seconds: 2,
    bitrate: 20_000_000,
    comment: PLACE,
  });
  // Without this check, the absence of the place in the copy that arrives would prove nothing.
  expect(video.buffer.includes(PLACE)).toBe(true);

  // Lets Boris fetch the newest video and returns its content. The count is the number of pictures
  // he then has, so the calls must go up by one: 1, 2, 3. Until the press his list of media must
  // stay as it was; after it, the path that was not in the earlier list is the new file. That file
  // must hold one audio and one video track.
  async function fetchNewest(count: number) {
    const before = await mediaOnPhone(boriss);
    await expect(shownPictures(boriss)).toHaveCount(count, PATIENT);
    expect(await mediaOnPhone(boriss), "a video waits for a press").toEqual(before);
    await boriss.getByTestId("media-box").last().click();
    await expect.poll(() => mediaOnPhone(boriss), PATIENT).toHaveLength(count);
    const bytes = await readOnPhone(
      boriss,
      (await mediaOnPhone(boriss)).find((path) => !before.includes(path))!,
    );
    const input = new Input({ source: new BufferSource(bytes), formats: ALL_FORMATS });
    expect((await input.getTracks()).map(({ type }) => type).sort()).toEqual(["audio", "video"]);
    return { bytes, input };
  }

  await sendFromGallery(annas, [video]);
  const { bytes, input } = await fetchNewest(1);
  expect(bytes.length).toBeLessThan(video.buffer.length / 2);
  expect(await (await input.getPrimaryVideoTrack())?.getDisplayWidth()).toBe(1280);
  // Precision 0 allows a difference of less than half a second.
  expect(await input.computeDuration()).toBeCloseTo(2, 0);
  expect(bytes.includes(PLACE)).toBe(false);
  expectNeverInTheClear(backend, bytes);

  const small = await aVideo(annas, { width: 320, height: 180, bitrate: 300_000, comment: PLACE });
  await sendFromGallery(annas, [small]);
  const copied = await fetchNewest(2);
  expect(copied.bytes.includes(PLACE)).toBe(false);
  // Precision -4 allows a difference of less than 5000 bytes, which leaves room for a changed
  // wrapping, such as the removed comment.
  expect(copied.bytes.length, "its picture and sound are as they were").toBeCloseTo(small.buffer.length, -4);

  await chooseInAttachSheet(annas, "Record video");
  await button(annas, "Start recording").click();
  // The stream is taken hold of while its view is on screen, so that it can still be asked after
  // the recording. A stream is active as long as one of its tracks is live.
  const stream = await annas
    .locator("dialog video")
    .evaluateHandle((view: HTMLVideoElement) => view.srcObject as MediaStream);
  // Waits until the timer has left 0:00 and 0:01, so that about two seconds are filmed.
  await expect(annas.getByRole("timer")).not.toHaveText(/0:0[01]/);
  await button(annas, "Stop recording").click();
  await expect(button(annas, "Remove attachment")).toBeVisible();
  expect(await stream.evaluate(({ active }) => active), "the camera is off").toBe(false);
  await sendAttachments(annas);
  await fetchNewest(3);

  // The video's sound swells from beginning to end, and sent as a sound file its bars say so.
  await sendFile(annas, { ...video, name: "tone.m4a", mimeType: "audio/mp4" });
  const analyses = async () => (await mediaOnPhone(annas)).filter((path) => path.endsWith(".analysis.json"));
  // Four messages have been read by then: three videos and this sound.
  await expect(annas.getByTestId("ticks-read")).toHaveCount(4, PATIENT);
  const { waveform } = JSON.parse(String(await readOnPhone(annas, (await analyses())[0]!)));
  // Of the 30 bars, one near the beginning, the middle and the end should be about 0.1, 0.5 and 1.
  // A precision of 0.5 gives a tolerance of about 0.16, which still keeps the three apart.
  expect([waveform.length, waveform[2], waveform[15], waveform[28]]).toEqual([
    30,
    ...[0.1, 0.5, 1].map((level) => expect.closeTo(level, 0.5)),
  ]);
  await expectNoTemporaries(annas, boriss);
});

test("the compression of a video ends when it is cancelled", async ({ page }) => {
  const video = await aVideo(page, { width: 1280, height: 720, bitrate: 8_000_000 });
  const phone = await openHarness<typeof Storage>(page, "storage");
  // The bytes go into the page as base64, because the arguments of evaluate are serialized. The
  // abort comes from the callback that compressVideo calls, so the work is stopped once it is
  // under way and not before it starts.
  const outcome = await phone.evaluate(async ({ files, compressVideo, outcomeOf }, base64) => {
    const path = `${files.cacheDir}/clip.mp4`;
    await files.writeBase64(path, base64);
    const abort = new AbortController();
    const target = { maxSize: 640, bitrate: 500_000 };
    return outcomeOf(compressVideo(path, target, () => abort.abort(), abort.signal));
  }, video.buffer.toString("base64"));
  // The source is all that may be left in the folder: a half-written result has to be gone.
  expect([outcome, await filesOnPhone(page, "Caches")]).toEqual(["BAD_VIDEO", ["/main/Caches/clip.mp4"]]);
});

test("a conversion that hangs is given up, and the next one works", async ({ page }) => {
  // The clock must be in place before the app sets its timers, or runFor could not move them.
  await page.clock.install();
  const video = await aVideo(page, { width: 1280, height: 720, bitrate: 8_000_000 });
  const phone = await openHarness<typeof Storage>(page, "storage");
  await phone.evaluate(
    ({ files }, base64) => files.writeBase64(`${files.cacheDir}/clip.mp4`, base64),
    video.buffer.toString("base64"),
  );
  const compress = () =>
    phone.evaluate(({ files, compressVideo, outcomeOf }) =>
      outcomeOf(compressVideo(`${files.cacheDir}/clip.mp4`, { maxSize: 640, bitrate: 500_000 }, () => {})),
    );
  // Starts the work without waiting for it, gives it a real second to reach the point where it
  // hangs, and then moves the page's clock on by a minute, so that the time limit strikes without
  // a real minute passing.
  const compressForAMinute = async () => {
    const outcome = compress();
    await page.waitForTimeout(1000);
    await page.clock.runFor(60_000);
    return outcome;
  };

  expect(await compress()).toBe("ok");
  // Looks up the newest worker at each call, since the one from before may have been given up. The
  // successful run above makes sure that there is one.
  const coder = () => page.workers().at(-1)!;
  await coder().evaluate(() => {
    // Chunks vanish and flush never settles, so the decoder reports neither a result nor an error.
    // These changes are not undone, so the next "ok" shows that the changed worker is no longer in
    // use.
    VideoDecoder.prototype.decode = () => {};
    VideoDecoder.prototype.flush = () => new Promise(() => {});
  });
  expect(await compressForAMinute(), "with a silent decoder").toBe("SILENT");
  expect(await compress()).toBe("ok");
  // The worker ends itself without telling the page, which is left waiting for an answer.
  await coder().evaluate(() => close());
  expect(await compressForAMinute(), "in a killed worker").toBe("SILENT");
  expect(await compress()).toBe("ok");
});

test("a file of 30 MB arrives byte for byte after a pause, a lost connection and a reload", async ({
  page: annas,
  newPhone,
  backend,
}, testInfo) => {
  const boriss = await newPhone();
  const { boris } = await twoInChat(annas, boriss, backend);
  // Random bytes have no repeating pattern, so a piece that is lost, doubled or swapped shows in
  // the comparison.
  const content = randomBytes(30_000_000);
  await writeFile(testInfo.outputPath("survey.zip"), content);
  const setLine = await lineOf(annas);
  const bubble = annas.getByTestId("file-bubble");
  // The pattern takes 1 to 99: not 0, when nothing has gone out yet, and not 100, when there is
  // nothing left to interrupt.
  const inMidUpload = () =>
    expect(bubble.getByRole("progressbar")).toHaveAttribute("aria-valuenow", /^[1-9]\d?$/, PATIENT);

  // At this pace 30 MB take about half a minute, which leaves time for the three interruptions.
  await setLine(1_000_000);
  await sendFile(annas, testInfo.outputPath("survey.zip"));
  await inMidUpload();
  await button(annas, "Pause").click();
  await expect(bubble.getByText("↑")).toBeVisible();
  await expectNoTemporaries(annas);
  await button(annas, "Resume").click();

  await inMidUpload();
  // The check is handed to the restart, so the clock sign is awaited as part of it. Afterwards the
  // upload must go on without a press.
  await backend.restart(() => expect(button(annas, "Pause")).toHaveText("🕓", PATIENT));

  await inMidUpload();
  // The reload drops what the page held in memory, so the upload has to go on from what is stored
  // on the phone.
  await annas.reload();
  await setLine(-1);
  await openChatWith(annas, boris);
  await expect(annas.getByTestId("ticks-read")).toBeVisible(PATIENT);

  await boriss.getByText("survey.zip").click();
  await expect.poll(() => mediaOnPhone(boriss), PATIENT).toHaveLength(1);
  await expect(boriss.getByTestId("file-bubble").getByRole("progressbar")).toBeHidden();
  // The first press fetched the file into the app; this one hands it out as a download.
  const saved = await downloadOf(boriss, () => boriss.getByText("survey.zip").click());
  expect([saved.name, saved.bytes.equals(content)]).toEqual(["survey.zip", true]);
  // Three interruptions must not have made a second message.
  await expect(boriss.getByTestId("file-bubble")).toHaveCount(1);
  expectNeverInTheClear(backend, content, "survey.zip");
  await expectNoTemporaries(annas, boriss);
});

test("a page and a picture from a hostile peer do no harm", async ({ page: mallorys, newPhone, backend }) => {
  const boriss = await newPhone();
  const mallory = await openHarness<typeof HostilePeer>(mallorys, "hostilePeer");
  await twoInChat(mallorys, boriss, backend);
  await sendMessage(mallorys, "Hello");
  // The first message makes the chat that the forged ones go into.
  await expect(boriss.getByText("Hello", { exact: true }).last()).toBeVisible();
  // The claims travel apart from the bytes, so they can contradict them. The "as const" keeps the
  // pair a tuple, so that each part has its own type in the page.
  const send = (bytes: Buffer, claims: HostilePeer.Claims) =>
    mallory.evaluate((app, [base64, claims]) => app.sendForged(base64, claims), [
      bytes.toString("base64"),
      claims,
    ] as const);

  await send(pngBomb(), { mediaKind: "photo", mime: "image/png", width: -1, height: 0, blurhash: "no hash" });
  // A good photo after the bad one shows that the chat still takes and draws pictures.
  await send(aPhoto("fine.jpg").buffer, { mediaKind: "photo", mime: "image/jpeg" });
  await expect(shownPictures(boriss).last()).toHaveJSProperty("naturalWidth", 512);
  await expect(boriss.getByTestId("media-picture")).toHaveCount(2);

  // Run within the app's origin, this script would leave a mark in its storage, which is looked
  // for at the end.
  const script = Buffer.from("<script>localStorage.stolen = 'keys'</script>");
  for (const [index, mime] of ["text/html", "image/png, text/html", "image/svg+xml"].entries()) {
    const fileName = `../prize-${index}.html`;
    await send(script, { mediaKind: "file", mime, fileName });
    const bubble = boriss.getByTestId("file-bubble").filter({ hasText: fileName });
    await bubble.click();
    // Two media files are there already, so the first of these makes three, the next four and the
    // last five.
    await expect.poll(() => mediaOnPhone(boriss)).toHaveLength(3 + index);
    await expect(bubble.getByRole("progressbar")).toBeHidden();
    // The path in front of the claimed name must not reach the download: "../prize-0.html" is
    // saved as "prize-0.html".
    expect((await downloadOf(boriss, () => bubble.click())).name).toBe(`prize-${index}.html`);
  }
  // Pressing the files must not have opened one as a page of its own, so there is still a single
  // tab.
  expect(boriss.context().pages()).toHaveLength(1);
  expect(await boriss.evaluate(() => localStorage.stolen)).toBeUndefined();
  await expect(shownPictures(boriss), "the huge picture was never drawn").toHaveCount(1);
  await expectNoTemporaries(boriss);
});
