import type { Locator, Page } from "@playwright/test";
import { expect } from "../fixture";
import { button, field } from "./account";

export const PIN = "2468";

/** A row of the settings, whose name goes on with its subtitle. */
export const settingsRow = (page: Page, title: string): Locator =>
  page.getByRole("button", { name: new RegExp(`^${title}`) });

/** From anywhere on the main tabs. */
export async function openSecurity(page: Page): Promise<void> {
  await button(page, "Settings").click();
  await button(page, "Security").click();
}

/** From anywhere on the main tabs. */
export async function openBackup(page: Page): Promise<void> {
  await button(page, "Settings").click();
  await button(page, "Chats and media").click();
  await settingsRow(page, "Chat backup").click();
}

/** On the screen that asks for a new PIN, whose title is given. Ends when that screen has gone. */
export async function choosePin(page: Page, pin = PIN, title = "Create a PIN"): Promise<void> {
  await field(page, title).fill(pin);
  await field(page, "Repeat PIN").fill(pin);
  await expect(page.getByText("Repeat PIN")).toHaveCount(0);
}

/** Starts and ends on the main tabs. */
export async function setPin(page: Page, pin = PIN): Promise<void> {
  await openSecurity(page);
  await button(page, "Zuna PIN Not set").click();
  await choosePin(page, pin);
  await expect(button(page, "Zuna PIN Set")).toBeVisible();
  await button(page, "Back").click();
}

/** From anywhere on the main tabs, on a phone that makes no backups by itself and has not been told the PIN. */
export async function backUpNow(page: Page): Promise<void> {
  await openBackup(page);
  await button(page, "Back up now").click();
  await field(page, "Enter Zuna PIN").fill(PIN);
}

/** On the backup screen, where it waits for the first backup. Ends on the recovery key, and gives it. */
export async function showRecoveryKey(page: Page): Promise<string> {
  await expect(settingsRow(page, "Zuna PIN Set")).toBeVisible({ timeout: 120_000 });
  await settingsRow(page, "Recovery key").click();
  return page.getByText(/^([0-9A-F]{4}[-\s]){15}[0-9A-F]{4}$/).innerText();
}
