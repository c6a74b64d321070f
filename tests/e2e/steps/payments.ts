import type { Locator } from "@playwright/test";
import { expect } from "../fixture";

/** Presses the button that opens the cabinet and pays there; its tab then closes. Premium has a `term` to choose. */
export async function payInCabinet(opener: Locator, product: string, term?: string): Promise<void> {
  const phone = opener.page();
  const [cabinet] = await Promise.all([phone.context().waitForEvent("page"), opener.click()]);
  await expect(cabinet.getByRole("heading", { name: product })).toBeVisible();
  await expect(cabinet.getByText("no money moves")).toBeVisible();
  if (term) await cabinet.getByLabel(term).check();
  await Promise.all([cabinet.waitForEvent("close"), cabinet.getByRole("button", { name: "Pay" }).click()]);
  await phone.bringToFront();
}
