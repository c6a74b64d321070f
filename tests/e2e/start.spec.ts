/*
 * Covers what happens between opening the page and being able to use it: how much is loaded, what
 * is drawn first, and what a visitor sees when scripts or answers are late, broken or gone. Most
 * tests intercept requests, either to fail them, to hold them back or to answer in the server's
 * place, and then watch how the page recovers. Others record the layout or the focus step by step.
 * An interception has to be in place before the action that sends the request.
 */
import { readdirSync, readFileSync } from "node:fs";
import type { Locator, Page } from "@playwright/test";
import { PASSWORD, signUp as signUpOnWire } from "../support/wireClient";
import { expect, test } from "./fixture";
import { button, field, newPerson, openProfile, signUp } from "./steps/account";
import { loadForTheFirstTime, MAX_FIRST_LOAD_BYTES } from "./steps/firstLoad";
import { openBackup } from "./steps/security";

test("the first page shows", async ({ page }) => {
  await page.goto("/");
  await expect(field(page, "Login")).toBeEditable();
});

/** The libraries that are loaded at their first use, each with a text of its own that minifying leaves alone. */
const LAZY_LIBRARIES = {
  "libphonenumber-js": "country_calling_codes",
  "lottie-web": "bodymovin",
  "maplibre-gl": "maplibregl-canvas",
  mediabunny: "Mediabunny",
};

/**
 * Reads the built scripts from disk and looks for each library's mark in them. The names come back
 * in the order of `LAZY_LIBRARIES`, whatever the order of `paths`, so the result can be compared
 * with its keys.
 */
function lazyLibrariesIn(paths: string[]): string[] {
  const scripts = paths
    .filter((path) => /^\/assets\/.*\.js$/.test(path))
    .map((path) => readFileSync(`.build/tested${path}`, "utf8"));
  return Object.entries(LAZY_LIBRARIES)
    .filter(([, mark]) => scripts.some((script) => script.includes(mark)))
    .map(([name]) => name);
}

test("a first visit loads little until the sign-in form shows, and no heavy library", async ({ page }) => {
  const { bytes, paths } = await loadForTheFirstTime(page);
  // The lower bound catches a measurement that counted next to nothing, which would pass the upper
  // bound without meaning anything.
  expect(bytes).toBeGreaterThan(MAX_FIRST_LOAD_BYTES / 10);
  expect(bytes).toBeLessThanOrEqual(MAX_FIRST_LOAD_BYTES);

  const wholeBuild = readdirSync(".build/tested/assets").map((name) => `/assets/${name}`);
  // The whole build must contain every mark. If a library changed its text, the empty list
  // expected below would prove nothing.
  expect(lazyLibrariesIn(wholeBuild)).toEqual(Object.keys(LAZY_LIBRARIES));
  expect(lazyLibrariesIn(paths)).toEqual([]);
});

test("a screen that was never opened before opens without a connection", async ({ page, backend }) => {
  // The wait begins before signing up, because the app fetches this script by itself, without the
  // screen being opened.
  const script = page.waitForResponse("**/assets/BackupScreen-*.js");
  await signUp(page, backend, newPerson("Anna"));
  // A response is announced when its headers are in. The body must have arrived as well before the
  // connection is cut.
  await (await script).finished();
  await page.context().setOffline(true);
  await openBackup(page);
  await expect(button(page, "Back up now")).toBeVisible();
});

// The width decides which of the two the page becomes, and each has its own script to break off.
for (const { place, script, width } of [
  { place: "phone", script: "**/assets/entry-*.js", width: 390 },
  { place: "desk", script: "**/assets/desk-*.js", width: 1440 },
]) {
  test(`a ${place} whose script broke off starts over once the server answers, after 10 s at the earliest`, async ({
    page,
    backend,
  }) => {
    await page.setViewportSize({ width, height: 844 });
    await page.route(script, (route) => route.abort());
    // Only the app's own fetch of the start page fails. The navigation to the same address goes
    // through, so the document itself still loads.
    await page.route(`${backend.origin}/`, (route) =>
      route.request().resourceType() === "fetch" ? route.abort() : route.continue(),
    );
    const asked = page.waitForEvent("requestfailed", (request) => request.url() === `${backend.origin}/`);
    await page.goto("/");
    await asked;
    // The clock of the page counts milliseconds from the start of its navigation, so the first
    // failed question came more than 10 seconds after that.
    expect(await page.evaluate(() => performance.now())).toBeGreaterThan(10_000);

    await page.unrouteAll();
    await expect(place === "desk" ? page.getByTitle("Phone “main”") : field(page, "Login")).toBeVisible();
  });
}

