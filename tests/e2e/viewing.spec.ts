/*
 * Follows pictures, videos, voice messages and round notes from the sender's phone to the viewer
 * or player on the other one. Media is sent from one page and opened on the second, where fingers,
 * mouse and keys work the gallery. Long timeouts and polling allow for the upload, the download
 * and the animations. The recording tests also look at the devices themselves: whether the tracks
 * are stopped afterwards, and what happens when a microphone ends early.
 */
import type { Page } from "@playwright/test";
import { expect, test } from "./fixture";
import { button } from "./steps/account";
import { watchConnections } from "./steps/calls";
import { answerAlert, meet, openChatWith } from "./steps/contacts";
import { swipe, touch, way } from "./steps/fingers";
import { chatRow, createGroup, forwardToGroup, openChats, openGroupInfo } from "./steps/groups";
import { aPhoto, aVideo, sendFromGallery, twoInChat } from "./steps/media";
import { mediaOnPhone, readOnPhone } from "./steps/phoneFiles";
import { chooseInMessageMenu, leaveThread, message, sendMessage } from "./steps/thread";
import { gallery, playedSeconds, playVideoNote, recordVideoNote, sendVoiceMessage } from "./steps/viewing";

const at = (x: number, y = 420) => ({ x, y });

/** Answers how many tracks of a camera or microphone the page has opened, and how many are still live. */
async function watchDevices(page: Page) {
  // The array stays in the page and only a handle to it comes back, so each call of the returned
  // function counts the tracks as they are at that moment. Install this before the first
  // recording: streams opened earlier are not counted, and a reload would lose the wrapper.
  const tracks = await page.evaluateHandle(() => {
    const opened: MediaStreamTrack[] = [];
    // Bound, because getUserMedia fails when it is called without its mediaDevices object.
    const open = navigator.mediaDevices.getUserMedia.bind(navigator.mediaDevices);
    navigator.mediaDevices.getUserMedia = async (constraints) => {
      const stream = await open(constraints);
      opened.push(...stream.getTracks());
      return stream;
    };
    return opened;
  });
  return () =>
    tracks.evaluate((all) => ({
      opened: all.length,
      live: all.filter(({ readyState }) => readyState === "live").length,
    }));
}

