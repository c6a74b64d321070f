/*
 * Plays a chat thread through the browser, with two people on separate phones or one person in a
 * crowded group. What is done on one page is often checked on the other, so many expectations wait
 * for something to travel through the backend, and the delivered and read ticks show how far a
 * message has got. Within a test the steps build on one another: drafts, replies, open panels and
 * the scroll position carry over from step to step.
 */
import type { Locator, Page, Route } from "@playwright/test";
import { signUp as signUpOnWire } from "../support/wireClient";
import { expect, test } from "./fixture";
import { button, newPerson, signUp } from "./steps/account";
import { answerAlert, meet, openChatWith } from "./steps/contacts";
import { touch } from "./steps/fingers";
import { submitInvite } from "./steps/groups";
import { aPhoto, pickFromGallery } from "./steps/media";
import {
  chooseInChatMenu,
  chooseInMessageMenu,
  composer,
  leaveThread,
  loseNetwork,
  message,
  pinnedBar,
  searchInChat,
  sendMessage,
} from "./steps/thread";

test("blocking closes the composer on both sides", async ({ page: annas, newPhone, backend }) => {
  test.slow();
  const boriss = await newPhone();
  const { anna, boris } = await meet(annas, boriss, backend);
  await openChatWith(annas, boris);
  await sendMessage(annas, "Hello");
  await openChatWith(boriss, anna);
  await expect(message(boriss, "Hello")).toBeVisible();

  await chooseInChatMenu(annas, "Block");
  await answerAlert(annas, "Block");

  await expect(button(annas, "Unblock")).toBeVisible();
  await expect(composer(annas)).toBeHidden();
  // Boris does nothing here. His thread has been open since before the block, so his composer has
  // to go away by itself.
  await expect(composer(boriss)).toBeHidden();
});

test("a long chat opens at its first unread message, and the search walks its hits", async ({
  page: annas,
  newPhone,
  backend,
}) => {
  test.slow();
  const boriss = await newPhone();
  const { anna, boris } = await meet(annas, boriss, backend);
  await openChatWith(annas, boris);
  const line = (n: number) => `${n % 16 === 0 ? "Harbour" : "Line"} ${n}`;
  for (let n = 0; n <= 33; n++) await sendMessage(annas, line(n));
  await expect(message(annas, line(33)).getByTestId("ticks-delivered")).toBeVisible();

  await openChatWith(boriss, anna);
  await expect(boriss.getByText("Unread messages")).toBeInViewport();
  await expect(message(boriss, line(0))).toBeInViewport();
  await expect(button(boriss, "To the latest messages")).toBeVisible();
  await expect(message(annas, line(33)).getByTestId("ticks-delivered")).toBeVisible();

  await searchInChat(boriss, "harbour");
  for (const [position, n] of [32, 16, 0].entries()) {
    if (position > 0) await button(boriss, "Older").click();
    await expect(boriss.getByText(`${position + 1} of 3`)).toBeVisible();
    await expect(boriss.getByTestId("highlighted-row")).toContainText(line(n));
    await expect(boriss.getByTestId("highlighted-row")).toBeInViewport();
  }

  await chooseInMessageMenu(boriss, line(0), "Reply");
  await expect(composer(boriss)).toBeVisible();
  await expect(message(boriss, line(0))).toBeInViewport();

  await chooseInChatMenu(boriss, "Search");
  await button(boriss, "Back").click();
  await expect(composer(boriss)).toBeVisible();
  await button(boriss, "To the latest messages").click();
  await expect(message(annas, line(33)).getByTestId("ticks-read")).toBeVisible();
  await leaveThread(boriss);
});

/**
 * dispatchEvent returns false when a listener has prevented a cancelable event, so the negation
 * gives true when the page would ask. The event is made by hand, so the page stays open and can be
 * asked again.
 */
const asksBeforeLeaving = (page: Page) =>
  page.evaluate(() => !window.dispatchEvent(new Event("beforeunload", { cancelable: true })));

