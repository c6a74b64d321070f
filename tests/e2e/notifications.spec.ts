/*
 * Checks what a hidden page shows and plays for messages and calls, and where a press on a
 * notification leads. Anna and Boris share one browser context, so her page can be used to inspect
 * and press the notifications meant for him. Visibility is switched by hand through hide and show:
 * a press tells which page was chosen, and the test itself then shows or reopens that page.
 */
import type { Page } from "@playwright/test";
import type { TestBackend } from "../support/backend";
import { expect, test } from "./fixture";
import { button, expectSignedIn } from "./steps/account";
import { callByVoice, expectTalking, hangUp, watchConnections } from "./steps/calls";
import { meet, openChatWith } from "./steps/contacts";
import { aPhoto, sendFromGallery } from "./steps/media";
import {
  dismissNotifications,
  expectNotifications,
  pressNotification,
  shownNotifications,
  visibilityOf,
} from "./steps/notifications";
import { composer, message, sendMessage } from "./steps/thread";
import { gallery } from "./steps/viewing";

// Several phones draw at once here, which a busy machine manages better with fewer pixels.
test.use({ deviceScaleFactor: 1, reducedMotion: "reduce" });
test.setTimeout(480_000);

/** Anna and Boris are two profiles of one browser. She has their chat open, and his page is hidden. */
async function meetInOneBrowser(annaPage: Page, backend: TestBackend) {
  // A second page of the same context shares its origin's storage, so the profile in the address
  // is what keeps Boris apart from Anna.
  const borisPage = await annaPage.context().newPage();
  await watchConnections(borisPage);
  const visibility = visibilityOf(borisPage);
  await Promise.all([annaPage.goto("/"), borisPage.goto("/?profile=boris")]);
  const { boris } = await meet(annaPage, borisPage, backend);
  await openChatWith(annaPage, boris);
  await visibility.hide();
  // Meeting may have left notifications behind; the tests compare the whole list and need it to
  // start empty.
  await dismissNotifications(annaPage);
  return { borisPage, ...visibility };
}

test("a hidden page tells of a message and a photo, and a press opens their chat, which keeps half an answer", async ({
  page,
  backend,
}) => {
  const { borisPage, hide, show } = await meetInOneBrowser(page, backend);

  await sendMessage(page, "Are you there?");
  await expectNotifications(page, [
    { tag: expect.stringMatching(/^boris:chat-/), title: "Anna", body: "Are you there?" },
  ]);

  await sendFromGallery(page, [aPhoto("sunset.jpg")], "Sunset");
  await expectNotifications(page, [
    { title: "Anna", body: "📷 Photo · Sunset", image: expect.stringMatching(/^data:image/) },
  ]);

  // This tab was in front last, and only says that Zuna is open in another.
  const secondTab = await page.context().newPage();
  await secondTab.goto("/?profile=boris&tab=2");
  await expect(secondTab.getByText("Zuna is already open in another tab")).toBeVisible();
  // The press returns the address of the page it picked, which has to be the one running the app
  // and not the tab opened last.
  expect(await pressNotification(page, "Anna")).toBe(borisPage.url());
  await secondTab.close();
  await show();
  await expect(message(borisPage, "Are you there?")).toBeVisible();
  await expectNotifications(page, []);

  // Left unsent, with the gallery opened over it. The next press has to close the gallery and
  // bring up the chat without losing these words.
  await composer(borisPage).fill("Yes, and I");
  await borisPage.getByTestId("media-picture").click();
  await expect(gallery(borisPage)).toBeVisible();
  await hide();
  await sendMessage(page, "Hello?");
  await expectNotifications(page, [{ body: "Hello?" }]);
  await pressNotification(page, "Anna");
  await show();
  await expect(gallery(borisPage)).toBeHidden();
  await expect(message(borisPage, "Hello?")).toBeVisible();
  await expect(composer(borisPage)).toHaveText("Yes, and I");
});

test("a page rings once it is hidden: a call is accepted, one declined and one missed", async ({
  page,
  backend,
}) => {
  const { borisPage, hide, show } = await meetInOneBrowser(page, backend);
  const ringing = { title: "Incoming call", body: "Anna is calling you", actions: ["Accept", "Decline"] };
  // A sound counts as heard only if it is not paused and its position has moved past 0, so a ring
  // whose playback did not start is not enough.
  const isRingHeard = () =>
    borisPage.evaluate(() =>
      watchedMedia.sounds.some(
        ({ src, paused, currentTime }) => src.includes("/ring-") && !paused && currentTime > 0,
      ),
    );

  await show();
  await callByVoice(page);
  await expect(button(borisPage, "Accept")).toBeVisible();
  // While the page is visible the call shows only inside it. The notification is expected after
  // hiding, during the same call.
  expect(await shownNotifications(page)).toEqual([]);
  await hide();
  await expectNotifications(page, [ringing]);
  await expect.poll(isRingHeard).toBe(true);
  expect(await pressNotification(page, ringing.title, "Accept")).toBe(borisPage.url());
  await show();
  await expectTalking(page, borisPage);
  await hangUp(borisPage);
  await expect(button(page, "End call")).toBeHidden();
  await expectNotifications(page, []);
  await expect.poll(isRingHeard).toBe(false);

  await hide();
  await callByVoice(page);
  await expectNotifications(page, [ringing]);
  // Declining picks no page, hence undefined, yet it has to end the call on Anna's side.
  expect(await pressNotification(page, ringing.title, "Decline")).toBeUndefined();
  await expect(button(page, "End call")).toBeHidden();
  await expectNotifications(page, []);

  await callByVoice(page);
  await expectNotifications(page, [ringing]);
  await hangUp(page);
  // The list is compared as a whole, so the missed call must have taken the place of the incoming
  // one.
  await expectNotifications(page, [{ title: "Missed call", body: "Anna called you" }]);
  await expect.poll(isRingHeard).toBe(false);
  await show();
  await expect(callsTab(borisPage)).toContainText("1");
  await pressNotification(page, "Missed call");
  await expect(callsTab(borisPage)).not.toContainText("1");
});

test("a closed page is opened by Accept, and learns of a call that was given up meanwhile", async ({
  page,
  backend,
}) => {
  const { borisPage } = await meetInOneBrowser(page, backend);
  const address = borisPage.url();

  await callByVoice(page);
  await expectNotifications(page, [{ title: "Incoming call" }]);
  // Leaving for an empty page closes the app but keeps the tab, so the press can only return an
  // address to open; the test goes there itself.
  await borisPage.goto("about:blank");
  expect(await pressNotification(page, "Incoming call", "Accept")).toBe(address);
  await borisPage.goto(address);
  await expectTalking(page, borisPage);
  await hangUp(borisPage);
  await expect(button(page, "End call")).toBeHidden();

  await borisPage.goto("about:blank");
  await callByVoice(page);
  await hangUp(page);
  // Read once, without polling: no notification may be left when Anna has hung up. Boris learns of
  // the call from the count on his tab after opening the app.
  expect(await shownNotifications(page)).toEqual([]);
  await borisPage.goto(address);
  await expectSignedIn(borisPage);
  await expect(callsTab(borisPage)).toContainText("1");
});

/**
 * Defined below the tests that use it, which works because their bodies run after the module has
 * loaded. The name is matched by its beginning, leaving room for a count behind it.
 */
const callsTab = (page: Page) => page.getByTestId("tabBar").getByRole("button", { name: /^Calls/ });
