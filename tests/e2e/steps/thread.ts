import type { Locator, Page } from "@playwright/test";
import type { TestBackend } from "../../support/backend";
import { expect } from "../fixture";
import { button } from "./account";
import { touch } from "./fingers";

// Each of these starts and ends in an open thread, unless it says otherwise.

export const composer = (page: Page) => page.getByRole("textbox", { name: "Message", exact: true });

/** The row of the message with exactly this text. A reply that quotes it is not meant. */
export function message(page: Page, text: string): Locator {
  const own = page.getByText(text, { exact: true });
  const quoted = page.getByTestId("reply-quote").getByText(text, { exact: true });
  return page.getByTestId("message-row").filter({ has: own, hasNot: quoted, visible: true });
}

/** `markup` is typed as it is, so it may hold formatting. */
export async function sendMessage(page: Page, markup: string): Promise<void> {
  await composer(page).fill(markup);
  await button(page, "Send").click();
  await expect(composer(page)).toBeEmpty();
}

/** `setOffline(false)` of the page's context ends it. */
export async function loseNetwork(page: Page, backend: TestBackend): Promise<void> {
  const context = page.context();
  // The socket is cut first, because the browser's offline mode can hold back the news of its end.
  await context.route(/\/negotiate/, (route) => route.abort());
  await backend.cutHub();
  await expect(page.getByText("Connecting").filter({ visible: true }).last()).toBeVisible();
  await context.setOffline(true);
  await context.unrouteAll();
}

/** The bottom edge of the target once it has stood still for ten frames. */
export const restingBottom = (target: Locator) =>
  target.evaluate(async (element) => {
    let bottom = Number.NaN;
    for (let still = 0; still < 10; ) {
      await new Promise(requestAnimationFrame);
      const now = element.getBoundingClientRect().bottom;
      still = now === bottom ? still + 1 : 0;
      bottom = now;
    }
    return Math.round(bottom);
  });

/** A finger rests on the target for as long as it must: on a busy machine a fixed time ends as a tap. */
export async function holdUntilShown(target: Locator, shown: Locator): Promise<void> {
  const page = target.page();
  // A window that is still fading out takes the focus back, which ends the press.
  await expect(page.locator("[aria-modal]")).toHaveCount(0);
  await target.click({ trial: true });
  const { x, y, width, height } = (await target.boundingBox())!;
  const point = { x: x + Math.min(width / 2, 20), y: y + height / 2 };
  await touch(page, [[point]], () => expect(shown).toBeVisible());
}

export async function openMessageMenu(page: Page, text: string): Promise<Locator> {
  const menu = page.getByTestId("message-menu");
  await holdUntilShown(message(page, text).getByText(text, { exact: true }), menu);
  return menu;
}

/** `entry` is the label of an action, or one of the quick reactions. */
export async function chooseInMessageMenu(page: Page, text: string, entry: string): Promise<void> {
  const menu = await openMessageMenu(page, text);
  await menu.getByRole("button", { name: entry, exact: true }).click();
  await expect(menu).toBeHidden();
}

export async function replyTo(page: Page, text: string, answer: string): Promise<void> {
  await chooseInMessageMenu(page, text, "Reply");
  await sendMessage(page, answer);
}

export async function editMessage(page: Page, text: string, markup: string): Promise<void> {
  await chooseInMessageMenu(page, text, "Edit");
  await composer(page).fill(markup);
  await button(page, "Save edit").click();
  await expect(composer(page)).toBeEmpty();
}

export async function pinForAll(page: Page, text: string): Promise<void> {
  await chooseInMessageMenu(page, text, "Pin");
  await button(page, "For everyone").click();
  await expect(pinnedBar(page, text)).toBeVisible();
}

export const pinnedBar = (page: Page, text: string) =>
  page.getByTestId("pinned-bar").filter({ hasText: text, visible: true });

export async function chooseInChatMenu(page: Page, entry: string): Promise<void> {
  await button(page, "Chat menu").click();
  await button(page, entry).click();
}

/** Leaves the search open. */
export async function searchInChat(page: Page, query: string): Promise<void> {
  await chooseInChatMenu(page, "Search");
  await page.getByRole("textbox", { name: "Search in chat" }).fill(query);
}

/** Ends where the thread was opened from. */
export async function leaveThread(page: Page): Promise<void> {
  await button(page, "Back").click();
  await expect(page.getByTestId("message-list")).toHaveCount(0);
}

/** The list holds only the rows near the screen, so it is scrolled up until the target is among them. */
export async function scrollBackTo(target: Locator): Promise<void> {
  const page = target.page();
  await expect(async () => {
    if ((await target.count()) === 0) {
      await page.getByTestId("message-list").filter({ visible: true }).hover({ timeout: 10_000 });
      await page.mouse.wheel(0, -300);
    }
    await target.scrollIntoViewIfNeeded({ timeout: 1000 });
  }).toPass({ intervals: [100], timeout: 60_000 });
}