const APPEARANCE_SCRIPT = "**/assets/SettingsAppearanceScreen-*.js";

test("a screen whose script does not come says so, and comes at the second try", async ({
  page,
  backend,
}) => {
  await page.route(APPEARANCE_SCRIPT, (route) => route.abort());
  await signUp(page, backend, newPerson("Anna"));
  await button(page, "Settings").click();
  await page.getByRole("button", { name: /^Appearance/ }).click();
  await expect(page.getByText("Couldn't load")).toBeVisible();
  // Only now can the script come, so the second try is the press on “Retry”.
  await page.unroute(APPEARANCE_SCRIPT);
  await button(page, "Retry").click();
  await expect(page.getByText("Dark", { exact: true })).toBeVisible();
});

test("where an update has removed a screen's script, the page is loaded anew at a press, and not before", async ({
  page,
  backend,
}) => {
  // The server answers, but has no such file, unlike the broken connection of the test before.
  await page.route(APPEARANCE_SCRIPT, (route) => route.fulfill({ status: 404 }));
  await signUp(page, backend, newPerson("Anna"));
  // A fetch of the start page gets a different text, as if a new build were out, while a real
  // navigation still receives the working page and can start the app again.
  await page.route(`${backend.origin}/`, (route) =>
    route.request().resourceType() === "fetch" ? route.fulfill({ body: "the next build" }) : route.continue(),
  );
  await button(page, "Settings").click();
  await page.getByRole("button", { name: /^Appearance/ }).click();
  await expect(page.getByText("Couldn't load")).toBeVisible();

  let loads = 0;
  // The listener is added after the first load, so it counts only the loads from here on.
  page.on("load", () => loads++);
  const triedAgain = page.waitForRequest(APPEARANCE_SCRIPT);
  // Cutting the hub makes the app ask for the script again without a press. That request has to
  // fail without reloading the page, as the zero below checks.
  await backend.cutHub();
  await triedAgain;
  await expect(page.getByText("Couldn't load")).toBeVisible();
  expect(loads).toBe(0);

  await button(page, "Retry").click();
  await expect.poll(() => loads).toBe(1);
  await expect(button(page, "Chats")).toBeVisible();
});

test("a restart goes straight to the tabs, and does not greet again", async ({ page, backend }) => {
  await signUp(page, backend, newPerson("Anna"));

  await page.reload();
  await button(page, "Calls").click();
  await expect(button(page, "Calls")).toHaveAttribute("aria-pressed", "true");
  await expect(page.getByText("Welcome to Zuna")).toHaveCount(0);
});

test("nothing moves away from a finger when the server's answers come", async ({ page, backend }) => {
  /** `open` ends where the answer is missing, and `late` is what it brings. */
  async function expectStill(call: string, open: () => Promise<unknown>, aim: Locator, late: Locator) {
    // The empty function only satisfies the compiler. The promise's executor runs at once and puts
    // `resolve` in its place.
    let answer = () => {};
    const held = new Promise<void>((resolve) => (answer = resolve));
    // Every matching request waits for the same promise. Once it is resolved, later ones pass
    // straight through.
    await page.route(`**/api/${call}*`, (route) => held.then(() => route.continue()));
    await open();
    // A trial click presses nothing, but waits until the button is visible, still and uncovered,
    // so that the place is not measured during an animation.
    await aim.click({ trial: true });
    const place = await aim.boundingBox();
    const answered = page.waitForResponse(`**/api/${call}*`);
    answer();
    await answered;
    await expect(late).toBeVisible();
    // Position and size must both be unchanged, to the fraction of a pixel.
    expect(await aim.boundingBox()).toEqual(place);
  }

  await signUp(page, backend, newPerson("Anna"));
  // Locators search only when they are used, so those for buttons that do not exist yet can be
  // made here.
  await expectStill("e2ee.getStatus", () => page.reload(), button(page, "Search"), button(page, "Create"));
  const premium = page.getByRole("button", { name: /^Zuna Premium/ });
  const openSettings = () => button(page, "Settings").click();
  await expectStill("payments.getPaymentOptions", openSettings, button(page, "Security"), premium);
  const newMood = button(page, "New mood");
  await expectStill("account.getMoodPhotos", () => openProfile(page), button(page, "Sign out"), newMood);
});

