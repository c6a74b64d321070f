/*
 * Mounts the message list in a harness page, gives it windows of messages, and measures in pixels
 * where its rows come to rest. Tests open the harness, call showWindow(first, end) with an
 * exclusive end, then scroll, jump, type or press and compare positions. What the list reports or
 * asks for lands as strings in the harness's heard array, which lives in the page and is read or
 * emptied between steps. Scrolling settles over several frames, so positions are mostly read
 * through restingBottom or polled. A few checks run inside the page, where single frames can be
 * observed.
 */
import type { Locator, Page } from "@playwright/test";
import { expect, openHarness, test } from "./fixture";
import type * as MessageListHarness from "./harness/messageList.harness";
import { touch } from "./steps/fingers";
import { restingBottom } from "./steps/thread";

/**
 * Must equal the height the page opens with, because the expected resting places are computed from
 * it unless a test resizes the viewport and passes its own height.
 */
const HEIGHT = 844;

/**
 * The harness is a handle to a live object in the page: callbacks given to evaluate run there and
 * see only their arguments. The returned heard is a function because each call fetches a fresh
 * copy; a copy already fetched does not grow.
 */
async function open(page: Page) {
  const harness = await openHarness<typeof MessageListHarness>(page, "messageList");
  await expect(page.getByTestId("message-list")).toBeAttached();
  return { harness, heard: () => harness.evaluate((h) => h.heard) };
}

/**
 * The sign before the number and the dot after it make the match exact: "№5." is found neither in
 * "№50." nor in "№15.".
 */
const row = (page: Page, index: number) => page.getByTestId("message-row").filter({ hasText: `№${index}.` });
const jumpButton = (page: Page) => page.getByRole("button", { name: "К последним сообщениям" });

/**
 * The box is null for an element that is not visible, so the target has to be on screen already.
 * The result is in viewport coordinates, which is what the mouse and touch steps take.
 */
async function centerOf(target: Locator) {
  const { x, y, width, height } = (await target.boundingBox())!;
  return { x: x + width / 2, y: y + height / 2 };
}

// A slow machine may let the list stand for a while before it scrolls, so both of these look at every rest.

const expectRestAtBottom = (page: Page, index: number, height = HEIGHT) =>
  expect.poll(() => restingBottom(row(page, index))).toBe(height - 12);

/**
 * With a height of 844 the centre of the row has to come within 15 pixels of 422. The tolerance
 * leaves room for a jump that does not centre to the pixel.
 */
async function expectRestInMiddle(page: Page, index: number): Promise<void> {
  await expect
    .poll(async () => {
      // The value is dropped on purpose: the call only waits for the row to stand still, so that
      // its centre is not measured in mid-scroll.
      await restingBottom(row(page, index));
      return Math.abs((await centerOf(row(page, index))).y - HEIGHT / 2);
    })
    .toBeLessThan(15);
}

/** Turns the wheel until the list asks for a page. */
async function wheelUntil(page: Page, heard: () => Promise<string[]>, request: string, deltaY: number) {
  // Wheel events go to whatever lies under the pointer, so it has to be over the list before the
  // first turn.
  await page.mouse.move(200, 400);
  // One turn may not reach the edge, so the turn and the check are repeated together, 50 ms apart.
  // A request left in heard from earlier satisfies this after a single turn; callers that need a
  // new one must empty heard first.
  await expect(async () => {
    await page.mouse.wheel(0, deltaY);
    expect(await heard()).toContain(request);
  }).toPass({ intervals: [50] });
}

