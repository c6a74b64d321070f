// The app in a wide window, with a mouse and a keyboard. No test here clicks a field to get the focus back.
import type { Frame, Page } from "@playwright/test";
import type { TestBackend } from "../support/backend";
import { expect, test } from "./fixture";
import { button, closeWelcome, expectWelcome, field, newPerson, type Person } from "./steps/account";
import { dismissNotifications, expectNotifications } from "./steps/notifications";

// Holds for the whole file. Without touch and the mobile mode the app gets plain mouse and
// keyboard input.
test.use({ viewport: { width: 1440, height: 900 }, deviceScaleFactor: 1, isMobile: false, hasTouch: false });

/**
 * Each phone runs in an iframe whose title names its profile. The handle waits for the element to
 * appear. A frame belongs to one load of the page, so after a reload it has to be fetched again.
 */
async function phoneOf(page: Page, profile: string): Promise<Frame> {
  const outline = await page.getByTitle(`Phone “${profile}”`).elementHandle();
  return (await outline!.contentFrame())!;
}

const composer = (phone: Frame) => field(phone, "Message");
const rows = (phone: Frame) => phone.getByTestId("message-row");
/**
 * Names no button, so it works for alerts with a single one; with two, Playwright would refuse the
 * click as ambiguous.
 */
const answerAlert = (phone: Frame) => phone.getByRole("alertdialog").getByRole("button").click();

/**
 * Signs up with the keyboard wherever possible, and enters a wrong code before the right one. A
 * frame has no keyboard of its own: keys go through the page to whatever has the focus, so a lost
 * focus shows up as text that is missing.
 */
async function signUpPastWrongCode(phone: Frame, backend: TestBackend, person: Person): Promise<void> {
  const { keyboard } = phone.page();
  await phone.getByRole("tab", { name: "Sign up" }).click();
  await field(phone, "Name").click();
  await keyboard.type(person.name);
  // The order of the values is the Tab order of the fields after the name.
  for (const value of [person.userName, person.email, person.password]) {
    await keyboard.press("Tab");
    await keyboard.type(value);
  }
  for (const name of [/^I accept/, /^I give my/]) await phone.getByRole("checkbox", { name }).click();
  await button(phone, "Continue").click();

  const boxes = field(phone, "Verification code");
  await expect(boxes).toBeFocused();
  const code = await backend.latestCode(person.email);
  // The wrong code must differ from the mailed one: should that be 000000, 111111 is typed
  // instead.
  await keyboard.type(code === "000000" ? "111111" : "000000");
  await answerAlert(phone);
  // The right code is typed straight after the alert, so the focus must have come back to the
  // boxes without a click.
  await expect(boxes).toBeFocused();
  await keyboard.type(code);
  await expectWelcome(phone);
  await closeWelcome(phone);
}

/** Answers whether the page keeps the browser from opening a file that is dropped on it. */
const refusesFiles = (place: Page | Frame) =>
  place.evaluate(() => {
    const dataTransfer = new DataTransfer();
    dataTransfer.items.add(new File(["text"], "notes.txt"));
    const drop = new DragEvent("drop", { dataTransfer, bubbles: true, cancelable: true });
    // dispatchEvent answers false when a listener has prevented the default, hence the negation.
    // That works only because the event is made cancelable, and bubbling lets listeners above the
    // body hear it.
    return !document.body.dispatchEvent(drop);
  });

