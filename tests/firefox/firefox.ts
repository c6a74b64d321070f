import { launch, type Page, Puppeteer } from "puppeteer-core";
import { withoutPhoneBook } from "../e2e/fixture";

/** The microphone and the camera are made up, and need no leave. */
const PREFERENCES = {
  "intl.accept_languages": "en-US",
  "media.navigator.streams.fake": true,
  "media.navigator.permission.disabled": true,
  "media.autoplay.default": 0,
  // Only the window in front has the focus, and the others would wait for it before they list their devices.
  "media.devices.unfocused.enabled": true,
  // A machine without a network has no other address for a call.
  "media.peerconnection.ice.loopback": true,
};

/** Each person has a browser of their own: in a background tab no animation would ever end. */
export async function openFirefox(): Promise<Page> {
  const browser = await launch({
    browser: "firefox",
    executablePath: process.env.FIREFOX, // `npm test` finds the browser and sets this
    extraPrefsFirefox: PREFERENCES,
    defaultViewport: { width: 390, height: 844 },
  });
  const page = await browser.newPage();
  page.setDefaultTimeout(60_000);
  await page.evaluateOnNewDocument(withoutPhoneBook);
  // Without a screen the browser closes its file dialog at once, and the app would take that for the user's answer.
  await page.evaluateOnNewDocument(() =>
    addEventListener("cancel", (event) => event.stopPropagation(), true),
  );
  return page;
}

// The library's own search by role and name reads the whole page each time, and makes the test last minutes.
Puppeteer.registerCustomQueryHandler("named", {
  queryAll: (root, name) =>
    [...(root as Element).querySelectorAll("button, input, textarea, [role], [contenteditable]")].filter(
      (element) => (element.getAttribute("aria-label") ?? element.textContent?.trim()) === name,
    ),
});

/** The button, the tab or the field of this name. */
export const control = (page: Page, name: string) => page.locator(`::-p-named(${name})`);

export const press = (page: Page, name: string) => control(page, name).click();

export const pressText = (page: Page, text: string) => page.locator(`::-p-text(${text})`).click();
