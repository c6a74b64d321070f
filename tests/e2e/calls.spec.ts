/*
 * Plays whole calls between two or three people, each on a page of their own, and covers the ways
 * in which a call goes on, ends or fails. Everyone first comes in through arrive and becomes a
 * contact, and only then is anyone dialled; the shared call steps look at sound, pictures and open
 * devices. The calls of one test add up, because expectHistory compares the whole list so far.
 * Time limits are passed by shifting the backend's clock, which the tests set back before they
 * dial again.
 */
import type { Page } from "@playwright/test";
import type { TestBackend } from "../support/backend";
import { expect, test } from "./fixture";
import { button, newPerson, signUp } from "./steps/account";
import {
  dial,
  expectCallOver,
  expectMovingPicture,
  expectTalking,
  expectVoices,
  isRingbackHeard,
  openDevices,
  pressCallControl,
  watchConnections,
} from "./steps/calls";
import { answerAlert, becomeContacts, openContacts } from "./steps/contacts";
import { askToBecomePrimary } from "./steps/devices";
import { openChats } from "./steps/groups";

// Without a graphics card, moving pictures and their recording would take most of the machine.
test.use({ deviceScaleFactor: 1, trace: "off" });
test.setTimeout(360_000);
// Puts the clock right even when a test fails between its shift and its own reset.
test.afterEach(({ backend }) => backend.shiftClock(0));

async function arrive(
  page: Page,
  backend: TestBackend,
  name: string,
  reducedMotion: "reduce" | null = "reduce",
) {
  // The connections have to be watched before the sign-in loads the app, or the first of them
  // could be missed. With null for reducedMotion the page keeps the browser's own setting; the
  // first test asks for this on the page where reactions fly.
  const person = newPerson(name);
  await page.emulateMedia({ reducedMotion });
  await watchConnections(page);
  await signUp(page, backend, person);
  return { ...person, page };
}

/** Every description that reaches this page through a room is nonsense. */
function breakDescriptions(page: Page): Promise<void> {
  // A session description starts with "v=0", and spoiling that makes it unreadable; frames without
  // it pass unchanged. Only frames from the server are altered, while those the page sends still
  // go through by themselves. It has to be called before the page opens a room.
  return page.routeWebSocket(/\/rooms\//, (socket) => {
    socket.connectToServer().onMessage((frame) => socket.send(String(frame).replace("v=0", "nonsense")));
  });
}

/** Plays a user who closes the browser's next question for a device without an answer. */
function closeNextQuestion(page: Page): Promise<void> {
  return page.evaluate(() => {
    const { mediaDevices } = navigator;
    const { getUserMedia } = mediaDevices;
    // The first call puts the original method back and then fails, so only one question is closed
    // and the next press reaches the real device.
    mediaDevices.getUserMedia = async () => {
      mediaDevices.getUserMedia = getUserMedia;
      throw new DOMException("Permission dismissed", "NotAllowedError");
    };
  });
}

/**
 * Only the beginning of the name is compared, because the tab can also carry the count of missed
 * calls.
 */
const callsTab = (page: Page) => page.getByTestId("tabBar").getByRole("button", { name: /^Calls/ });

/** Newest first. Ends on the Contacts tab. */
async function expectHistory(page: Page, outcomes: (string | RegExp)[]): Promise<void> {
  await callsTab(page).click();
  // Given a list, the check wants exactly as many rows as outcomes, in the same order, so a call
  // too many fails it as well.
  await expect(page.getByText(/^\s*(Incoming|Outgoing|Missed|Declined|Cancelled|Calling)/)).toHaveText(
    outcomes,
  );
  await openContacts(page);
}

