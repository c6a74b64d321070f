/*
 * Checks where a chat opens and that it stays there: at the first unread message, or at the place
 * the reader left. Two phones share one chat, and Boris's page writes numbered lines while Anna's
 * is away, offline or on another page. The ticks on Boris's side are the measure of what Anna's
 * list has shown, and a message's resting position, taken before and after an event, shows whether
 * the list moved.
 */
import type { Page, Route } from "@playwright/test";
import { expect, test } from "./fixture";
import { button } from "./steps/account";
import { chatRow } from "./steps/groups";
import { twoInChat } from "./steps/media";
import { visibilityOf } from "./steps/notifications";
import { loseNetwork, message, restingBottom, sendMessage } from "./steps/thread";

const line = (n: number) => `Line ${n}`;

/**
 * Each send is awaited before the next, so the lines arrive in the order of their numbers, on
 * which the tests rely when they name a line by position.
 */
async function sendLines(page: Page, first: number, last: number): Promise<void> {
  for (let n = first; n <= last; n++) await sendMessage(page, line(n));
}

const expectTick = (page: Page, n: number, state: "read" | "delivered") =>
  expect(message(page, line(n)).getByTestId(`ticks-${state}`)).toBeVisible();

/** `connect` lets the messages come. The first report of what was read tells that the list has come to rest. */
async function expectStartAt(page: Page, n: number, connect: () => Promise<void>): Promise<void> {
  // The wait is set up before `connect` runs, since a report that came during the call would
  // otherwise be missed.
  const reported = page.waitForResponse("**/api/chat.readHistory", { timeout: 60_000 });
  await connect();
  await reported;
  await expect(page.getByText("Unread messages")).toBeInViewport();
  await expect(message(page, line(n))).toBeInViewport();
}

test("what came meanwhile is met at its first message, and a glance at another app turns no page", async ({
  page: annas,
  newPhone,
  backend,
}) => {
  test.slow();
  const boriss = await newPhone();
  await twoInChat(annas, boriss, backend);
  await sendLines(boriss, 1, 15);
  await expectTick(boriss, 15, "read");

  await annas.goto("about:blank");
  await sendLines(boriss, 16, 45);
  const connecting = new Promise<Route>((resolve) => void annas.route(/\/negotiate/, resolve));
  await annas.goto("/");
  await chatRow(annas, "Boris").click();
  await expect(message(annas, line(15))).toBeInViewport();
  await expectStartAt(annas, 16, async () => (await connecting).continue());
  await expectTick(boriss, 45, "delivered");
  // With the handler left in place, a later negotiation would hang for good: its promise has
  // already been resolved and nobody would continue the new route.
  await annas.unrouteAll();

  const { hide, show } = visibilityOf(annas);
  const place = await restingBottom(message(annas, line(20)));
  await hide();
  await show();
  // Past the time that a jump takes.
  await annas.waitForTimeout(1000);
  expect(await restingBottom(message(annas, line(20)))).toBe(place);

  await button(annas, "To the latest messages").click();
  await expectTick(boriss, 45, "read");
  await loseNetwork(annas, backend);
  await sendLines(boriss, 46, 75);
  await expectStartAt(annas, 46, () => annas.context().setOffline(false));
  await expectTick(boriss, 75, "delivered");
});

test("whoever opens a page right after scrolling finds their place again, though a message came and the look changed", async ({
  page: annas,
  newPhone,
  backend,
}) => {
  test.slow();
  const boriss = await newPhone();
  await twoInChat(annas, boriss, backend);
  await sendLines(boriss, 1, 30);
  await expectTick(boriss, 30, "read");

  await annas.getByTestId("message-list").hover();
  await annas.mouse.wheel(0, -600);
  // The place is measured at rest, and the title is pressed directly afterwards, with no pause in
  // which a position could be saved at leisure.
  const place = await restingBottom(message(annas, line(15)));
  await annas.getByTestId("thread-title").click();
  await expect(button(annas, "Message")).toBeVisible();
  await sendMessage(boriss, line(31));
  await expectTick(boriss, 31, "delivered");
  await annas.emulateMedia({ colorScheme: "dark" });
  await button(annas, "Back").last().click();
  // Past the time that a jump takes.
  await annas.waitForTimeout(1000);
  expect(await restingBottom(message(annas, line(15)))).toBe(place);
  await expectTick(boriss, 31, "delivered");
});
