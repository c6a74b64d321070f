import type { Page } from "@playwright/test";
import type { TestBackend } from "../../support/backend";
import { expect } from "../fixture";
import { button, expectSignedIn, field, type Person, submitSignIn } from "./account";
import { operate } from "./operator";
import { PIN, settingsRow } from "./security";

/** From anywhere on the main tabs. */
export async function openDevices(page: Page): Promise<void> {
  await button(page, "Settings").click();
  await settingsRow(page, "Privacy").click();
  await settingsRow(page, "Devices").click();
}

/** Signs in while the account has a primary phone, and stops on the screen on which this one waits. */
export async function askToBecomePrimary(page: Page, person: Person): Promise<void> {
  await submitSignIn(page, person);
  await expect(page.getByText(/^This phone will become primary in/)).toBeVisible({ timeout: 60_000 });
}

/** Takes the account over from its primary phone by waiting, and ends on the main tabs. */
export async function signInOnNewPhone(page: Page, backend: TestBackend, person: Person): Promise<void> {
  await askToBecomePrimary(page, person);
  await operate(page, backend, person, "End the wait of the new phone");
  await expectSignedIn(page);
}

/** Starts the app as a tablet, and gives the code under its QR code. */
export async function openTablet(page: Page): Promise<string> {
  await page.goto("/?device=tablet");
  return page.getByText(/^\w{4}-\w{4}$/).innerText();
}

/** Opens the admin console in a tab beside the phone, and gives that tab and its code. */
export async function openConsole(phone: Page): Promise<{ tab: Page; code: string }> {
  const tab = await phone.context().newPage();
  await tab.goto("/console");
  const code = await tab.getByText(/^ADM-/).innerText();
  await phone.bringToFront();
  return { tab, code };
}

/** Confirms the new phone by the PIN. Ends when it is the account's primary one and offers the backup. */
export async function moveAccountTo(phone: Page, person: Person): Promise<void> {
  await askToBecomePrimary(phone, person);
  await field(phone, "Zuna PIN").fill(PIN);
  await expect(phone.getByText("Backup found")).toBeVisible({ timeout: 120_000 });
}
