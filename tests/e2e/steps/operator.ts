import type { Page } from "@playwright/test";
import type { TestBackend } from "../../support/backend";
import { expect } from "../fixture";
import type { Person } from "./account";

/**
 * Presses a button under the person's name on the operator's page, in a tab of its own beside `phone`.
 * `text` goes into the field of an action that has one.
 */
export async function operate(
  phone: Page,
  backend: TestBackend,
  { userName }: Pick<Person, "userName">,
  action: string,
  text?: string,
): Promise<void> {
  const page = await phone.context().newPage();
  await page.goto(backend.operatorUrl());
  const press = page.getByRole("button", { name: action, exact: true });
  const form = page
    .getByRole("region", { name: `@${userName}`, exact: true })
    .locator("form", { has: press });
  if (text !== undefined) await form.getByRole("textbox").fill(text);
  await form.locator(press).click();
  await expect(page.getByRole("status")).toContainText(`Done: ${action}`);
  await page.close();
  await phone.bringToFront();
}