test("opens at the last message and stays with the chat, unless the reader has left the end", async ({
  page,
}) => {
  const { harness, heard } = await open(page);
  await harness.evaluate((h) => h.showWindow(0, 5000));
  // Index 4999 is the last of 5000, and its bottom is expected at 844 - 12 = 832.
  await expectRestAtBottom(page, 4999);
  // Shows that only a slice of the 5000 rows is in the document. count() does not wait, so it has
  // to follow the check that the list has come to rest.
  expect(await page.getByTestId("message-row").count()).toBeLessThan(40);
  // The visible keys begin with the newest row, the one at the bottom. A key is the sender and the
  // message id joined by a colon.
  await expect.poll(() => harness.evaluate((h) => h.visible.keys[0])).toBe("anna:m4999");
  await expect(jumpButton(page)).toBeHidden();

  await harness.evaluate((h) => h.showWindow(0, 5001));
  await expectRestAtBottom(page, 5000);
  await page.setViewportSize({ width: 390, height: 500 });
  await expectRestAtBottom(page, 5000, 500);

  await page.mouse.move(200, 300);
  await page.mouse.wheel(0, -400);
  await expect(jumpButton(page)).toBeVisible();
  // Row 4994 serves as the witness: once the reader has left the end, three new messages, and
  // later covering and uncovering the list, must leave its bottom on this same pixel.
  const place = await restingBottom(row(page, 4994));
  await harness.evaluate((h) => h.showWindow(0, 5003, { unreadCount: 150 }));
  expect(await restingBottom(row(page, 4994))).toBe(place);
  await expect(page.getByText("99+")).toBeVisible();

  await harness.evaluate((h) => h.set({ covered: true }));
  await restingBottom(page.getByTestId("message-list"));
  await harness.evaluate((h) => h.set({ covered: false }));
  expect(await restingBottom(row(page, 4994))).toBe(place);

  await jumpButton(page).click();
  await expectRestAtBottom(page, 5002, 500);
  await expect(jumpButton(page)).toBeHidden();
  // The window starts at 0 and is not detached, so there was nothing to fetch: even the jump
  // button scrolled by itself and did not ask for "latest".
  expect(await heard()).toEqual([]);
});

test("stays at the end when the window grows, and with it the panel below", async ({ page }) => {
  await page.setViewportSize({ width: 390, height: 500 });
  const { harness } = await open(page);
  await harness.evaluate((h) => h.showWindow(0, 60, { withPanel: true }));
  // The columns are last index, viewport height and panel height. The row rests 12 pixels above
  // the panel: 500 - 220 - 12 = 268, then 372, then 494.
  for (const [last, height, panelHeight] of [
    [59, 500, 220],
    [60, 640, 256],
    [61, 844, 338],
  ] as const) {
    await page.setViewportSize({ width: 390, height });
    // The end is exclusive, hence last + 1. The panel option is not repeated, yet the expected
    // heights still subtract the panel, so it has to outlast the call that set it. No rest is
    // awaited after the resize: the list meets new height and new message together.
    await harness.evaluate((h, end) => h.showWindow(0, end), last + 1);
    await expectRestAtBottom(page, last, height - panelHeight);
  }
});

test("a chat too short to scroll stands at the bottom, and its new messages are seen", async ({ page }) => {
  const { harness } = await open(page);
  for (const [index, key] of ["me:m0", "me:m1"].entries()) {
    await harness.evaluate((h, count) => h.showWindow(0, count), index + 1);
    // Even a single message is expected at 832, the same place as the last row of a long chat, not
    // at the top.
    await expectRestAtBottom(page, index);
    await expect.poll(() => harness.evaluate((h) => h.visible.keys[0])).toBe(key);
  }
});