test("an album is swiped and zoomed, a video seeks, and both are found again after a forward", async ({
  page,
  newPhone,
  backend,
}) => {
  test.slow();
  const borisPage = await newPhone();
  const { anna, boris } = await meet(page, borisPage, backend);
  // The group is needed only in the last step, as the target of both forwards.
  await createGroup(page, "Hiking", [boris]);
  await leaveThread(page);
  await Promise.all([openChatWith(page, boris), openChatWith(borisPage, anna)]);
  const viewer = gallery(borisPage);

  await test.step("the album", async () => {
    await sendFromGallery(page, [aPhoto("noon.jpg"), aPhoto("dusk.jpg", { hue: 20 })], "Our hills");
    const pictures = borisPage.getByTestId("media-picture");
    await expect(pictures).toHaveCount(2, { timeout: 60_000 });
    const pageScale = () => borisPage.evaluate(() => visualViewport?.scale);
    // The fingers move from 100 to 200 pixels apart, which should about double the scale of the
    // page itself. Opening the viewer then has to bring that scale back to 1.
    await touch(borisPage, [way([at(145), at(95)]), way([at(245), at(295)])]);
    await expect.poll(pageScale).toBeGreaterThan(1.5);
    // The enlarged page has moved away from where the test would press.
    await pictures.first().dispatchEvent("click");
    await expect(viewer).toContainText("1 of 2");
    await expect(viewer).toContainText("Our hills");
    await expect.poll(pageScale).toBe(1);

    await swipe(borisPage, at(320), at(60));
    await expect(viewer).toContainText("2 of 2");
    const box = async () => (await borisPage.getByTestId("gallery-picture").boundingBox())!;
    // Waits until the second picture has come to rest, so that the pinch starts from a known box.
    await expect.poll(box).toMatchObject({ x: 0, width: 390 });

    // The same pinch, now inside the viewer, doubles the width from 390 to 780. Its middle stays
    // at 195, so the left edge ends up near -195.
    await touch(borisPage, [way([at(145), at(95)]), way([at(245), at(295)])]);
    await expect.poll(async () => (await box()).width).toBeCloseTo(780, 0);
    // A zoomed picture pans up to its edge instead of turning the page.
    await swipe(borisPage, at(40), at(360));
    await expect.poll(async () => (await box()).x).toBeCloseTo(0, 0);
    await expect(viewer).toContainText("2 of 2");
    // With a zoomed picture Escape only undoes the zoom. The viewer stays open, and the same holds
    // after the zoom by mouse wheel below.
    await borisPage.keyboard.press("Escape");
    await expect.poll(box).toMatchObject({ x: 0, width: 390 });

    await borisPage.mouse.move(195, 420);
    await borisPage.mouse.wheel(0, -400);
    await expect.poll(async () => (await box()).width).toBeGreaterThan(500);
    await borisPage.keyboard.press("Escape");
    // At normal size a swipe downwards closes the viewer.
    await swipe(borisPage, at(195, 300), at(195, 500));
    await expect(viewer).toBeHidden();
  });

  await test.step("the video", async () => {
    await sendFromGallery(page, [await aVideo(page, { width: 320, height: 240, seconds: 4 })]);
    const poster = borisPage.getByTestId("media-box");
    await poster.click({ timeout: 60_000 });
    // The badge shows that the video is ready to open after the first press. The second press
    // brings it up in the viewer.
    await expect(poster.getByTestId("play-badge")).toBeVisible();
    await poster.click();
    const length = () => viewer.locator("video").evaluate((video: HTMLVideoElement) => video.duration);
    // The duration is NaN until the metadata has loaded, and NaN is not greater than 2, so the
    // poll goes on until a real length is there.
    await expect.poll(length).toBeGreaterThan(2);

    const track = viewer.getByRole("progressbar", { name: "Playback position" });
    // A press in the middle of the track has to land at half the length. The length is read from
    // the video, not assumed to be 4 seconds, and the comparison allows half a second either way.
    await track.click({ position: { x: (await track.boundingBox())!.width / 2, y: 14 } });
    await expect.poll(() => playedSeconds(viewer)).toBeCloseTo((await length()) / 2, 0);
    await button(borisPage, "Full screen").click();
    await expect.poll(() => borisPage.evaluate(() => document.fullscreenElement !== null)).toBe(true);
    await button(borisPage, "Exit full screen").click();
    // It plays on to its end, and there returns to its beginning.
    await button(borisPage, "Play").click();
    await expect.poll(() => playedSeconds(viewer)).toBe(0);
    await expect(button(borisPage, "Play")).toBeVisible();
  });

  await test.step("forwarding", async () => {
    await button(borisPage, "Actions").click();
    await button(borisPage, "Forward").click();
    await forwardToGroup(borisPage, "Hiking");

    const text = "The route: https://example.com/route";
    await sendMessage(page, text);
    await chooseInMessageMenu(borisPage, text, "Forward");
    await button(borisPage, "Forward").click();
    await forwardToGroup(borisPage, "Hiking");

    await leaveThread(page);
    await openChats(page);
    await chatRow(page, "Hiking").click();
    // Boris forwarded it, but Anna wrote the text, so on her own page the origin reads as "You".
    await expect(message(page, text)).toContainText("Forwarded from You");
    await openGroupInfo(page);
    await button(page, "Media, files and links").click();
    const list = page.getByTestId("shared-list");
    // The first press fetches the video from the blob that the server has copied.
    await expect(async () => {
      // The block is retried as a whole. The tile is pressed again only while the viewer is
      // hidden, since an open viewer would be in the way of the press.
      if (await gallery(page).isHidden()) await list.getByTestId("shared-tile").click({ timeout: 10_000 });
      await expect(gallery(page)).toBeVisible({ timeout: 3000 });
    }).toPass();
    // The width is 0 until the video has loaded, so 320, the width it was made with, proves that
    // the forwarded copy can really be decoded.
    await expect
      .poll(() =>
        gallery(page)
          .locator("video")
          .evaluate((video: HTMLVideoElement) => video.videoWidth),
      )
      .toBe(320);
    await button(page, "Close").click();
    await page.getByRole("button", { name: /^Links/ }).click();
    await expect(list.getByText("example.com", { exact: true })).toBeVisible();
  });
});

