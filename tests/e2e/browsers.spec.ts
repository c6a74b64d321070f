/*
 * Runs the app in browsers that lack something, from file storage and WebRTC to free disk space,
 * and checks what the user is told and what still works. Most tests alter the page by an init
 * script, which runs before the app's own code and again after each reload. The two tests of a
 * full disk set up a chat first and then lower the quota through the devtools protocol. Where a
 * second person is needed, their phone stays unaltered, so any difference comes from the first
 * page.
 */
import type { Page } from "@playwright/test";
import { startTestBackend } from "../support/backend";
import { expect, openHarness, test } from "./fixture";
import type * as Storage from "./harness/storage.harness";
import { button, field, newPerson, signUp } from "./steps/account";
import { dial } from "./steps/calls";
import { answerAlert, meet } from "./steps/contacts";
import { chatRows } from "./steps/groups";
import { aPhoto, chooseInAttachSheet, twoInChat } from "./steps/media";
import { placeBubbles, sendFromPicker } from "./steps/places";
import { composer, message, sendMessage } from "./steps/thread";
import { sendVoiceMessage } from "./steps/viewing";

// What the app says in a browser that lacks something. Each test takes it away before the page loads.

for (const [lack, remove] of Object.entries({
  "a folder, as in Firefox's private window": () => {
    // The method is still there but its promise is rejected, unlike the next case, where the whole
    // object is missing.
    navigator.storage.getDirectory = () => Promise.reject(new DOMException("", "SecurityError"));
  },
  "navigator.storage": () => {
    Object.defineProperty(Navigator.prototype, "storage", { value: undefined });
  },
  "any site data": () => {
    // The very reading of window.localStorage throws here, before any of its methods could be
    // called.
    Object.defineProperty(window, "localStorage", {
      get: () => {
        throw new DOMException("", "SecurityError");
      },
    });
  },
})) {
  test(`without ${lack}, the page says what to do instead of offering a sign-in`, async ({ page }) => {
    // The function is sent to the page as text, so it may use only what the browser provides and
    // nothing from this file.
    await page.addInitScript(remove);
    await page.goto("/");
    await expect(page.getByRole("alert")).toContainText("in an ordinary window, not a private one");
    // Checked after the alert has appeared; on a page not yet drawn it would pass for no reason.
    await expect(field(page, "Login")).toHaveCount(0);
  });
}

test("a window that keeps its files in memory is told apart, and its user warned", async ({
  page,
  playwright,
  launchOptions,
  baseURL,
}) => {
  const isInMemory = async (page: Page) =>
    (await openHarness<typeof Storage>(page, "storage")).evaluate((app) => app.isInMemory());
  // A persistent context keeps its profile in a folder on disk, while the page given to the test
  // belongs to a context kept in memory. The two have to give opposite answers.
  const ordinary = await playwright.chromium.launchPersistentContext("", {
    ...launchOptions,
    baseURL,
  });
  expect(await isInMemory(await ordinary.newPage())).toBe(false);
  await ordinary.close();
  expect(await isInMemory(page)).toBe(true);

  // The pages of other tests are spared the warning.
  const backend = await startTestBackend({ pages: ".build/tested" });
  await page.goto(backend.origin);
  await expect(page.getByRole("alertdialog")).toContainText("Chats need an ordinary window");
  await answerAlert(page, "OK");
  // The warning does not block the way: once it is closed, the user can still sign in.
  await expect(field(page, "Login")).toBeEditable();
  await backend.stop();
});

test("without WebRTC nobody is called, and a call is not accepted", async ({ page, newPhone, backend }) => {
  const boriss = await newPhone();
  // Only this page loses WebRTC; the other phone can still call, which the second half of the test
  // needs.
  await page.addInitScript(() => Reflect.deleteProperty(window, "RTCPeerConnection"));
  const { anna, boris } = await meet(page, boriss, backend);

  await dial(page, boris);
  await expect(page.getByText("This browser can’t make calls")).toBeVisible();
  await answerAlert(page, "OK");

  await dial(boriss, anna);
  await button(page, "Accept").click();
  await expect(page.getByText("This browser can’t make calls")).toBeVisible();
  // The press on Accept has not answered the call, so the caller goes on waiting.
  await expect(boriss.getByText("Waiting for your contact…")).toBeVisible();
});

test("where the statistics keep the own voice to themselves, as in Firefox, its bars still move", async ({
  page,
  newPhone,
  backend,
}) => {
  test.slow();
  await page.addInitScript(() => {
    const { getStats } = RTCPeerConnection.prototype;
    RTCPeerConnection.prototype.getStats = async function () {
      // A statistics report is a list of pairs of an id and an entry. The entries about the own
      // microphone are dropped, and a Map with the rest is returned, as it is read in the same way
      // as a report.
      const entries = [...(await getStats.call(this))] as [string, { type: string }][];
      return new Map(entries.filter(([, { type }]) => type !== "media-source"));
    };
  });
  const boriss = await newPhone();
  const { boris } = await meet(page, boriss, backend);
  await dial(page, boris);
  await button(boriss, "Accept").click();
  // The width of the widest bar at this moment, in pixels.
  const longest = () =>
    page
      .getByTestId("equalizer-me")
      .locator("> *")
      .evaluateAll((bars) => Math.max(...bars.map(({ clientWidth }) => clientWidth)));
  // The bars rise and fall with the voice, so they are measured often, and one moment above 15
  // pixels is enough.
  await expect.poll(longest, { intervals: [50], timeout: 60_000 }).toBeGreaterThan(15);
});

