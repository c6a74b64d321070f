/*
 * Measures the app's start, chat list, thread and typing in a real page and reports each figure
 * with its limit. Single actions are repeated and judged by their median, while a fling or a typed
 * text gives many samples in one go. Each exported measure of the signed-in app loads the page
 * anew first, so none depends on where another left off. The clocks and the watching of frames
 * come from the frames module.
 */
import type { Locator, Page } from "@playwright/test";
import { expect } from "../../tests/e2e/fixture";
import { button } from "../../tests/e2e/steps/account";
import { chatRow } from "../../tests/e2e/steps/groups";
import { composer, leaveThread } from "../../tests/e2e/steps/thread";
import { median, report } from "../report";
import type { HistorySize } from "./fillHistory";
import {
  drag,
  LATE_MS,
  paintedAt,
  type ScrollFrame,
  type Sight,
  tapToPaintMs,
  threadClock,
  watchRows,
} from "./frames";

/**
 * The title and the count also make the sights that are awaited below, so the page's data must
 * have been filled with these same values.
 */
export const HISTORY: HistorySize = {
  conversations: 1000,
  longChat: { title: "Our street", messages: 100_000 },
};

/**
 * An odd number, so the median is one of the runs and not a mean of two.
 */
const RUNS = 7;
const FRAME_MS = 16.7;
/** A person reads the list before tapping; the start's last work ends meanwhile. */
const GLANCE_MS = 1000;

/** A hard fling, kept up: about three screens a second for ten seconds. */
const FLING_POINTS = 24_000;
const FLING_POINTS_A_SECOND = 2400;

const CHAT_ROW = { selector: "[data-testid=chatRow]", text: HISTORY.longChat.title };
/**
 * The full stop ends the number, so a longer one that begins with the same digits does not match.
 */
const LAST_MESSAGE = { selector: "[data-testid=message-row]", text: `№${HISTORY.longChat.messages}.` };

const SENTENCE = "Встречаемся **в полдень** у главного входа, __не опаздывай__ и возьми ~~зонт~~ плед. ";
/**
 * Whole sentences only, at least 4000 characters, so no pair of markers is cut in two.
 */
const DRAFT = SENTENCE.repeat(Math.ceil(4000 / SENTENCE.length));
/**
 * Each marker character becomes one letter, which keeps the length equal: the two drafts differ in
 * styling alone.
 */
const PLAIN_DRAFT = DRAFT.replace(/[*_~]/g, "o");
/** Markers that open and close make the spans around them anew. */
const TYPED = "plain words and **bold** or __thin__ ones ".repeat(3);

/** From the beginning of the navigation. */
async function startMs(page: Page, sight: Sight = CHAT_ROW): Promise<number> {
  // Waiting only for the commit lets the search for the sight begin while the page still loads.
  // The time it gives counts from this navigation's start.
  await page.goto("/", { waitUntil: "commit" });
  const ms = await page.evaluate(paintedAt, sight);
  await page.waitForTimeout(GLANCE_MS);
  return ms;
}

async function openLongChatMs(page: Page): Promise<number> {
  const ms = await tapToPaintMs(chatRow(page, HISTORY.longChat.title), LAST_MESSAGE);
  await page.waitForTimeout(GLANCE_MS);
  return ms;
}

/**
 * Runs go one after another, since each may start from the state the last one left. The slowest is
 * named but not held to the limit.
 */
async function reportRuns(what: string, limit: number, run: () => Promise<number>): Promise<void> {
  const times: number[] = [];
  while (times.length < RUNS) times.push(await run());
  report({
    what: `${what} (slowest: ${Math.max(...times).toFixed(0)})`,
    value: median(times),
    unit: "ms",
    limit,
  });
}

export const measureSignedOutStart = (page: Page) =>
  reportRuns("warm start to the sign-in form", 1000, () => startMs(page, { selector: "input" }));

export const measureStart = (page: Page) =>
  reportRuns("warm start to the chats' rows", 1000, () => startMs(page));

export async function measureChatList(page: Page): Promise<void> {
  await startMs(page);
  await reportRuns("chat list: tap on a tab to its rows", 200, async () => {
    await button(page, "Direct").tap();
    // The long chat must be gone first, or its old row would count as painted at once after the
    // tap.
    await expect(chatRow(page, HISTORY.longChat.title)).toBeHidden();
    return tapToPaintMs(button(page, "All chats"), CHAT_ROW);
  });
  // Negative, so the rows move up and the list runs from its top towards its end.
  await reportFling("chat list", page.getByTestId("chatList"), "chatRow", -FLING_POINTS);
}

export async function measureOpening(page: Page): Promise<void> {
  await reportRuns("thread: tap to the last message, first after a start", 200, async () => {
    await startMs(page);
    return openLongChatMs(page);
  });
  // Relies on the series above, which ends with the thread open. Each run leaves the thread and
  // ends inside it again.
  await reportRuns("thread: tap to the last message, opened before", 200, async () => {
    await leaveThread(page);
    return openLongChatMs(page);
  });
}

export async function measureThreadScroll(page: Page): Promise<void> {
  await startMs(page);
  await openLongChatMs(page);
  const list = page.getByTestId("message-list");
  // Positive, so the rows move down and older messages come into view.
  await reportFling("thread", list, "message-row", FLING_POINTS);

  const jumps: number[] = [];
  while (jumps.length < RUNS) jumps.push(await jumpAtOlderPage(list));
  // The worst jump counts here, not the median, as a single one is enough to be seen.
  report({ what: "thread: largest jump at an older page", value: Math.max(...jumps), unit: "pt", limit: 1 });
}

