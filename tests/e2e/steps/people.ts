import { writeFile } from "node:fs/promises";
import type { Locator, Page } from "@playwright/test";
import { expect, test } from "../fixture";
import { button } from "./account";
import { chooseInAttachSheet } from "./media";
import { holdUntilShown } from "./thread";

/** The numbers by the names under which they are saved. */
export type Book = Record<string, string>;

/** Waits for the card that explains the upload. The first start takes long on a busy machine. */
export async function answerDisclosure(page: Page, answer: "Continue" | "Not now"): Promise<void> {
  const accept = page.getByTestId("contactsDisclosure.continue");
  await expect(accept).toBeVisible({ timeout: 60_000 });
  await (answer === "Continue" ? accept : button(page, answer)).click();
}

/** Answers the browser's question for the contacts with a file. */
export async function handOverBook(page: Page, book: Book): Promise<void> {
  const cards = Object.entries(book).map(
    ([name, phone]) => `BEGIN:VCARD\nFN:${name}\nTEL:${phone}\nEND:VCARD\n`,
  );
  // A file that is given as bytes would be decoded by the page itself, and hold it up.
  const path = test.info().outputPath(`${crypto.randomUUID()}.vcf`);
  await writeFile(path, cards.join(""));
  const [chooser] = await Promise.all([
    page.waitForEvent("filechooser"),
    button(page, "Choose a file").click(),
  ]);
  await chooser.setFiles(path);
}

/** From anywhere on the main tabs. */
export async function openPrivacy(page: Page): Promise<void> {
  await button(page, "Settings").click();
  await page.getByRole("button", { name: /^Privacy/ }).click();
}

/** In an open thread. Only one person may have this name. */
export async function sendCard(page: Page, name: string): Promise<void> {
  await chooseInAttachSheet(page, "Contact");
  await page.getByRole("textbox", { name: "Search", exact: true }).fill(name);
  await page.getByTestId("contactPickList").getByText(name, { exact: true }).click();
  await expect(contactBubble(page, name)).toBeVisible();
}

export const contactBubble = (page: Page, name: string) =>
  page.getByTestId("contact-bubble").filter({ hasText: name });

/** In an open thread. Ends on the offer to block the sender. */
export async function reportMessage(target: Locator, reason: string): Promise<void> {
  const page = target.page();
  const menu = page.getByTestId("message-menu");
  await holdUntilShown(target, menu);
  await menu.getByRole("button", { name: "Report", exact: true }).click();
  await button(page, reason).click();
  // The second half of a double press lands beside the smaller card of the next step, and must not close it.
  await button(page, "Next").dblclick();
  await button(page, "Send report").click();
  await expect(button(page, "Block")).toBeVisible();
}
