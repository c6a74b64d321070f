// The Chats tab of the whole app, with a thousand conversations in its database.
import type { Page } from "@playwright/test";
import { expect, openHarness, test } from "../tests/e2e/fixture";
import type * as ChatListHarness from "../tests/e2e/harness/chatList.harness";
import { button, newPerson, signUp } from "../tests/e2e/steps/account";
import { chatRows } from "../tests/e2e/steps/groups";
import { reportFrames, threadClock } from "./frames";
import { median, report } from "./report";

const CONVERSATIONS = 1000;
const OPENINGS = 7;
const MESSAGES = 20;
/**
 * With 40 points in each frame the fling covers 24,000 points, so the list must be at least that
 * much taller than its viewport for the test to pass.
 */
const FRAMES = 600;
/** A hard fling: about three screens a second. */
const POINTS_A_FRAME = 40;

/** From the tap on a chip to the first frame after it; another tab's list is drawn from nothing. */
function tabOpeningMs(page: Page, name: string): Promise<number> {
  // The clock runs inside the page, so the round trip between the test and the browser is not part
  // of the figure.
  return button(page, name).evaluate(async (chip: HTMLElement) => {
    const start = performance.now();
    chip.click();
    await new Promise(requestAnimationFrame);
    // The first callback runs just before the frame with the new list is painted, so a second one
    // is needed to be past it.
    await new Promise(requestAnimationFrame);
    // Without a row in the document there is nothing to time, and NaN keeps an empty screen from
    // passing as a fast one.
    return document.querySelector("[data-testid=chatRow]") ? performance.now() - start : Number.NaN;
  });
}

function scroll(page: Page) {
  return page.getByTestId("chatList").evaluate(
    async (list, { count, step }) => {
      const frames: number[] = [];
      const { bottom } = list.getBoundingClientRect();
      let blank = 0;
      // This first time is only a starting point, so the loop yields exactly `count` gaps between
      // frames.
      let last = await new Promise(requestAnimationFrame);
      while (frames.length < count) {
        const lowestRow = [...list.querySelectorAll("[data-testid=chatRow]")].at(-1);
        // Checked before scrolling on, so it judges the rows drawn since the previous step. A list
        // with no rows counts as blank too, as its lowest edge is taken as 0.
        if ((lowestRow?.getBoundingClientRect().bottom ?? 0) < bottom) blank++;
        list.scrollTop += step;
        const time = await new Promise(requestAnimationFrame);
        frames.push(time - last);
        last = time;
      }
      // The browser stops `scrollTop` at the end of the content, so a list that is too short shows
      // up as a smaller distance.
      return { frames, blank, distance: list.scrollTop };
    },
    { count: FRAMES, step: POINTS_A_FRAME },
  );
}

test("the chat list", async ({ page, backend }) => {
  const harness = await openHarness<typeof ChatListHarness>(page, "chatList");
  await signUp(page, backend, newPerson("Anna"));
  await harness.evaluate((h, count) => h.addConversations(count), CONVERSATIONS);
  await expect(chatRows(page).first()).toBeVisible();
  const threadMs = await threadClock(page);

  const openings: number[] = [];
  for (let round = 0; round < OPENINGS; round++) {
    // Leaves the tab first, so that each timed opening comes from another one. This time is thrown
    // away.
    await tabOpeningMs(page, "Groups");
    openings.push(await tabOpeningMs(page, "All chats"));
  }
  report({ what: "chat list: from a tap to its rows", value: median(openings), unit: "ms", limit: 200 });

  const beforeScroll = await threadMs();
  const { frames, blank, distance } = await scroll(page);
  reportFrames("chat list", frames, (await threadMs()) - beforeScroll);
  report({ what: "chat list: frames with undrawn rows", value: (100 * blank) / FRAMES, unit: "%", limit: 5 });
  expect(distance).toBe(FRAMES * POINTS_A_FRAME);

  const beforeMessages = await threadMs();
  for (let chat = 0; chat < MESSAGES; chat++) await harness.evaluate((h, chat) => h.receiveIn(chat), chat);
  // The limit of 16 ms is for one message, so the 20 together may take 320 ms.
  const value = ((await threadMs()) - beforeMessages) / MESSAGES;
  report({ what: "chat list: processor time to store and show a message", value, unit: "ms", limit: 16 });
});