test("older pages do not move what is seen, in any frame", async ({ page }) => {
  const { harness, heard } = await open(page);
  // Each window begins inside a run of the same day: its first row loses the name and the divider above it.
  await harness.evaluate((h) => h.showWindow(301, 331));
  // Each round starts where the previous one ended: 301 is extended back to 271, 271 to 241, and
  // 241 to 211, while the end stays at 331.
  for (const first of [301, 271, 241]) {
    await wheelUntil(page, heard, "older", -600);
    // Once at the very top, where that row is on screen.
    if (first === 271) await page.mouse.wheel(0, -600);
    // A few rows below the seam, so the watched row is on screen when the older page is put above
    // it.
    const watched = row(page, first + 4);
    const place = await restingBottom(watched);
    // Measured inside the page, because a round trip per reading would skip frames. The same
    // element is read throughout, so the list has to keep this row's node; a node removed from the
    // document would report a bottom of 0.
    const places = await watched.evaluate(
      async (element, { h, first }) => {
        // Emptied before the new window is shown, so that the next round's wheelUntil waits for a
        // new "older" and is not satisfied by this one.
        h.heard.length = 0;
        h.showWindow(first - 30, 331);
        const bottoms = new Set<number>();
        for (let frame = 0; frame < 20; frame++) {
          // An animation frame callback runs before painting; the timeout set inside it fires
          // afterwards, so the reading belongs to a finished frame.
          await new Promise((painted) => requestAnimationFrame(() => setTimeout(painted)));
          bottoms.add(Math.round(element.getBoundingClientRect().bottom));
        }
        return [...bottoms];
      },
      { h: harness, first },
    );
    // Estimated heights have fractions, and the scroll offset that makes up for them has none.
    for (const bottom of places) expect(Math.abs(bottom - place)).toBeLessThanOrEqual(1);
  }
});

test("jumps land, near and far, and say again what is visible", async ({ page }) => {
  const { harness } = await open(page);
  await harness.evaluate((h) => h.showWindow(0, 5000));
  // A far jump, a near one, the same target again, where nothing has to move, and another far one.
  for (const index of [1200, 1210, 1210, 4000]) {
    await harness.evaluate((h, index) => h.jumpTo(index), index);
    await expectRestInMiddle(page, index);
    // A substring is enough here: the targets have four digits and the window ends below 5000, so
    // no longer id can contain one of them.
    await expect.poll(() => harness.evaluate((h) => h.visible.keys.join())).toContain(`:m${index}`);
  }

  await harness.evaluate((h) => {
    h.showWindow(6000, 6061, { detached: true, unreadAnchor: { senderId: "me", msgId: "m6030" } });
    return h.jumpTo(6030, { viewPosition: 0.9, withUnreadDivider: true });
  });
  const divider = page.getByText("Непрочитанные сообщения");
  // A viewPosition of 0.9 counts from the bottom, which puts the divider about a tenth down the
  // screen: 84.4 pixels, give or take 25.
  await expect.poll(async () => Math.abs((await centerOf(divider)).y - HEIGHT / 10)).toBeLessThan(25);
});

test("a jump to a text taller than the screen lands at its beginning", async ({ page }) => {
  const { harness } = await open(page);
  for (const index of [1990, 500]) {
    await harness.evaluate((h, index) => {
      h.lengthen(index);
      h.showWindow(0, 2000);
      return h.jumpTo(index);
    }, index);
    await restingBottom(row(page, index));
    const { y, height } = (await row(page, index).boundingBox())!;
    expect(height).toBeGreaterThan(HEIGHT);
    // Centring such a row would push its first lines off the screen, so its top edge is expected
    // at the top of the viewport.
    expect(Math.abs(y)).toBeLessThanOrEqual(1);
  }
});

test("only the reader moves the place from which a search goes on", async ({ page }) => {
  const { harness, heard } = await open(page);
  await harness.evaluate(async (h) => {
    // Reported places go into the same array as the other requests, so one look at heard shows
    // that neither the jump nor the growth of row 28 reported anything.
    h.set({ onAnchorChange: (sentAt) => h.heard.push(`place ${sentAt}`) });
    h.showWindow(0, 60);
    await h.jumpTo(30);
    h.lengthen(28);
    h.showWindow(0, 60);
  });
  // Proves that the visible rows did change without the reader, so that the empty heard below
  // means something.
  await expect.poll(() => harness.evaluate((h) => h.visible.keys.join())).not.toContain(":m29");
  expect(await heard()).toEqual([]);

  // Matching an array with toContain compares whole entries, so each is cut to its first five
  // letters: "place" and a time becomes just "place".
  await wheelUntil(page, async () => (await heard()).map((what) => what.slice(0, 5)), "place", 300);
});

