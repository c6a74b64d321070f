import type { Locator } from "@playwright/test";
import { expect } from "../fixture";

/** Presses the button that opens the cabinet, pays there, and comes back. Premium has a `term` to choose. */
export async function payInCabinet(opener: Locator, product: string, term?: string): Promise<void> {
  const phone = opener.page();
  const [cabinet] = await Promise.all([phone.context().waitForEvent("page"), opener.click()]);
  await expect(cabinet.getByRole("heading", { name: product })).toBeVisible();
  await expect(cabinet.getByText("no money moves")).toBeVisible();
  if (term) await cabinet.getByLabel(term).check();
  await cabinet.getByRole("button", { name: "Pay" }).click();
  await expect.poll(() => cabinet.isClosed() || !cabinet.url().includes("/cabinet")).toBe(true);
  await cabinet.close();
  await phone.bringToFront();
}
