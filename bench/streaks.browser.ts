// A chat list in which every row has a streak, and the two screens that take a phone number.
import type { Page } from "@playwright/test";
import { expect, openHarness } from "../tests/e2e/fixture";
import type * as FullPhone from "../tests/e2e/harness/fullPhone.harness";
import { button, field, newPerson, signUp } from "../tests/e2e/steps/account";
import type { TestBackend } from "../tests/support/backend";
import { paintedAt, tapToPaintMs, threadClock } from "./app/frames";
import { reportFling } from "./app/measures";
import { test } from "./fixture";
import { median, report } from "./report";

const RUNS = 5;
const OPENINGS = 9;
/**
 * One frame at 60 a second, 1000 / 60.
 */
const FRAME_MS = 16.7;
/** The name of a table in both the data and the code of the number library. */
const NUMBER_LIBRARY_MARK = "country_calling_codes";
const FLING_POINTS = 24_000;
/** A person looks at a screen before the next tap; its last work ends meanwhile. */
const GLANCE_MS = 700;

/**
 * The pause follows each run and lies outside its time. With five runs the median is the third of
 * the sorted times.
 */
async function medianOfRuns(page: Page, run: () => Promise<number>): Promise<number> {
  const times: number[] = [];
  while (times.length < RUNS) {
    times.push(await run());
    await page.waitForTimeout(GLANCE_MS);
  }
  return median(times);
}

async function listOpensInMs(page: Page): Promise<number> {
  // Returning at the commit lets the watch for the first row begin while the app is still
  // starting.
  await page.goto("/", { waitUntil: "commit" });
  const ms = await page.evaluate(paintedAt, { selector: "[data-testid=chatRow]" });
  await page.waitForTimeout(GLANCE_MS);
  return ms;
}

async function openFullPhone(page: Page) {
  const phone = await openHarness<typeof FullPhone>(page, "fullPhone");
  await page.getByTestId("tabBar").waitFor();
  return phone;
}

async function addChats(page: Page, backend: TestBackend): Promise<void> {
  await signUp(page, backend, newPerson("Anna"));
  const size = { conversations: 1000, longChat: { title: "Our street", messages: 1 } };
  // Both phones are filled with the same size of history, so the streaks added later to one of
  // them are the difference that gets measured.
  await (await openFullPhone(page)).evaluate(({ fillHistory }, size) => fillHistory(size), size);
}

test("a thousand streaks", async ({ page, newPhone, backend }) => {
  const plain = await newPhone();
  await Promise.all([addChats(page, backend), addChats(plain, backend)]);
  // The harness is opened anew, and only on this phone; the other keeps its list without streaks.
  await (await openFullPhone(page)).evaluate(({ fillStreaks }) => fillStreaks());

  // The two phones take turns, so that both meet the same load on the machine.
  const ratios: number[] = [];
  // The left side is awaited first, so the phone with streaks opens before the plain one in each
  // pair. Times of 360 and 300 ms give 1.2, which just meets the limit.
  while (ratios.length < OPENINGS) ratios.push((await listOpensInMs(page)) / (await listOpensInMs(plain)));
  // Makes sure that streaks are really drawn; otherwise the ratio would compare two equal lists.
  expect(await page.getByTestId("streak-indicator").count()).toBeGreaterThan(5);
  const what = "start to the chats' rows, with streaks against without";
  report({ what, value: median(ratios), unit: "times", limit: 1.2 });
  await reportFling("list of streaks", page.getByTestId("chatList"), "chatRow", -FLING_POINTS);
  await reportFling("list without streaks", plain.getByTestId("chatList"), "chatRow", -FLING_POINTS);
});

test("the country list and the number field", async ({ page, backend }) => {
  // Listening starts before the sign-up, so the scripts of the first load are included. The count
  // waits for every body collected so far and can be taken again later.
  const scripts: Promise<string>[] = [];
  page.on("response", (response) => response.url().endsWith(".js") && scripts.push(response.text()));
  const libraryScripts = async () =>
    (await Promise.all(scripts)).filter((script) => script.includes(NUMBER_LIBRARY_MARK)).length;

  await signUp(page, backend, newPerson("Anna"));
  const what = "first load, to the chats: scripts with the number library";
  report({ what, value: await libraryScripts(), unit: "", limit: 0 });
  await button(page, "Settings").click();
  await button(page, "Edit profile").click();
  await page.getByRole("button", { name: /^Add number/ }).click();
  await field(page, "Phone number").fill("+49");
  // The counterpart of the zero above: the mark does turn up once the number field is in use, so
  // its absence on the first load means something.
  expect(await libraryScripts()).toBeGreaterThan(0);

  const openMs = await medianOfRuns(page, async () => {
    // The button is called Germany because +49 has been typed. A row for Afghanistan shows that
    // the list has been drawn.
    const ms = await tapToPaintMs(button(page, "Germany"), {
      selector: "[role=button]",
      text: "Afghanistan",
    });
    await button(page, "Back").click();
    // The old rows must be gone before the next run, or its tap would find them at once and report
    // too short a time.
    await expect(button(page, "Afghanistan")).toHaveCount(0);
    return ms;
  });
  report({ what: "country list: tap to its rows", value: openMs, unit: "ms", limit: 200 });

  await field(page, "Phone number").focus();
  const threadMs = await threadClock(page);
  const times: number[] = [];
  for (const digit of "15123456789") {
    const before = await threadMs();
    await page.keyboard.press(digit);
    // A timeout set within a frame callback runs after that frame's work, so the drawing caused by
    // the digit is included in the thread's time.
    await page.evaluate(() => new Promise((painted) => requestAnimationFrame(() => setTimeout(painted))));
    // This is time in which the page's thread worked, not time that passed, so waiting for the
    // frame does not count.
    times.push((await threadMs()) - before);
  }
  report({ what: "number field: keystroke, median", value: median(times), unit: "ms", limit: FRAME_MS });
});
