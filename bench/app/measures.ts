import type { Locator, Page } from "@playwright/test";
import { expect } from "../../tests/e2e/fixture";
import { button } from "../../tests/e2e/steps/account";
import { chatRow } from "../../tests/e2e/steps/groups";
import { composer, leaveThread } from "../../tests/e2e/steps/thread";
import { median, report } from "../report";
import type { HistorySize } from "./fillHistory";
import { fling, LATE_MS, POINTS_A_FRAME, paintedAt, type Sight, tapToPaintMs, threadClock } from "./frames";

export const HISTORY: HistorySize = { conversations: 1000, longChat: { title: "Our street", messages: 100_000 } };

const RUNS = 7;
const FRAME_MS = 16.7;
/** A person reads the list before tapping; the start's last work ends meanwhile. */
const GLANCE_MS = 1000;

const CHAT_ROW = { selector: "[data-testid=chatRow]", text: HISTORY.longChat.title };
const LAST_MESSAGE = { selector: "[data-testid=message-row]", text: `№${HISTORY.longChat.messages}.` };

const SENTENCE = "Встречаемся **в полдень** у главного входа, __не опаздывай__ и возьми ~~зонт~~ плед. ";
const DRAFT = SENTENCE.repeat(Math.ceil(4000 / SENTENCE.length));
/** Markers that open and close make the spans around them anew. */
const TYPED = "plain words and **bold** or __thin__ ones ".repeat(3);

/** From the beginning of the navigation. */
async function startMs(page: Page, sight: Sight = CHAT_ROW): Promise<number> {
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

async function reportRuns(what: string, limit: number, run: () => Promise<number>): Promise<void> {
  const times: number[] = [];
  while (times.length < RUNS) times.push(await run());
  report({ what: `${what} (slowest: ${Math.max(...times).toFixed(0)})`, value: median(times), unit: "ms", limit });
}

export const measureSignedOutStart = (page: Page) =>
  reportRuns("warm start to the sign-in form", 1000, () => startMs(page, { selector: "input" }));

export const measureStart = (page: Page) => reportRuns("warm start to the chats' rows", 1000, () => startMs(page));

export async function measureChatList(page: Page): Promise<void> {
  await startMs(page);
  await reportRuns("chat list: tap on a tab to its rows", 200, async () => {
    await button(page, "Direct").tap();
    await expect(chatRow(page, HISTORY.longChat.title)).toBeHidden();
    return tapToPaintMs(button(page, "All chats"), CHAT_ROW);
  });
  await reportFling("chat list", page.getByTestId("chatList"), "chatRow", POINTS_A_FRAME);
}

export async function measureOpening(page: Page): Promise<void> {
  await reportRuns("thread: tap to the last message, first after a start", 200, async () => {
    await startMs(page);
    return openLongChatMs(page);
  });
  await reportRuns("thread: tap to the last message, opened before", 200, async () => {
    await leaveThread(page);
    return openLongChatMs(page);
  });
}

export async function measureThreadScroll(page: Page): Promise<void> {
  await startMs(page);
  await openLongChatMs(page);
  // The wheel wakes the rows' hints, which then fade with every frame of the scroll.
  await page.mouse.move(200, 400);
  await page.mouse.wheel(0, -200);
  await page.waitForTimeout(GLANCE_MS);
  await reportFling("thread", page.getByTestId("message-list"), "message-row", -POINTS_A_FRAME);
}

async function reportFling(subject: string, list: Locator, rowTestId: string, step: number): Promise<void> {
  const threadMs = await threadClock(list.page());
  const before = await threadMs();
  const frames = await fling(list, rowTestId, step);
  const workMs = ((await threadMs()) - before) / frames.length;

  const share = (what: string, isCounted: (frame: (typeof frames)[number]) => boolean) => {
    const value = (100 * frames.filter(isCounted).length) / frames.length;
    report({ what: `${subject}: ${what}`, value, unit: "%", limit: 5 });
  };
  share("late frames of a fling", ({ ms }) => ms > LATE_MS);
  share("frames with undrawn rows", ({ blank }) => blank);
  share("frames that wait for a page", ({ scrolled }) => scrolled === 0);
  const jump = Math.max(...frames.map(({ jump }) => Math.abs(jump)));
  report({ what: `${subject}: largest jump of the rows`, value: jump, unit: "pt", limit: 1 });
  report({ what: `${subject}: processor time a frame`, value: workMs, unit: "ms", limit: FRAME_MS });
}

export async function measureTyping(page: Page): Promise<void> {
  await startMs(page);
  await openLongChatMs(page);
  await reportKeystrokes(page, "in a short draft", SENTENCE, "End");
  await reportKeystrokes(page, `at the end of ${DRAFT.length} styled characters`, DRAFT, "End");
  // The draft is one paragraph, so a marker opened here pairs all those behind it anew.
  await reportKeystrokes(page, `at the start of ${DRAFT.length} styled characters`, DRAFT, "Home");
  await composer(page).clear();
}

/** The processor time of all that the page's thread does from the key to the painted frame. */
async function reportKeystrokes(page: Page, place: string, draft: string, end: "Home" | "End"): Promise<void> {
  await composer(page).fill(draft);
  await page.keyboard.press(`ControlOrMeta+${end}`);
  const devtools = await page.context().newCDPSession(page);
  const threadMs = await threadClock(page);
  async function threadMsAfterFrame(): Promise<number> {
    const expression = "new Promise((painted) => requestAnimationFrame(() => setTimeout(painted)))";
    await devtools.send("Runtime.evaluate", { expression, awaitPromise: true });
    return threadMs();
  }

  const times: number[] = [];
  for (const key of TYPED) {
    const before = await threadMsAfterFrame();
    await page.keyboard.press(key);
    times.push((await threadMsAfterFrame()) - before);
  }
  expect(await composer(page).textContent()).toBe(end === "End" ? draft + TYPED : TYPED + draft);

  const slow = times.toSorted((a, b) => a - b)[Math.floor(times.length * 0.95)] ?? Number.NaN;
  report({ what: `keystroke ${place}, median`, value: median(times), unit: "ms", limit: FRAME_MS });
  report({ what: `keystroke ${place}, 95th percentile`, value: slow, unit: "ms", limit: FRAME_MS });
}