test("after a jump to what came meanwhile the list follows its end, if all of that fits", async ({
  page,
}) => {
  const { harness } = await open(page);
  await page.setViewportSize({ width: 390, height: 750 });
  await harness.evaluate((h) => h.showWindow(0, 60));
  await expectRestAtBottom(page, 59, 750);
  await harness.evaluate((h) => {
    h.showWindow(0, 68, { unreadAnchor: { senderId: "boris", msgId: "m60" } });
    // The promise is kept and not awaited at once, so that message 68 arrives while the jump is
    // under way. Returning it makes evaluate wait for the landing.
    const settled = h.jumpTo(60, { viewPosition: 0.9, withUnreadDivider: true, orEnd: true });
    h.showWindow(0, 69);
    return settled;
  });
  await expectRestAtBottom(page, 68, 750);
  await harness.evaluate((h) => h.showWindow(0, 71));
  // Two more messages make 70 the last index. The list has to follow them, which shows that the
  // jump left it attached to the end.
  await expectRestAtBottom(page, 70, 750);
});

test("a jump from old messages to the latest does not glide through the rows between", async ({ page }) => {
  const { harness } = await open(page);
  await harness.evaluate((h) => {
    h.showWindow(0, 31, { detached: true });
    return h.jumpTo(0);
  });
  const lastBottom = await harness.evaluate(async (h) => {
    h.showWindow(180, 200, { detached: false, scrollToLatestKey: 1 });
    // Eight frames are too few for a glide across the distance. If row 199 is not drawn by then,
    // lastBottom is undefined and the comparison below fails as well.
    for (let frame = 0; frame < 8; frame++) await new Promise(requestAnimationFrame);
    const rows = [...document.querySelectorAll("[data-testid=message-row]")];
    const last = rows.find((row) => row.textContent?.includes("№199."));
    // An older page that arrives during a glide can leave the list short of its end.
    h.showWindow(150, 200);
    return last?.getBoundingClientRect().bottom;
  });
  expect(lastBottom).toBeLessThanOrEqual(HEIGHT);
  await expectRestAtBottom(page, 199);
});

test("the jump button leads to the very end, past messages that were never drawn", async ({ page }) => {
  const { harness } = await open(page);
  await harness.evaluate((h) => h.showWindow(0, 60));
  await expectRestAtBottom(page, 59);
  await page.mouse.move(200, 400);
  await page.mouse.wheel(0, -500);
  await expect(jumpButton(page)).toBeVisible();
  await restingBottom(row(page, 50));
  // Messages 60 to 74 arrive below the screen while the reader is away from the end, so the jump
  // has to reach rows whose heights have not been measured.
  await harness.evaluate((h) => h.showWindow(0, 75));
  await jumpButton(page).click();
  // A glide comes to rest at the end, and is left behind only when it is over.
  await page.waitForTimeout(1500);
  await expectRestAtBottom(page, 74);
});

test("a jump asked for while the list opens lands too", async ({ page }) => {
  const { harness } = await open(page);
  // Both calls run in one go, with no frame between them, so the jump is requested before the list
  // has drawn its first window.
  await harness.evaluate((h) => {
    h.showWindow(0, 60);
    return h.jumpTo(20);
  });
  await expectRestInMiddle(page, 20);
});