test("a voice call carries sound, reactions and then a picture; a video call has both pictures", async ({
  page,
  newPhone,
  backend,
}) => {
  const [anna, boris] = await Promise.all([
    arrive(page, backend, "Anna", null),
    arrive(await newPhone(), backend, "Boris"),
  ]);
  await becomeContacts(anna.page, anna, boris.page, boris);

  await dial(anna.page, boris);
  await expect(boris.page.getByText("Zuna voice call")).toBeVisible();
  await expect(anna.page.getByText("Waiting for your contact…")).toBeVisible();
  // The caller hears the ringback only while the other phone rings; the check after the answer
  // expects silence.
  await expect.poll(() => isRingbackHeard(anna.page)).toBe(true);
  await button(boris.page, "Accept").click();
  await expectTalking(anna.page, boris.page);
  await Promise.all([expectVoices(anna.page, 1), expectVoices(boris.page, 1)]);
  await expect(anna.page.getByText("Connected")).toBeVisible();
  expect(await isRingbackHeard(anna.page)).toBe(false);
  // A voice call opens the microphone alone and leaves the camera off.
  expect(await openDevices(anna.page)).toEqual(["audio"]);

  await pressCallControl(anna.page, "Microphone");
  // The number is how many voices this page hears. With Anna's microphone off she still hears
  // Boris, but he hears nobody; the next lines turn it round.
  await Promise.all([expectVoices(anna.page, 1), expectVoices(boris.page, 0)]);
  await pressCallControl(anna.page, "Microphone");
  await pressCallControl(boris.page, "Microphone");
  await Promise.all([expectVoices(anna.page, 0), expectVoices(boris.page, 1)]);

  // On a low, wide screen both buttons still have to be wholly visible, hence the ratio of 1.
  await boris.page.setViewportSize({ width: 740, height: 340 });
  for (const name of ["Microphone", "End call"])
    await expect(boris.page.getByTestId("active-call").getByLabel(name)).toBeInViewport({ ratio: 1 });
  await boris.page.setViewportSize({ width: 390, height: 844 });

  const bubble = anna.page.getByTestId("flying-reactions").getByText("🔥");
  // The bubble flies away soon, so the wait for it starts together with the presses and not after
  // them.
  await Promise.all([
    bubble.waitFor({ state: "attached" }),
    pressCallControl(boris.page, "Reactions"),
    pressCallControl(boris.page, "Fire"),
  ]);

  await pressCallControl(boris.page, /^Sound/);
  await boris.page.getByRole("dialog", { name: "Sound" }).getByRole("button").last().click();
  const sink = () => boris.page.locator("audio").evaluate((audio: HTMLAudioElement) => audio.sinkId);
  // The id is empty until an output is chosen, and "default" has only 7 characters. Neither
  // matches, so this waits for the id of one particular device.
  await expect.poll(sink).toMatch(/^\w{16,}$/);

  await closeNextQuestion(anna.page);
  // The note in the console tells that the app has dealt with the closed question. Only then is
  // the camera pressed again, and this time it has to start.
  const closed = anna.page.waitForEvent("console", (note) => note.text().includes("Permission dismissed"));
  await pressCallControl(anna.page, "Camera");
  await closed;
  await pressCallControl(anna.page, "Camera");
  await expectMovingPicture(boris.page, "remote");
  await pressCallControl(anna.page, "Flip camera");
  await expectMovingPicture(anna.page, "own");
  await expectMovingPicture(boris.page, "remote");
  // Boris sees Anna's picture, yet his own camera has not been opened.
  expect(await openDevices(boris.page)).toEqual(["audio"]);

  await pressCallControl(anna.page, "End call");
  await expectCallOver(anna.page, boris.page);
  // The first digit may not be 0, so a call that was answered but counted as "0 s" would fail.
  await expectHistory(anna.page, [/Outgoing · [1-9]\d* (s|min)$/]);
  await expectHistory(boris.page, [/Incoming · [1-9]\d* (s|min)$/]);

  await dial(boris.page, anna, "video");
  await expect(anna.page.getByText("Zuna video call")).toBeVisible();
  await button(anna.page, "Accept").click();
  await Promise.all([expectMovingPicture(anna.page, "remote"), expectMovingPicture(boris.page, "remote")]);
  // With both cameras off, the video call goes on as a voice call, and the camera has to be
  // released as well as hidden.
  for (const { page } of [anna, boris]) await pressCallControl(page, "Camera");
  await expect(anna.page.getByTestId("remote-video")).toHaveCount(0);
  await expect.poll(() => openDevices(anna.page)).toEqual(["audio"]);

  // The room's sockets break with the server, and the two find each other again.
  await backend.restart();
  // Counted from 0, this is the third connection of Anna's page: one for each of the two calls and
  // one made after the restart.
  await anna.page.waitForFunction(() => watchedMedia.connections[2]?.connectionState === "connected");
  await expectVoices(anna.page, 1);
  await pressCallControl(anna.page, "End call");
  await expectCallOver(anna.page, boris.page);
});