test("from nothing to two phones side by side that write to each other", async ({ page, backend }) => {
  test.slow();
  const { keyboard } = page;
  const [anna, boris] = [newPerson("Anna"), newPerson("Boris")];
  await page.goto("/");
  const left = await phoneOf(page, "main");
  await signUpPastWrongCode(left, backend, anna);
  // The page and the phone's frame are separate documents and a drop in one does not bubble to the
  // other, so each has to refuse files for itself.
  expect([await refusesFiles(page), await refusesFiles(left)]).toEqual([true, true]);
  await button(page, "Second phone").click();
  const right = await phoneOf(page, "second");
  await signUpPastWrongCode(right, backend, boris);
  await expect(page).toHaveTitle("Zuna · main · second");

  await test.step("they become contacts", async () => {
    await button(left, "Contacts").click();
    await button(left, "Add").click();
    await expect(field(left, "Enter a username…")).toBeFocused();
    await keyboard.type(boris.userName);
    await left.getByTestId(`found-${boris.userName}`).getByRole("button", { name: "Add" }).click();
    await answerAlert(left);
    await keyboard.press("Escape");
    await button(right, "Contacts").click();
    await button(right, "Accept").click();
  });

  await test.step("Enter sends, also while an earlier message is on its way", async () => {
    await button(left, `Boris @${boris.userName}`).click();
    await expect(composer(left)).toBeFocused();
    // Each line break is typed as Enter, so three messages go off in a row with no wait for the
    // first to be sent.
    await keyboard.type("no\nfine\nlunch?\n");
    // The list fixes both the order and the number of rows, so a message lost or sent twice would
    // fail here.
    await expect(rows(left)).toHaveText([/no/, /fine/, /lunch/]);
    await button(right, `Anna @${anna.userName}`).click();
    await expect(rows(right)).toHaveText([/no/, /fine/, /lunch/]);
    await expect(composer(right)).toBeFocused();
  });

  await test.step("the keyboard alone replies", async () => {
    const bubble = rows(right).last().locator("[tabindex='0']", { hasText: "lunch" });
    const isReached = () => bubble.evaluate((element) => element === document.activeElement);
    // Goes back from the composer until the bubble has the focus, five presses at the most.
    // Running out does not fail by itself, but then Enter opens no menu and the next check does.
    for (let tabs = 0; tabs < 5 && !(await isReached()); tabs++) await keyboard.press("Shift+Tab");
    await keyboard.press("Enter");
    const menu = right.getByTestId("message-menu");
    // Measuring waits until the menu has fully faded in.
    await expect(menu).toHaveCSS("opacity", "1");
    const [card, message] = [(await menu.boundingBox())!, (await bubble.boundingBox())!];
    // The free space between menu and message, whichever of them is on top. With the message at
    // 500 and 40 high, and the menu at 300 and 190 high, the two values are -240 and 10, so the
    // gap is 10. If they overlap, both values are negative.
    const gap = Math.max(card.y - message.y - message.height, message.y - card.y - card.height);
    expect(gap).toBeGreaterThanOrEqual(0);
    expect(gap).toBeLessThan(20);

    // Two presses have to end on "Reply", so this depends on the order of the menu's entries.
    await keyboard.press("ArrowDown");
    await keyboard.press("ArrowDown");
    await expect(button(right, "Reply")).toBeFocused();
    await keyboard.press("Enter");
    await keyboard.type("at noon\n");
    await expect(rows(left).last()).toHaveText(/lunch.*at noon/);
  });

  await test.step("Escape cancels an edit, and keeps a draft; Ctrl+Z takes the typing back", async () => {
    await rows(right).last().getByText("at noon").click({ button: "right" });
    await button(right, "Edit").click();
    // Typed without a click, so the edit must have put the cursor behind the existing text.
    await keyboard.type(" sharp");
    await expect(composer(right)).toHaveText("at noon sharp");
    await keyboard.press("Escape");
    await expect(composer(right)).toBeEmpty();
    await keyboard.type("or **later**");
    // No edit is open now, so this Escape must leave the draft alone. The undo then has something
    // to take back, and the redo brings it back for the question mark to complete.
    await keyboard.press("Escape");
    await keyboard.press("Control+z");
    await expect(composer(right)).toBeEmpty();
    await keyboard.press("Control+Shift+z");
    await keyboard.type("?\n");
    await expect(rows(left).last()).toHaveText(/or later\?/);
  });

  await test.step("the mouse selects a message's text", async () => {
    // Aims near the top left corner, where the word's letters are, as the middle of the element
    // might be empty.
    await rows(left)
      .getByText("fine")
      .dblclick({ position: { x: 8, y: 8 } });
    expect(await left.evaluate(() => getSelection()?.toString())).toBe("fine");
  });

  await test.step("the search takes the keyboard, from the menu and from the profile", async () => {
    await button(left, "Chat menu").click();
    await button(left, "Search").click();
    await keyboard.type("lunch");
    await expect(field(left, "Search in chat")).toHaveValue("lunch");
    await keyboard.press("Escape");
    await expect(composer(left)).toBeFocused();

    await left.getByTestId("thread-title").click();
    await expect(composer(left)).toBeHidden();
    await keyboard.press("Escape");
    await expect(composer(left)).toBeFocused();

    await left.getByTestId("thread-title").click();
    await left.getByRole("button", { name: /^Search/ }).click();
    await expect(field(left, "Search in chat")).toBeFocused();
    // Searching from the profile must lead back to the chat that was open, not put a second one on
    // top of it.
    await expect(left.getByTestId("message-list")).toHaveCount(1);
    await keyboard.press("Escape");
  });

  await test.step("while the user works in another window, nothing counts as seen, and a call rings", async () => {
    // A browser that a test drives always says that it has the focus.
    const setFocus = (hasFocus: boolean) =>
      page.evaluate((hasFocus) => void Object.assign(document, { hasFocus: () => hasFocus }), hasFocus);
    const lastTicks = (state: string) => rows(left).last().getByTestId(`ticks-${state}`);
    // Notifications from earlier steps would otherwise get in the way of the lists expected below.
    await dismissNotifications(page);
    await composer(left).click();
    await keyboard.type("hello?");
    // Taken away after the typing and before Enter, so that the message arrives while the window
    // counts as unused. Only the answer of the outer page's document is replaced; the browser
    // still delivers the keys.
    await setFocus(false);
    await keyboard.press("Enter");
    await expectNotifications(page, [{ title: "Anna", body: "hello?" }]);
    await expect(lastTicks("delivered")).toBeVisible();
    // The phone beside the one in use looks for the focus once a second.
    await page.waitForTimeout(2000);
    // The return of the focus alone has to turn the ticks to read and remove the notification,
    // with no click in the chat.
    await setFocus(true);
    await expect(lastTicks("read")).toBeVisible();
    await expectNotifications(page, []);

    await setFocus(false);
    await button(left, "Call").click();
    await button(left, "Voice call").click();
    await expectNotifications(page, [{ title: "Incoming call" }]);
    await button(right, "Decline").click();
    await expectNotifications(page, []);
    await setFocus(true);
  });

  await test.step("the back button goes to the phone in use, and a reload keeps both", async () => {
    await expect(composer(left)).toBeFocused();
    // The left phone was used last, so its chat closes while the one on the right stays open.
    await page.evaluate(() => history.back());
    await expect(rows(left)).toHaveCount(0);
    await expect(composer(right)).toBeVisible();
    await page.reload();
    for (const profile of ["main", "second"]) {
      // The frames are fetched anew, since the reload has replaced them, and get longer because
      // both phones start at once.
      await expect((await phoneOf(page, profile)).getByTestId("chatRow")).toContainText("hello?", {
        timeout: 60_000,
      });
    }
  });
});