test("newer pages of a detached window do not carry the reader along, not even the last", async ({
  page,
}) => {
  const { harness, heard } = await open(page);
  await harness.evaluate((h) => {
    h.showWindow(100, 161, { detached: true });
    return h.jumpTo(130);
  });
  await jumpButton(page).click();
  // A detached window does not hold the latest messages, so here the button has to ask for them;
  // scrolling to row 160 would not be enough.
  expect(await heard()).toContain("latest");

  await harness.evaluate((h) => h.heard.splice(0));
  await wheelUntil(page, heard, "newer", 600);
  await page.mouse.wheel(0, 600);
  await expectRestAtBottom(page, 160);
  // This page ends the detachment while the reader stands at the old end. Row 160 still has to
  // stay at 832, with the 29 new rows below it.
  await harness.evaluate((h) => h.showWindow(100, 190, { detached: false }));
  // Past the second for which the list holds still.
  await page.waitForTimeout(1300);
  expect(await restingBottom(row(page, 160))).toBe(HEIGHT - 12);

  await harness.evaluate((h) => h.showWindow(900, 930, { scrollToLatestKey: 1 }));
  await expectRestAtBottom(page, 929);
  // After an explicit scroll to the latest the list follows again: one more message moves the
  // resting row from 929 to 930.
  await harness.evaluate((h) => h.showWindow(900, 931));
  await expectRestAtBottom(page, 930);
});

test("the Tab key leaps over no row, and reaches all that is on screen", async ({ page }) => {
  const { harness } = await open(page);
  await harness.evaluate((h) => h.showWindow(0, 60));
  await expectRestAtBottom(page, 59);
  await harness.evaluate((h) => h.jumpTo(20));
  await expectRestInMiddle(page, 20);
  // Rows under an inert ancestor are drawn but take no focus. Row 40, well below the screen, shows
  // that there are such rows before the key is pressed.
  const inertRows = page.locator("[inert]").getByTestId("message-row");
  await expect(inertRows.filter({ hasText: "№40." })).toBeAttached();

  await jumpButton(page).focus();
  await page.keyboard.press("Shift+Tab");
  await expect(page.getByTestId("message-row").locator(":focus")).toBeInViewport();
  // It was the first below the screen.
  await expect(row(page, 25)).toBeInViewport();

  await page.setViewportSize({ width: 390, height: 2 * HEIGHT });
  await expect(row(page, 36)).toBeInViewport();
  // Runs in the page and counts rows with some part inside the viewport. It has to fall to 0,
  // since an inert row on screen could not be reached by Tab.
  const countSeen = (rows: Element[]) =>
    rows
      .map((row) => row.getBoundingClientRect())
      .filter(({ top, bottom }) => bottom > 0 && top < window.innerHeight).length;
  await expect.poll(() => inertRows.evaluateAll(countSeen)).toBe(0);
});

test("after a flight every row shows the new time, and the reader keeps the place", async ({ page }) => {
  const devtools = await page.context().newCDPSession(page);
  // The override goes through the DevTools protocol, so this test needs Chromium. Moscow is at
  // UTC+3 and Tokyo at UTC+9, which turns 09:30 into 15:30.
  const flyTo = (timezoneId: string) => devtools.send("Emulation.setTimezoneOverride", { timezoneId });
  await flyTo("Europe/Moscow");
  const { harness } = await open(page);
  await harness.evaluate((h) => {
    h.showWindow(0, 60);
    return h.jumpTo(30);
  });
  await expect(row(page, 30)).toContainText("09:30");
  const bottom = await restingBottom(row(page, 30));

  await flyTo("Asia/Tokyo");
  await page.evaluate(() => {
    for (const state of ["hidden", "visible"]) {
      // An own property on the document hides the getter of its prototype. It has to be
      // configurable, or defining it a second time with another value would throw.
      Object.defineProperty(document, "visibilityState", { value: state, configurable: true });
      document.dispatchEvent(new Event("visibilitychange"));
    }
  });
  await expect(row(page, 30)).toContainText("15:30");
  await expect(page.getByTestId("message-row").filter({ hasText: /09:\d\d$/ })).toHaveCount(0);
  expect(await restingBottom(row(page, 30))).toBe(bottom);
});