test("a message written offline arrives once when the line is back, and the page asks before it drops one", async ({
  page: annas,
  newPhone,
  backend,
}) => {
  test.slow();
  const boriss = await newPhone();
  const { anna, boris } = await meet(annas, boriss, backend);
  await openChatWith(annas, boris);
  await sendMessage(annas, "Into the tunnel");
  await openChatWith(boriss, anna);
  await expect(annas.getByTestId("ticks-read")).toBeVisible();

  await loseNetwork(annas, backend);
  expect(await asksBeforeLeaving(annas)).toBe(false);
  await sendMessage(annas, "Can you hear me?");
  // Sent while Anna is cut off, so she can get it only by catching up once the line is back.
  await sendMessage(boriss, "Good luck");
  expect(await asksBeforeLeaving(annas)).toBe(true);

  await annas.context().setOffline(false);
  await expect(message(annas, "Good luck")).toBeVisible({ timeout: 60_000 });
  await expect(message(annas, "Can you hear me?").getByTestId("ticks-read")).toBeVisible({ timeout: 60_000 });
  await expect(message(boriss, "Can you hear me?")).toHaveCount(1);

  await expect.poll(() => asksBeforeLeaving(annas)).toBe(false);
  await composer(annas).fill("Bye");
  // Click and check share one call into the page, with a single timer turn between them. Two calls
  // from the test would leave the server time to answer, and the message might no longer be
  // waiting.
  const asksAfterSend = button(annas, "Send").evaluate(async (send: HTMLElement) => {
    send.click();
    await new Promise((resolve) => setTimeout(resolve));
    return !window.dispatchEvent(new Event("beforeunload", { cancelable: true }));
  });
  expect(await asksAfterSend).toBe(true);
  await expect.poll(() => asksBeforeLeaving(annas)).toBe(false);
  await expect(message(boriss, "Bye")).toBeVisible({ timeout: 60_000 });
});

test("until the chat of a first message is made, the page asks before it closes, and a finger opens the menu", async ({
  page: annas,
  newPhone,
  backend,
}) => {
  const { boris } = await meet(annas, await newPhone(), backend);
  // The handler is the promise's own resolve, so the request is caught and then held until the
  // test continues it. Until then the first message has no chat to go to.
  const asked = new Promise<Route>((resolve) => void annas.route("**/api/chat.resolveDirect", resolve));
  await openChatWith(annas, boris);
  await sendMessage(annas, "Hello");
  const chat = await asked;
  expect(await asksBeforeLeaving(annas)).toBe(true);

  const { x, y } = (await message(annas, "Hello").getByText("Hello", { exact: true }).boundingBox())!;
  // The request is let go only inside the callback given to touch, and the menu is awaited there
  // too, so it has to come up although the chat is made in the meantime.
  await touch(annas, [[{ x: x + 5, y: y + 5 }]], async () => {
    await chat.continue();
    await expect(annas.getByTestId("message-menu")).toBeVisible();
  });
});

test("the field and Send stay in a small window, whatever stands around them", async ({ page, backend }) => {
  test.slow();
  await signUp(page, backend, newPerson("Anna"));
  // The first of the seven owns the group. The other six join it by invite and later fill the list
  // of names.
  const [owner, ...guests] = await Promise.all(
    Array.from({ length: 7 }, () => signUpOnWire(backend, newPerson("Guest").userName)),
  );
  const group = await owner!.call("chat.createGroup", { randomId: "hills", title: "Hills", userIds: [] });
  const { inviteToken } = await owner!.call("chat.exportInvite", group);
  for (const { call } of guests) await call("chat.importInvite", { token: inviteToken });
  await submitInvite(page, inviteToken);
  await sendMessage(page, "Bring a tent");
  await chooseInMessageMenu(page, "Bring a tent", "Pin");
  await expect(pinnedBar(page, "Bring a tent")).toBeVisible();

  const overKeyboard = { width: 360, height: 400 };
  const onItsSide = { width: 640, height: 300 };
  const photos = Array.from({ length: 5 }, (_, n) => aPhoto(`${n}.jpg`));
  type Crowd = [what: string, window: typeof onItsSide, gather: () => Promise<void>, alsoStays?: Locator];
  // The order matters, since the cases share one page. The third sets up neither text nor reply:
  // it goes on with the five lines and the reply that the second has left.
  const crowds: Crowd[] = [
    ["names", overKeyboard, scrollNames],
    ["emoji under a reply", onItsSide, openEmoji, page.getByRole("tab", { name: "Emoji" })],
    ["formats under a reply", overKeyboard, formatReply],
    ["photos", overKeyboard, () => pickFromGallery(page, photos)],
  ];

  async function scrollNames() {
    await composer(page).fill("@");
    const names = page.getByRole("button", { name: /^@guest/ });
    await names.last().scrollIntoViewIfNeeded();
  }
  async function openEmoji() {
    await chooseInMessageMenu(page, "Bring a tent", "Reply");
    await composer(page).fill("one\ntwo\nthree\nfour\nfive");
    await button(page, "Emoji and stickers").click();
  }
  async function formatReply() {
    await button(page, "Keyboard").click();
    await composer(page).press("Shift+Home");
    await button(page, "Formatting").click();
  }

  for (const [what, window, gather, alsoStays] of crowds) {
    await test.step(what, async () => {
      // Each crowd gathers in a tall window that shrinks afterwards, so the layout has to adapt
      // with everything already open.
      await page.setViewportSize({ width: 390, height: 844 });
      await gather();
      await page.setViewportSize(window);
      // A ratio of 1 asks for the whole element, so a part that is merely cut off at an edge fails
      // too.
      for (const part of [composer(page), button(page, "Send"), alsoStays]) {
        if (part) await expect(part).toBeInViewport({ ratio: 1 });
      }
    });
  }
});