test("a ring outlasts the back key, a reload and whatever else opens", async ({
  page,
  newPhone,
  backend,
}) => {
  const [anna, boris] = await Promise.all([
    arrive(page, backend, "Anna"),
    arrive(await newPhone(), backend, "Boris"),
  ]);
  await becomeContacts(anna.page, anna, boris.page, boris);
  const accept = button(boris.page, "Accept");

  await dial(anna.page, boris);
  await expect(accept).toBeVisible();
  await boris.page.keyboard.press("Escape");
  await boris.page.goBack();
  // A trial click checks that the button could be pressed but does not press it, so the ring is
  // still there for the reload.
  await accept.click({ trial: true });
  await boris.page.reload();
  await accept.click();
  await expectTalking(anna.page, boris.page);
  await pressCallControl(boris.page, "End call");
  await expectCallOver(anna.page, boris.page);

  await dial(anna.page, boris);
  await expect(accept).toBeVisible();
  // The question about another phone comes while this one rings. It must not cover the call, and
  // has to be there once the call is declined.
  await askToBecomePrimary(await newPhone(), boris);
  await button(boris.page, "Decline").click();
  await expectCallOver(anna.page, boris.page);
  await expect(boris.page.getByText("Signing in on another phone?")).toBeInViewport();
  await expectHistory(anna.page, ["Declined", /^\s*Outgoing/]);
});

test("a call is declined, cancelled, unanswered, busy, cut off, broken, and without a microphone", async ({
  page,
  newPhone,
  backend,
}) => {
  const veraPage = await newPhone();
  // Done before Vera arrives, so that every room she enters is affected. Her calls can ring and be
  // accepted but never connect.
  await breakDescriptions(veraPage);
  const [anna, boris, vera] = await Promise.all([
    arrive(page, backend, "Anna"),
    arrive(await newPhone(), backend, "Boris"),
    arrive(veraPage, backend, "Vera"),
  ]);
  // One after the other, since both meetings use Boris's page.
  for (const other of [anna, vera]) await becomeContacts(other.page, other, boris.page, boris);
  async function ring(): Promise<void> {
    await dial(anna.page, boris);
    await expect(button(boris.page, "Accept")).toBeVisible();
  }

  // The menu waits beneath the call.
  await openChats(boris.page);
  await button(boris.page, "Create").click();
  await ring();
  await button(boris.page, "Decline").click();
  await expectCallOver(anna.page, boris.page);
  // Shows that the menu opened before the call is still open and within reach after it.
  await button(boris.page, "New group").click({ trial: true });
  await boris.page.keyboard.press("Escape");

  await ring();
  await pressCallControl(anna.page, "End call");
  await expectCallOver(anna.page, boris.page);

  await ring();
  // The limit for an unanswered ring runs on the backend's clock, so a shift of 61 seconds ends it
  // at once.
  await backend.shiftClock(61_000);
  await expectCallOver(anna.page, boris.page);
  await backend.shiftClock(0);
  // The cancelled call and the unanswered one both count as missed for Boris; the one he declined
  // does not.
  await expect(callsTab(boris.page)).toContainText("2");
  await expectHistory(anna.page, ["Missed", "Cancelled", "Declined"]);
  await expectHistory(boris.page, ["Missed", "Missed", "Declined"]);
  // Looking at the list of calls has cleared the count.
  await expect(callsTab(boris.page)).not.toContainText("2");

  await ring();
  await button(boris.page, "Accept").click();
  await expectTalking(anna.page, boris.page);
  // Boris is already talking, so Vera is turned away. His history below has no row for her
  // attempt.
  await dial(vera.page, boris);
  await expect(vera.page.getByText("Your contact is unavailable right now.")).toBeVisible();
  await answerAlert(vera.page, "OK");

  // Anna vanishes without ending the call. Boris is shown that it waits for her and can still end
  // it himself; 31 seconds later on the backend's clock it ends without him.
  await anna.page.close();
  await expect(boris.page.getByText("Waiting…")).toBeVisible();
  await expect(button(boris.page, "End call")).toBeInViewport();
  await backend.shiftClock(31_000);
  await expectCallOver(boris.page);
  await expectHistory(boris.page, [/Incoming · \d+ (s|min)$/, "Missed", "Missed", "Declined"]);

  await backend.shiftClock(0);
  await dial(vera.page, boris);
  await button(boris.page, "Accept").click();
  await expect(vera.page.getByText("Connection problems")).toBeVisible();
  await button(vera.page, "End call").click();
  await expectCallOver(boris.page, vera.page);

  // To grant some permissions is to refuse all others.
  await vera.page.context().clearPermissions();
  // The microphone is not on this list and is therefore refused from here on.
  await vera.page.context().grantPermissions(["notifications"]);
  await dial(vera.page, boris);
  await expect(vera.page.getByText("Microphone access is required")).toBeVisible();
  await answerAlert(vera.page, "OK");

  // Now Vera is the one called. Her failed attempt to accept must not end the ring, so that she
  // can still decline it.
  await dial(boris.page, vera);
  await button(vera.page, "Accept").click();
  await expect(vera.page.getByText("Microphone access is required")).toBeVisible();
  await answerAlert(vera.page, "OK");
  await button(vera.page, "Decline").click();
  await expectCallOver(boris.page, vera.page);
});
