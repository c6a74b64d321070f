import type { Page } from "@playwright/test";
import { expect } from "../fixture";
import { button, type Person } from "./account";

export interface WatchedMedia {
  connections: RTCPeerConnection[];
  captured: MediaStreamTrack[];
  sounds: HTMLMediaElement[];
}

declare global {
  /** In a page that `watchConnections` has prepared. */
  var watchedMedia: WatchedMedia;
}

/** Call it before the page is loaded. It notes the connections, devices and sounds of the page, and changes none. */
export async function watchConnections(page: Page): Promise<void> {
  await page.addInitScript(() => {
    const watched: WatchedMedia = { connections: [], captured: [], sounds: [] };
    globalThis.watchedMedia = watched;
    window.RTCPeerConnection = class extends RTCPeerConnection {
      constructor(configuration?: RTCConfiguration) {
        super(configuration);
        watched.connections.push(this);
      }
    };
    window.Audio = class extends Audio {
      constructor(source?: string) {
        super(source);
        watched.sounds.push(this);
      }
    };
    const { mediaDevices } = navigator;
    const capture = mediaDevices?.getUserMedia.bind(mediaDevices);
    if (!capture) return;
    mediaDevices.getUserMedia = async (constraints) => {
      const stream = await capture(constraints);
      watched.captured.push(...stream.getTracks());
      return stream;
    };
  });
}

/** For each open connection, the energy and the seconds of all the sound that has been heard through it. */
export function heardSoFar(page: Page): Promise<{ energy: number; seconds: number }[]> {
  return page.evaluate(() =>
    Promise.all(
      watchedMedia.connections
        .filter(({ connectionState }) => connectionState !== "closed")
        .map(async (connection) => {
          const entries = [...(await connection.getStats()).values()];
          const sound = entries.find(({ type, kind }) => type === "inbound-rtp" && kind === "audio");
          return { energy: sound?.totalAudioEnergy ?? 0, seconds: sound?.totalSamplesDuration ?? 0 };
        }),
    ),
  );
}

/** The browser's made-up microphone beeps once a second, so a window of two holds a beep. */
const WINDOW_SECONDS = 2;
const AUDIBLE_ENERGY = 1e-4;

/** Listens for two seconds of sound, however long those take, and counts the connections that carried a voice. */
async function countVoices(page: Page): Promise<number> {
  const before = await heardSoFar(page);
  if (before.length === 0) return Number.NaN;
  let after = before;
  await expect
    .poll(
      async () => {
        after = await heardSoFar(page);
        return after.every(({ seconds }, index) => seconds - (before[index]?.seconds ?? 0) >= WINDOW_SECONDS);
      },
      { intervals: [200], timeout: 30_000 },
    )
    .toBe(true);
  return after.filter(({ energy }, index) => energy - (before[index]?.energy ?? 0) > AUDIBLE_ENERGY).length;
}

export async function expectVoices(page: Page, count: number): Promise<void> {
  await expect.poll(() => countVoices(page), { timeout: 60_000 }).toBe(count);
}

export function isRingbackHeard(page: Page): Promise<boolean> {
  return page.evaluate(() =>
    watchedMedia.sounds.some(
      ({ src, paused, currentTime }) => src.includes("ringback") && !paused && currentTime > 0,
    ),
  );
}

/** The kinds of the devices that are open. */
export function openDevices(page: Page): Promise<string[]> {
  return page.evaluate(() =>
    watchedMedia.captured.flatMap(({ readyState, kind }) => (readyState === "live" ? kind : [])).sort(),
  );
}

export async function expectMovingPicture(page: Page, whose: "remote" | "own"): Promise<void> {
  const video = page.getByTestId(`${whose}-video`).locator("video").first();
  const picture = () =>
    video.evaluate((video: HTMLVideoElement) => {
      if (video.videoWidth === 0) return "";
      const canvas = Object.assign(document.createElement("canvas"), { width: 64, height: 36 });
      canvas.getContext("2d")?.drawImage(video, 0, 0, canvas.width, canvas.height);
      return canvas.toDataURL();
    });
  // Beside "no picture yet", it takes two different pictures.
  const seen = new Set([""]);
  await expect
    .poll(async () => seen.add(await picture()).size, { intervals: [100], timeout: 90_000 })
    .toBeGreaterThan(2);
}

/** From the Contacts tab. */
export function dial(page: Page, { name }: Person, kind: "voice" | "video" = "voice"): Promise<void> {
  return button(page, `${kind === "voice" ? "Call" : "Video call"} ${name}`).click();
}

export async function expectTalking(...pages: Page[]): Promise<void> {
  for (const page of pages)
    await expect(page.getByTestId("active-call").getByText(/^\d\d:\d\d$/)).toBeAttached();
}

/**
 * Over a picture the controls hide by themselves, and a tap brings them back. On a busy machine they may hide
 * again before a finger would arrive, so the press is handed to the button itself.
 */
export async function pressCallControl(page: Page, name: string | RegExp): Promise<void> {
  if (await button(page, "Show call controls").count()) await page.touchscreen.tap(200, 400);
  const control = page.getByTestId("active-call").getByLabel(name, { exact: true });
  await control.and(page.locator("button:enabled")).dispatchEvent("click");
}

/** No screen, no device, no connection and no sound is left of the call. */
export async function expectCallOver(...pages: Page[]): Promise<void> {
  for (const page of pages) {
    await expect(page.getByTestId("active-call").or(page.getByText("INCOMING CALL"))).toHaveCount(0);
    await expect.poll(() => openDevices(page)).toEqual([]);
    await expect.poll(() => heardSoFar(page)).toEqual([]);
    await expect.poll(() => isRingbackHeard(page)).toBe(false);
  }
}

/** From a direct chat. */
export async function callByVoice(page: Page): Promise<void> {
  // A contact card in the thread has such a button too.
  await button(page, "Call").first().click();
  await button(page, "Voice call").click();
  await expect(button(page, "End call")).toBeVisible();
}

export async function hangUp(page: Page): Promise<void> {
  await button(page, "End call").click();
  await expect(button(page, "End call")).toBeHidden();
}