test("hints show beside the middle rows only while the reader scrolls", async ({ page }) => {
  const { harness, heard } = await open(page);
  const hints = page.getByTestId("message-actions-hint");
  await harness.evaluate((h) => {
    h.showWindow(0, 60);
    return h.jumpTo(30);
  });
  await expect(hints).toHaveCount(0);

  await page.mouse.move(200, 400);
  // A hint may vanish before the click gets to it, so each attempt scrolls by one pixel and gives
  // the click a second; a failed attempt starts again with the wheel.
  await expect(async () => {
    await page.mouse.wheel(0, -1);
    await row(page, 30).getByTestId("message-actions-hint").click({ timeout: 1000 });
    expect((await heard()).join()).toContain("menu m30");
  }).toPass();
  await expect(row(page, 26).getByTestId("message-actions-hint")).toHaveCount(0);
  await expect(hints).toHaveCount(0);
});

test("a row answers fingers and mice", async ({ page }) => {
  await page.setViewportSize({ width: 390, height: 2400 });
  const { harness, heard } = await open(page);
  await harness.evaluate((h) => h.showEveryKind());
  // Takes the entries out of the page's array, so each batch is seen once. Requests for older
  // pages are left out, as they say nothing about the presses.
  const taken = () => harness.evaluate((h) => h.heard.splice(0).filter((what) => what !== "older"));
  const menusOpened = (count: number) =>
    expect.poll(async () => (await heard()).filter((what) => what.startsWith("menu"))).toHaveLength(count);
  const text = page.getByText("Электричка в 7:40");
  await restingBottom(text);
  const { x, y: exactY } = await centerOf(text);
  // The menu entries end in the vertical position of the press, so a whole number is needed to
  // compare them as text.
  const y = Math.round(exactY);

  await touch(page, [[{ x, y }]], () => menusOpened(1));
  await page.mouse.click(x, y + 1, { button: "right" });
  await page.mouse.move(x, y + 2);
  await page.mouse.down();
  // Awaited while the button is still down: the third menu has to come from holding, not from the
  // release.
  await menusOpened(3);
  await page.mouse.up();
  // The three presses are one pixel apart, so the numbers show which menu came from the finger,
  // the right button and the held left button, in that order.
  expect(await taken()).toEqual([y, y + 1, y + 2].map((pageY) => `menu forward ${pageY}`));

  for (const [text, msgId] of [
    ["в субботу", "jumbo3"],
    ["Переслано от Расписание", "forward"],
  ] as const) {
    await touch(page, [[await centerOf(page.getByText(text, { exact: true }))]], () => menusOpened(1));
    expect(await taken()).toEqual([expect.stringContaining(`menu ${msgId}`)]);
  }

  await page.getByText("return answer").click({ button: "right" });
  await page.getByText("return answer").click({ delay: 900 });
  await touch(page, [[await centerOf(page.getByText("маршрут"))]], () =>
    expect(page.getByRole("button", { name: "Скопировать ссылку" })).toBeVisible(),
  );
  await page.getByRole("button", { name: "Отмена" }).click();
  await expect(page.getByRole("button", { name: "Открыть" })).toBeHidden();
  await page.getByRole("button", { name: "Повторить отправку" }).tap();
  // Each try empties heard, so the retry has to be alone in its batch. A menu logged by the
  // presses on "return answer" and taken along with it would fail the test.
  await expect.poll(taken).toEqual(["retry failed"]);
});