test("Firefox asks to store data once, after the sign-in, and about notifications at the next press", async ({
  page,
  backend,
}) => {
  const questions: string[] = [];
  // The list lives in the test and not in the page, so it outlasts the reload and shows all
  // questions in their order.
  await page.exposeFunction("noteQuestion", (about: string) => questions.push(about));
  await page.addInitScript(() => {
    const note: (about: string) => void = Reflect.get(window, "noteQuestion");
    // A property of the object itself hides the one that its prototype has.
    Object.defineProperty(navigator, "userAgent", { value: "Gecko/20100101 Firefox/153.0" });
    navigator.storage.persist = async () => {
      note("data");
      return false;
    };
    // Starts anew with each page load, because the init script runs again. A reload therefore
    // forgets the permission granted before it.
    let permission: NotificationPermission = "default";
    Object.defineProperty(Notification, "permission", { get: () => permission });
    Notification.requestPermission = async () => {
      // Grants only while a click is being handled. A request made at another time is noted as
      // "default", and the one at the next press as "granted".
      if (window.event?.type === "click") permission = "granted";
      note(`notifications: ${permission}`);
      return permission;
    };
  });
  await page.goto("/");
  await expect(field(page, "Login")).toBeEditable();
  expect(questions).toEqual([]);

  await signUp(page, backend, newPerson("Anna"));
  await button(page, "Contacts").click();
  const asked = ["notifications: default", "notifications: granted"];
  await expect.poll(() => questions).toEqual(["data", ...asked]);

  await page.reload();
  await button(page, "Contacts").click();
  // After the reload the two requests for notifications come again, but the question about data
  // does not.
  await expect.poll(() => questions).toEqual(["data", ...asked, ...asked]);
});

test("without WebGL a place can be sent, and a line says why there is no map", async ({
  page,
  newPhone,
  backend,
}) => {
  await page.addInitScript(() => {
    const { getContext } = HTMLCanvasElement.prototype;
    // Has to be a function with its own "this", the canvas, for the original method to be called
    // on it. Both "webgl" and "webgl2" get null; "2d" still gets its context.
    Reflect.set(HTMLCanvasElement.prototype, "getContext", function (this: HTMLCanvasElement, kind: string) {
      return kind.startsWith("webgl") ? null : getContext.call(this, kind);
    });
  });
  const boriss = await newPhone();
  await twoInChat(page, boriss, backend);
  await chooseInAttachSheet(page, "Location");
  await expect(page.getByText("This browser can’t show the map")).toBeVisible();
  await sendFromPicker(page, "my current location");
  await expect(placeBubbles(boriss)).toBeVisible();
});

test("when the disk is full, a text, a photo and a voice message say so", async ({
  page,
  newPhone,
  backend,
  problems,
}) => {
  await twoInChat(page, await newPhone(), backend);
  const devtools = await page.context().newCDPSession(page);
  // Set only now, so that the sign-in and the chat could be stored; from here on new data finds no
  // room.
  await devtools.send("Storage.overrideQuotaForOrigin", { origin: backend.origin, quotaSize: 1 });

  const expectReason = async () => {
    await expect(page.getByRole("alertdialog")).toContainText("Free some disk space");
    await answerAlert(page, "OK");
  };
  await composer(page).fill("Hello");
  await button(page, "Send").click();
  await expectReason();
  // A text that could not be stored stays in the composer, so the user does not have to type it
  // again.
  await expect(composer(page)).toHaveText("Hello");

  // The wait begins before the press that opens the chooser, or the event could be missed.
  const chooser = page.waitForEvent("filechooser");
  await chooseInAttachSheet(page, "Photo or video from gallery");
  await (await chooser).setFiles([aPhoto("hill.jpg")]);
  await expectReason();

  // Removes the text that the failed attempt left behind.
  await composer(page).fill("");
  await sendVoiceMessage(page, 2);
  await expectReason();
  // Drops the errors that the full disk was meant to cause. The array is emptied in place, since
  // the fixture holds the same one.
  problems.length = 0;
});

test("a phone that starts on a full disk shows its chats, and says why nothing new comes", async ({
  page,
  newPhone,
  backend,
  problems,
}) => {
  const boriss = await newPhone();
  await twoInChat(page, boriss, backend);
  await sendMessage(page, "Before");
  await expect(message(boriss, "Before")).toBeVisible();
  const devtools = await page.context().newCDPSession(page);
  const { origin } = backend;
  // The quota becomes exactly what is already used: the stored chats still fit, and nothing can be
  // added.
  const { usage: quotaSize } = await devtools.send("Storage.getUsageAndQuota", { origin });
  await devtools.send("Storage.overrideQuotaForOrigin", { origin, quotaSize });

  await page.reload();
  await expect(chatRows(page)).toContainText("Before");
  await sendMessage(boriss, "After");
  await expect(page.getByText(/Free some disk space/)).toBeVisible();
  // Without a size this call lifts the limit. The waiting message then has to arrive without a
  // reload and without being sent again.
  await devtools.send("Storage.overrideQuotaForOrigin", { origin });
  await expect(chatRows(page)).toContainText("After", { timeout: 60_000 });
  await expect(page.getByText(/Free some disk space/)).toBeHidden();
  problems.length = 0;
});