test("a phone in its outline has a phone's window, the camera and notifications, and gets the page's link", async ({
  page,
}) => {
  // The link has to be encoded, or its own punctuation would be mixed up with that of the address.
  await page.goto(`/?profile=anna&link=${encodeURIComponent("zuna://user/boris")}`);
  const phone = await phoneOf(page, "anna");
  await expect(field(phone, "Login")).toBeEditable();
  // Runs inside the frame, so the width is the phone's and not that of the 1440 pixel window
  // around it.
  const given = await phone.evaluate(async () => ({
    width: innerWidth,
    camera: (await navigator.mediaDevices.getUserMedia({ video: true })).active,
    notifications: (await navigator.permissions.query({ name: "notifications" })).state,
    loadedWith: performance.getEntriesByType("navigation")[0]?.name,
  }));
  expect(given).toEqual({
    width: 390,
    camera: true,
    notifications: "granted",
    loadedWith: expect.stringContaining("link=zuna"),
  });
  // The frame got the link, while the page's own address has dropped it, so reloading the page
  // does not hand it over again.
  expect(page.url()).not.toContain("link");

  await page.setViewportSize({ width: 420, height: 700 });
  // In a window this small the phone fills all of it. The size is polled because the frame learns
  // of the change a little later.
  await expect.poll(() => phone.evaluate(() => [innerWidth, innerHeight])).toEqual([420, 700]);
});

test("a second tab says that the profile is open, and offers another", async ({ page, context }) => {
  await page.goto("/");
  // The first tab must have the profile open before the second one asks for it.
  await expect(field(await phoneOf(page, "main"), "Login")).toBeEditable();
  // A page of the same context shares its storage, as a second tab of one browser does.
  const other = await context.newPage();
  await other.goto("/");
  await (await phoneOf(other, "main")).getByRole("link", { name: "Open a second profile" }).click();
  await expect(field(await phoneOf(other, "second"), "Login")).toBeEditable();
});
