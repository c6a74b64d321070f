import type { Locator, Page } from "@playwright/test";
import { expect } from "../fixture";
import { button } from "./account";
import type { DeviceFile } from "./media";
import { holdUntilShown } from "./thread";

/** Presses the entry that opens the picker, and ends on the crop screen, with the entry's sheet closed. */
export async function pickToCrop(entry: Locator, file: DeviceFile): Promise<void> {
  const [chooser] = await Promise.all([entry.page().waitForEvent("filechooser"), entry.click()]);
  await chooser.setFiles(file);
  await entry.page().getByTestId("crop-stage").click({ trial: true });
  await entry.waitFor({ state: "detached" });
}

export async function saveCrop(page: Page): Promise<void> {
  await button(page, "Save").click();
  await expect(page.getByTestId("crop-stage")).toHaveCount(0, { timeout: 60_000 });
}

/** On the profile. Ends at the choice between the camera and a photo. */
export async function startMood(page: Page, kind: string): Promise<void> {
  await button(page, "New mood").click();
  await button(page, kind).click();
}

export async function chooseInMoodMenu(page: Page, kind: string, entry: string): Promise<void> {
  await holdUntilShown(button(page, kind), button(page, entry));
  await button(page, entry).click();
  await expect(button(page, entry)).toHaveCount(entry === "Delete" ? 1 : 0);
}

/** In a thread. Leaves the panel open. */
export async function openStickers(page: Page): Promise<void> {
  await button(page, "Emoji and stickers").click();
  await page.getByRole("tab", { name: "Stickers" }).click();
}