test("a voice message and a round note play at the other end, and leave no device on", async ({
  page,
  newPhone,
  backend,
}) => {
  test.slow();
  const borisPage = await newPhone();
  const { anna, boris } = await meet(page, borisPage, backend);
  await Promise.all([openChatWith(page, boris), openChatWith(borisPage, anna)]);
  const devices = await watchDevices(page);

  await sendVoiceMessage(page, 4);
  // One microphone track was opened and none is live, so the recorder has let go of the device.
  await expect.poll(devices).toEqual({ opened: 1, live: 0 });
  const voice = borisPage.getByTestId("audio-bubble");
  const waveform = voice.getByRole("progressbar", { name: "Playback position" });
  const played = async () => Number(await waveform.getAttribute("aria-valuenow"));
  await button(borisPage, "Listen").click({ timeout: 60_000 });
  // The short interval catches the position while the sound is still playing. Once it is over,
  // Listen is back.
  await expect.poll(played, { intervals: [50] }).toBeGreaterThan(0);
  await expect(button(borisPage, "Listen")).toBeVisible();
  // The fake microphone beeps once a second, so the bars are not all alike.
  const heights = await waveform.evaluate((bars) => [...bars.children].map((bar) => bar.clientHeight));
  expect(new Set(heights).size).toBeGreaterThan(2);
  // A file in fragments names no length, and in Firefox nobody could skip in it.
  const sound = (await mediaOnPhone(borisPage)).find((path) => path.endsWith(".m4a"));
  expect((await readOnPhone(borisPage, sound!)).includes("moof")).toBe(false);

  await button(page, "Attach").click();
  await button(page, "Video message").click();
  // The square that is cut out of the middle is all that the window shows.
  const framed = (await page.getByTestId("camera").boundingBox())!;
  expect(framed.width).toBeCloseTo(framed.height, 0);
  await button(page, "Cancel").click();

  await recordVideoNote(page, 4);
  // The count runs on from the voice message: its one track and four more, opened since then for
  // the cancelled camera and the recorded note. All of them must have ended.
  await expect.poll(devices).toEqual({ opened: 5, live: 0 });
  await button(page, "Send").click();

  await playVideoNote(borisPage.getByTestId("video-note"));
});

test("a voice message whose microphone goes can still be sent", async ({ page, newPhone, backend }) => {
  await watchConnections(page);
  const boriss = await newPhone();
  await twoInChat(page, boriss, backend);
  await button(page, "Record voice message").click();
  // Matches from 00:02 up to 00:59, so at least two seconds are recorded before the microphone
  // goes.
  await expect(page.getByRole("timer")).toHaveText(/^00:(0[2-9]|[1-5]\d)/);
  // As when it is unplugged: Chromium's recorder does not stop by itself then.
  await page.evaluate(() => watchedMedia.captured[0]?.dispatchEvent(new Event("ended")));
  await expect(page.getByText("Microphone unavailable")).toBeVisible();
  await answerAlert(page, "OK");
  // What was recorded up to then must have been kept, so it can be sent after the alert.
  await button(page, "Send voice message").click();
  await expect(button(boriss, "Listen")).toBeVisible();
});