/** Steps into the distance at which the list asks for a page, stands still, and watches the page arrive. */
async function jumpAtOlderPage(list: Locator): Promise<number> {
  const page = list.page();
  await list.evaluate((list) => list.scrollTo({ top: 450 }));
  await page.waitForTimeout(GLANCE_MS);
  const heightBefore = await list.evaluate((list) => list.scrollHeight);
  // Taken from where the list really stands after the pause: at 450 the step is 350 points and
  // ends 100 below the top.
  const step = await list.evaluate((list) => list.scrollTop - 100);
  const frames = await watchRows(list, "message-row", async () => {
    // The pause gives the watch some frames before the step. A row's movement is known only once
    // its earlier place has been noted.
    await page.waitForTimeout(GLANCE_MS / 4);
    await list.evaluate((list, step) => list.scrollBy({ top: -step }), step);
    await page.waitForTimeout(GLANCE_MS);
  });
  // Proves that an older page did arrive; without one, a result free of jumps would mean nothing.
  expect(await list.evaluate((list) => list.scrollHeight)).toBeGreaterThan(heightBefore + 1000);
  // The step moves the rows down, so the largest movement is taken for it, and only its difference
  // from the step counts. For a step of 350 and movements of 352, 0 and -3 the jump is 3.
  const [stepped = 0, ...others] = frames.map(({ moved }) => moved).sort((a, b) => b - a);
  return Math.max(Math.abs(stepped - step), ...others.map(Math.abs));
}

export async function reportFling(
  subject: string,
  list: Locator,
  rowTestId: string,
  points: number,
): Promise<void> {
  const page = list.page();
  const threadMs = await threadClock(page);
  const before = await threadMs();
  const frames = await watchRows(list, rowTestId, () => drag(page, points, FLING_POINTS_A_SECOND));
  // Includes the watching of the rows itself, which runs on the same thread.
  const workMs = ((await threadMs()) - before) / frames.length;

  const percent = (what: string, share: number) =>
    report({ what: `${subject}: ${what}`, value: 100 * share, unit: "%", limit: 5 });
  const shareOf = (isCounted: (frame: ScrollFrame) => boolean) =>
    frames.filter(isCounted).length / frames.length;
  percent(
    "late frames of a fling",
    shareOf(({ ms }) => ms > LATE_MS),
  );
  percent(
    "frames with undrawn rows",
    shareOf(({ blank }) => blank),
  );
  // Movement and points have the same sign, so their ratio is near 1 in both directions. Rows that
  // moved 23,400 of 24,000 points have lost 2.5 per cent.
  percent("way lost or gained by the rows", Math.abs(sum(frames.map(({ moved }) => moved)) / points - 1));
  // Turned so that a positive value runs against the fling: at -24,000 points, a frame whose rows
  // moved down by 3 gives 3.
  const backwards = Math.max(...frames.map(({ moved }) => -moved * Math.sign(points)));
  report({ what: `${subject}: largest jump against the fling`, value: backwards, unit: "pt", limit: 1 });
  report({ what: `${subject}: processor time a frame`, value: workMs, unit: "ms", limit: FRAME_MS });
}

const sum = (values: readonly number[]) => values.reduce((total, value) => total + value, 0);

export async function measureTyping(page: Page): Promise<void> {
  await startMs(page);
  await openLongChatMs(page);
  await reportKeystrokes(page, "in a short draft", SENTENCE, "End");
  await reportKeystrokes(page, `at the end of ${PLAIN_DRAFT.length} plain characters`, PLAIN_DRAFT, "End");
  await reportKeystrokes(page, `at the end of ${DRAFT.length} styled characters`, DRAFT, "End");
  // The draft is one paragraph, so a marker opened here pairs all those behind it anew.
  await reportKeystrokes(page, `at the start of ${DRAFT.length} styled characters`, DRAFT, "Home");
  await composer(page).clear();
}

/** The processor time of all that the page's thread does from the key to the painted frame. */
async function reportKeystrokes(
  page: Page,
  place: string,
  draft: string,
  end: "Home" | "End",
): Promise<void> {
  await composer(page).fill(draft);
  await page.keyboard.press(`ControlOrMeta+${end}`);
  const devtools = await page.context().newCDPSession(page);
  const threadMs = await threadClock(page);
  // The timeout set in a frame's callback runs after that callback, so the clock is read with the
  // frame's work behind it.
  async function threadMsAfterFrame(): Promise<number> {
    const expression = "new Promise((painted) => requestAnimationFrame(() => setTimeout(painted)))";
    await devtools.send("Runtime.evaluate", { expression, awaitPromise: true });
    return threadMs();
  }

  const times: number[] = [];
  for (const key of TYPED) {
    // Lets earlier work finish in a frame of its own, so it is not charged to this key.
    const before = await threadMsAfterFrame();
    await page.keyboard.press(key);
    times.push((await threadMsAfterFrame()) - before);
  }
  // A lost or misplaced key would make the times worthless. The markers stay part of the
  // composer's text.
  expect(await composer(page).textContent()).toBe(end === "End" ? draft + TYPED : TYPED + draft);

  // Of the 126 keystrokes this takes the 120th in rising order, so six may be slower.
  const slow = times.toSorted((a, b) => a - b)[Math.floor(times.length * 0.95)] ?? Number.NaN;
  report({ what: `keystroke ${place}, median`, value: median(times), unit: "ms", limit: FRAME_MS });
  report({ what: `keystroke ${place}, 95th percentile`, value: slow, unit: "ms", limit: FRAME_MS });
}
