/*
 * Loads the app again and again and takes the median time until a chosen element exists, first
 * signed out and then signed in.
 */
import type { Page } from "@playwright/test";
import { test } from "../tests/e2e/fixture";
import { newPerson, signUp } from "../tests/e2e/steps/account";
import { median, report } from "./report";

const STARTS = 7;

/** From the beginning of the navigation to the first frame that holds the element. */
async function warmStartMs(page: Page, selector: string): Promise<number> {
  const times: number[] = [];
  for (let start = 0; start < STARTS; start++) {
    // Returning at the commit lets the wait begin while the page is still loading. Inside the
    // page, performance.now() counts from the navigation's start, and 0 keeps the wait going.
    await page.goto("/", { waitUntil: "commit" });
    const shownAt = await page.waitForFunction(
      (selector) => (document.querySelector(selector) ? performance.now() : 0),
      selector,
    );
    times.push(await shownAt.jsonValue());
  }
  return median(times);
}

test("a warm start", async ({ page, backend }) => {
  // This first load is not measured; it lets the later ones find a filled cache.
  await page.goto("/");
  report({ what: "to the sign-in form", value: await warmStartMs(page, "input"), unit: "ms", limit: 1000 });

  await signUp(page, backend, newPerson("Anna"));
  const value = await warmStartMs(page, "[data-testid=tabBar]");
  report({ what: "to the tabs of a signed-in user", value, unit: "ms", limit: 1000 });
});
