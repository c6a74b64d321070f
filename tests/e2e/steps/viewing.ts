import type { Locator, Page } from "@playwright/test";
import { expect } from "../fixture";
import { button } from "./account";

// Each of these starts and ends in an open thread, unless it says otherwise.

export const gallery = (page: Page) => page.getByTestId("gallery");

export async function sendVoiceMessage(page: Page, seconds: number): Promise<void> {
  await expect(async () => {
    // For a moment after a send, the button takes a press for the second half of a double tap.
    await button(page, "Record voice message").click({ timeout: 2000 });
    await expect(button(page, "Cancel recording")).toBeVisible({ timeout: 5000 });
  }).toPass();
  await expect(page.getByRole("timer")).toHaveText(secondsFrom(seconds));
  await button(page, "Send voice message").click();
}

/** Ends in the recorder, which reviews the clip. */
export async function recordVideoNote(page: Page, seconds: number): Promise<void> {
  await button(page, "Attach").click();
  await button(page, "Video message").click();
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