test("before the server has told anything else, the page wears the chosen look, or the system's", async ({
  page,
}) => {
  await page.goto("/");
  await expect(field(page, "Login")).toBeEditable();
  // This leaves the app for another page of the same origin, so that the next visit starts afresh
  // under the dark scheme.
  await page.goto("/api/health");
  await page.emulateMedia({ colorScheme: "dark" });
  // The handler never answers, so this script stays outstanding. That is why the navigations below
  // wait only for the commit and not for the load event.
  await page.route("**/build-values.js", () => {});
  await page.goto("/", { waitUntil: "commit" });
  await expect(page.locator("html")).toHaveAttribute("data-scheme", "dark");

  // The stored look says light while the system is still dark, so the next check shows that the
  // stored choice wins.
  await page.evaluate(() => localStorage.setItem("look:main", "en light round user"));
  await page.reload({ waitUntil: "commit" });
  await expect(page.locator("html")).toHaveAttribute("data-scheme", "light");
});

test("a page that slides in does not widen the layout, and the browser's back button closes it", async ({
  page,
}) => {
  await page.goto("/");
  await field(page, "Login").click();

  // The click and the recording run together inside the page. Driven from outside, the first
  // frames of the slide could pass unseen.
  const frames = await page.getByText(/^Can.t sign in/).evaluate(async (link: HTMLElement) => {
    const seen = [];
    const login = document.activeElement;
    link.click();
    // The loop ends after ten frames in a row in which another input has the focus and none
    // reaches beyond the edge. A single other frame sets the count back to 0, so nine still frames
    // and one moving one start it anew.
    for (let stillFrames = 0; stillFrames < 10; ) {
      await new Promise(requestAnimationFrame);
      const sticksOut = [...document.querySelectorAll("input")].some(
        (input) => input.getBoundingClientRect().right > 390,
      );
      const layout = `${innerWidth}x${innerHeight}, ${document.documentElement.scrollWidth} wide at ${visualViewport?.scale}`;
      seen.push({ layout, sticksOut });
      const hasCome = document.activeElement !== login && document.activeElement instanceof HTMLInputElement;
      stillFrames = hasCome && !sticksOut ? stillFrames + 1 : 0;
    }
    return seen;
  });
  // The new page's field comes from beyond the edge, although it has the focus already.
  expect(frames.map((frame) => frame.sticksOut)).toContain(true);
  // The set reduces all frames to their different layouts, and just one may remain: a single frame
  // that was wider or zoomed would add a second.
  expect([...new Set(frames.map((frame) => frame.layout))]).toEqual(["390x844, 390 wide at 1"]);

  await expect(field(page, "Login")).toHaveCount(0);
  await page.evaluate(() => history.back());
  await expect(field(page, "Login")).toBeEditable();
});

/** The names of the controls on which the focus stops, going round forwards and then backwards. */
async function tabStops(page: Page): Promise<string[]> {
  // A set, because going round meets the same control repeatedly. Steps on which no listed control
  // has the focus add nothing, and the sorted result does not depend on where the round began.
  const names = new Set<string>();
  for (const key of [...Array(6).fill("Tab"), ...Array(6).fill("Shift+Tab")]) {
    await page.keyboard.press(key);
    const controls = await page.locator(":is(button, input, [role=button], [role=tab]):focus").all();
    for (const control of controls) names.add(await control.innerText());
  }
  return [...names].sort();
}

test("the Tab key stays on a failed bootstrap's card", async ({ page, backend }) => {
  const { userName } = newPerson("Anna");
  const { call } = await signUpOnWire(backend, userName);
  await call("auth.logOut");
  // Set before signing in, so that the first load of the contacts already fails and the card
  // appears.
  await page.route("**/api/contacts.*", (route) => route.abort());
  await page.goto("/");
  await field(page, "Login").fill(userName);
  await field(page, "Password").fill(PASSWORD);
  await button(page, "Sign in").click();

  await expect(button(page, "Retry")).toBeVisible({ timeout: 60_000 });
  // Any control behind the card that took the focus would add its name here.
  expect(await tabStops(page)).toEqual(["Continue offline", "Retry"]);
});

test("the Tab key stays on the page that demands an update", async ({ page }) => {
  await page.route("**/api/help.getAppConfig*", async (route) => {
    const response = await route.fetch();
    // The real answer keeps its status and headers, and only the body is replaced, with a minimum
    // build of 1,000,000,000 that the tested one does not reach.
    await route.fulfill({ response, json: { config: { update: { minBuild: 1e9 } } } });
  });
  await page.goto("/");

  await expect(button(page, "Update")).toBeVisible();
  expect(await tabStops(page)).toEqual(["Update"]);
});
