import type { Page, Request } from "@playwright/test";

export const MAX_FIRST_LOAD_BYTES = 1_100_000;

/** Runs in the page, from its first moment. */
function noteWhenFormShows(): void {
  new MutationObserver((_, observer) => {
    if (!document.querySelector("input")) return;
    observer.disconnect();
    // The frame after next begins once the form has been painted.
    requestAnimationFrame(() =>
      requestAnimationFrame(() =>
        Object.assign(window, { formShown: { at: Date.now(), ms: performance.now() } }),
      ),
    );
  }).observe(document, { childList: true, subtree: true });
}

/** Opens the app on a page that has never seen it. Whatever was asked for before the sign-in form showed counts whole. */
export async function loadForTheFirstTime(page: Page, address = "/") {
  const requests: Request[] = [];
  page.context().on("request", (request) => requests.push(request));
  await page.addInitScript(noteWhenFormShows);
  await page.goto(address, { waitUntil: "commit" });
  const shown = await (
    await page.waitForFunction((): { at: number; ms: number } => Reflect.get(window, "formShown"))
  ).jsonValue();

  let bytes = 0;
  const paths: string[] = [];
  for (const request of [...requests]) {
    const response = await request.response();
    if (!response || request.timing().startTime > shown.at) continue;
    const headers = await response.allHeaders();
    bytes += Number(headers["content-length"] ?? 0) + JSON.stringify(headers).length;
    paths.push(new URL(request.url()).pathname);
  }
  return { ms: shown.ms, bytes, paths };
}
