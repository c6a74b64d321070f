import { readdirSync, readFileSync } from "node:fs";
import { readFile } from "node:fs/promises";
import { join } from "node:path";
import type { Page } from "@playwright/test";
import type { TestBackend } from "../../support/backend";
import { landscapeJpeg } from "../../support/pictures";
import { expect, openHarness } from "../fixture";
import type * as SampleVideo from "../harness/sampleVideo.harness";
import { button } from "./account";
import { meet, openChatWith } from "./contacts";
import { filesOnPhone } from "./phoneFiles";
import { composer } from "./thread";

// Unless it says otherwise, each of these starts and ends in an open thread.

export interface DeviceFile {
  name: string;
  mimeType: string;
  buffer: Buffer;
}

/** Starts on two fresh pages, and ends with two new contacts who both have their chat open. */
export async function twoInChat(annas: Page, boriss: Page, backend: TestBackend) {
  const { anna, boris } = await meet(annas, boriss, backend);
  await Promise.all([openChatWith(annas, boris), openChatWith(boriss, anna)]);
  return { anna, boris };
}

export function aPhoto(name: string, look?: Parameters<typeof landscapeJpeg>[0]): DeviceFile {
  return { name, mimeType: "image/jpeg", buffer: landscapeJpeg(look) };
}

/** Films in a tab of its own. By default the video is small enough to be sent as it is. */
export async function aVideo(page: Page, recipe: Partial<SampleVideo.VideoRecipe> = {}): Promise<DeviceFile> {
  const studio = await page.context().newPage();
  const harness = await openHarness<typeof SampleVideo>(studio, "sampleVideo");
  const whole = { width: 640, height: 360, seconds: 3, bitrate: 800_000, comment: "", ...recipe };
  const base64 = await harness.evaluate(({ filmVideo }, whole) => filmVideo(whole), whole);
  await studio.close();
  return { name: "clip.mp4", mimeType: "video/mp4", buffer: Buffer.from(base64, "base64") };
}

export async function chooseInAttachSheet(page: Page, entry: string): Promise<void> {
  await button(page, "Attach").click();
  await button(page, entry).click();
}

async function pick(page: Page, entry: string, files: DeviceFile[] | string): Promise<void> {
  const [chooser] = await Promise.all([page.waitForEvent("filechooser"), chooseInAttachSheet(page, entry)]);
  await chooser.setFiles(files);
}

/** Leaves them waiting above an empty composer. */
export async function pickFromGallery(page: Page, files: DeviceFile[]): Promise<void> {
  await pick(page, "Photo or video from gallery", files);
  await expect(button(page, "Remove attachment")).toHaveCount(files.length);
}

export async function sendAttachments(page: Page, caption = ""): Promise<void> {
  await composer(page).fill(caption);
  await button(page, "Send").click();
  await expect(page.getByTestId("pending-attachments")).toBeHidden();
}

export async function sendFromGallery(page: Page, files: DeviceFile[], caption?: string): Promise<void> {
  await pickFromGallery(page, files);
  await sendAttachments(page, caption);
}

/** A file goes at once, with the draft as its caption. A large one is given by its path. */
export function sendFile(page: Page, file: DeviceFile | string): Promise<void> {
  return pick(page, "File", typeof file === "string" ? file : [file]);
}

/** The photos and posters that have loaded. */
export const shownPictures = (page: Page) => page.getByTestId("media-picture").locator("img");

/** Only avatars may stay in the cache. */
export async function expectNoTemporaries(...pages: Page[]): Promise<void> {
  for (const page of pages) {
    const leftovers = async () =>
      (await filesOnPhone(page, "Caches")).filter((path) => !path.includes("/avatars/"));
    await expect.poll(leftovers).toEqual([]);
  }
}

/** Every file in the backend's data folder, by its path there. */
export function filesAtBackend({ dataDir }: TestBackend): Map<string, () => Buffer> {
  const entries = readdirSync(dataDir, { recursive: true, withFileTypes: true }).filter((entry) =>
    entry.isFile(),
  );
  const paths = entries.map(({ parentPath, name }) => join(parentPath, name));
  return new Map(paths.map((path) => [path.slice(dataDir.length + 1), () => readFileSync(path)]));
}

export const blobsAtBackend = (backend: TestBackend) =>
  [...filesAtBackend(backend).keys()].filter((path) => path.startsWith("blobs/"));

export async function downloadOf(page: Page, press: () => Promise<unknown>) {
  const [download] = await Promise.all([page.waitForEvent("download"), press()]);
  return { name: download.suggestedFilename(), bytes: await readFile(await download.path()) };
}

/** Gives the function that limits the phone's line to so many bytes a second; -1 is no limit. */
export async function lineOf(page: Page) {
  const network = await page.context().newCDPSession(page);
  await network.send("Network.enable");
  return (uploadThroughput: number, downloadThroughput = -1) =>
    network.send("Network.emulateNetworkConditions", {
      offline: false,
      latency: 0,
      uploadThroughput,
      downloadThroughput,
    });
}
