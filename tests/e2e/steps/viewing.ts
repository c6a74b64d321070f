import type { Locator, Page } from "@playwright/test";
import { expect } from "../fixture";
import { button } from "./account";

// Each of these starts and ends in an open thread, unless it says otherwise.

interface Point {
  x: number;
  y: number;
}

interface PickedFile {
  name: string;
  mimeType: string;
  buffer: Buffer;
}

export const gallery = (page: Page) => page.getByTestId("gallery");

/** A sun over hills, in the given hue. */
export async function drawnPhoto(page: Page, hue: number): Promise<PickedFile> {
  const address = await page.evaluate((hue) => {
    const canvas = Object.assign(document.createElement("canvas"), { width: 1200, height: 900 });
    const context = canvas.getContext("2d")!;
    const discs = [
      [hue, 80, 600, 450, 900],
      [45, 65, 880, 220, 110],
      [hue + 30, 45, 300, 1100, 620],
      [hue + 50, 32, 950, 1250, 680],
    ] as const;
    for (const [tint, lightness, x, y, radius] of discs) {
      context.fillStyle = `hsl(${tint} 65% ${lightness}%)`;
      context.beginPath();
      context.arc(x, y, radius, 0, 2 * Math.PI);
      context.fill();
    }
    return canvas.toDataURL("image/jpeg");
  }, hue);
  return {
    name: `${hue}.jpg`,
    mimeType: "image/jpeg",
    buffer: Buffer.from(address.split(",")[1]!, "base64"),
  };
}

/** At least this many seconds of the fake camera. */
export async function filmedVideo(page: Page, seconds: number): Promise<PickedFile> {
  const bytes = await page.evaluate(async (seconds) => {
    const stream = await navigator.mediaDevices.getUserMedia({ video: { width: 320, height: 240 } });
    const recorder = new MediaRecorder(stream, {
      mimeType: "video/mp4;codecs=avc1.42E01E",
      videoBitsPerSecond: 200_000,
    });
    const recorded = new Promise<BlobEvent>((resolve) => recorder.addEventListener("dataavailable", resolve));
    recorder.onstart = () => setTimeout(() => recorder.stop(), seconds * 1000);
    recorder.start();
    const { data } = await recorded;
    for (const track of stream.getTracks()) track.stop();
    return [...new Uint8Array(await data.arrayBuffer())];
  }, seconds);
  return { name: "clip.mp4", mimeType: "video/mp4", buffer: Buffer.from(bytes) };
}

export async function sendPicked(page: Page, files: PickedFile[], caption = ""): Promise<void> {
  await button(page, "Attach").click();
  const chooser = page.waitForEvent("filechooser");
  await button(page, "Photo or video from gallery").click();
  await (await chooser).setFiles(files);
  await expect(button(page, "Remove attachment")).toHaveCount(files.length);
  await page.getByTestId("composer-input").fill(caption);
  await button(page, "Send").click();
}

export async function sendVoiceMessage(page: Page, seconds: number): Promise<void> {
  await expect(async () => {
    // For a moment after a send, the button takes a press for the second half of a double tap.
    await button(page, "Record voice message").click({ timeout: 2000 });
    await expect(button(page, "Cancel recording")).toBeVisible({ timeout: 5000 });
  }).toPass();
  await expect(page.getByText(secondsFrom(seconds))).toBeVisible();
  await button(page, "Send voice message").click();
}

/** Ends in the recorder, which reviews the clip. */
export async function recordVideoNote(page: Page, seconds: number): Promise<void> {
  await button(page, "Attach").click();
  await button(page, "Video message").click();
  await expect.poll(() => playedSeconds(page.getByTestId("camera"))).toBeGreaterThan(0);
  await button(page, "Start recording").click();
  await expect(page.getByRole("timer")).toHaveText(secondsFrom(seconds));
  await button(page, "Stop").click();
  await expect(button(page, "Pause")).toBeVisible({ timeout: 60_000 });
}

/** Plays it to its end, with picture and sound. */
export async function playVideoNote(note: Locator): Promise<void> {
  const viewer = note.page().getByTestId("video-note-viewer");
  const hasPlayed = (video: HTMLVideoElement) => ({
    side: [video.videoWidth, video.videoHeight],
    moves: video.currentTime > 0,
    sounds: !video.muted && Reflect.get(video, "webkitAudioDecodedByteCount") > 0,
  });
  // A press plays the note only once it has been fetched.
  await expect(async () => {
    if (await viewer.isHidden()) await note.click({ timeout: 10_000 });
    const seen = await viewer.locator("video").evaluate(hasPlayed, undefined, { timeout: 5000 });
    expect(seen).toEqual({ side: [640, 640], moves: true, sounds: true });
  }).toPass({ intervals: [100] });
  await expect(viewer).toBeHidden();
}

/** A busy machine may show a time too briefly to be seen, so every later one counts too. */
const secondsFrom = (seconds: number) => new RegExp(`^00:(0[${seconds}-9]|[1-5]\\d)`);

export const playedSeconds = (holder: Locator) =>
  holder.locator("video").evaluate((video: HTMLVideoElement) => video.currentTime);

/** Each finger goes from its first point to its second. */
export async function moveFingers(page: Page, ...fingers: [Point, Point][]): Promise<void> {
  const touch = await page.context().newCDPSession(page);
  const steps = 6;
  for (let step = 0; step <= steps; step++) {
    const touchPoints = fingers.map(([from, to], id) => ({
      id,
      x: from.x + ((to.x - from.x) * step) / steps,
      y: from.y + ((to.y - from.y) * step) / steps,
    }));
    await touch.send("Input.dispatchTouchEvent", {
      type: step === 0 ? "touchStart" : "touchMove",
      touchPoints,
    });
  }
  await touch.send("Input.dispatchTouchEvent", { type: "touchEnd", touchPoints: [] });
  await touch.detach();
}