/** The letters in the order in which the eye finds them. */
const readOffScreen = (texts: Locator) =>
  texts.evaluateAll((elements) => {
    const letters: { letter: string | undefined; top: number; left: number }[] = [];
    for (const element of elements) {
      const walker = document.createTreeWalker(element, NodeFilter.SHOW_TEXT);
      for (let node = walker.nextNode(); node; node = walker.nextNode()) {
        for (let index = 0; index < (node.textContent ?? "").length; index++) {
          // A range one character wide has the rectangle where that character is painted, whereas
          // textContent gives only the stored order.
          const range = document.createRange();
          range.setStart(node, index);
          range.setEnd(node, index + 1);
          const { top, left } = range.getBoundingClientRect();
          letters.push({ letter: node.textContent?.[index], top: Math.round(top), left });
        }
      }
    }
    // Top first, then left. Tops were rounded so that fractions do not split one line into
    // several; a stored "ab" painted right to left comes out as "ba".
    letters.sort((one, other) => one.top - other.top || one.left - other.left);
    return letters.map(({ letter }) => letter).join("");
  });

test("direction characters turn no link around, nor its bold part", async ({ page }) => {
  const { harness } = await open(page);
  const address = "https://evil.ru/https://bank.ru/";
  await harness.evaluate((h, body) => {
    // The bold part starts at the second "https", at offset 17 behind the direction character and
    // the first 16 letters, so the link is drawn in two pieces.
    const offset = body.lastIndexOf("https");
    h.showText({ body, entities: [{ type: "bold", offset, length: body.length - offset }] });
  }, `\u202e${address}`);
  expect(await readOffScreen(page.getByRole("link"))).toBe(address);
});

test("a message reads in its own direction after the mention of an Arabic name", async ({ page }) => {
  const { harness } = await open(page);
  await harness.evaluate((h) => {
    h.showText({
      body: "@محمد дома?",
      entities: [{ type: "mention", offset: 0, length: 5, userId: "muhammad" }],
    });
  });
  // Arabic letters run right to left in any case, so only the end is compared. In a right-to-left
  // line the question mark would be painted left of the word.
  expect(await readOffScreen(page.getByText("дома?"))).toMatch(/ дома\?$/);
});

test.describe("with a mouse", () => {
  test.use({ isMobile: false, hasTouch: false });

  for (const browser of ["a new", "an older"]) {
    test(`selected text has the browser's menu in ${browser} browser, and all else the app's`, async ({
      page,
    }) => {
      // Has to be registered before the page loads, so that the app's scripts find the method gone
      // and must manage without it.
      if (browser === "an older")
        await page.addInitScript(() => Reflect.deleteProperty(Document.prototype, "caretPositionFromPoint"));
      const { harness } = await open(page);
      await harness.evaluate((h) => {
        const [body, url] = ["Left at the mill: https://zuna.ru/way", "https://zuna.ru/way"];
        // The link covers 19 characters from offset 18, so the words before it remain plain text.
        h.showText({ body, entities: [{ type: "url", offset: body.indexOf(url), length: url.length }] });
      });
      const menus = await page.evaluateHandle(() => {
        const seen: string[] = [];
        // The capturing listener on the window runs before handlers further down, when nothing has
        // been prevented yet. The timeout reads the flag after they have had their turn.
        const note = (event: Event) =>
          setTimeout(() => seen.push(event.defaultPrevented ? "app" : "browser"));
        addEventListener("contextmenu", note, true);
        return seen;
      });
      const text = page.getByText("Left at the mill");
      const link = page.getByRole("link");
      // Safari heeds it only in a style sheet, where it has a prefix.
      await expect(text).not.toHaveAttribute("style", /user-select/);

      await text.dblclick({ position: { x: 10, y: 10 } });
      // Between two lines, where the text's own box does not reach.
      await text.click({ button: "right", position: { x: 10, y: 1 } });
      await text.click({ button: "right", position: { x: 90, y: 10 } });
      await link.selectText();
      await link.click({ button: "right" });
      await page.keyboard.press("ContextMenu");
      // In order: a right click on the selected word, one beside the selection, one on the
      // selected link, and the menu key, which gets the app's menu although the link is selected.
      await expect.poll(() => menus.jsonValue()).toEqual(["browser", "app", "browser", "app"]);
      await expect(page.getByRole("button", { name: "Скопировать ссылку" })).toBeVisible();
    });
  }
});
