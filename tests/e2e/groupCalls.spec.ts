/*
 * Plays group calls with a separate browser context for each person and checks what each screen
 * shows. The first test is one long call whose steps build on each other: who is in it, who is
 * muted and which layout is showing carry over to the next step. The second follows a ring to a
 * phone whose app is closed, and moves the backend's clock instead of waiting.
 */
import type { Page } from "@playwright/test";
import { expect, test } from "./fixture";
import { button } from "./steps/account";
import { expectVoices } from "./steps/calls";
import { answerAlert, meet } from "./steps/contacts";
import { gatherGroup, joinFromBar, ringMembers } from "./steps/groupCalls";
import { createGroup } from "./steps/groups";
import { leaveThread } from "./steps/thread";

// Several phones draw at once here, which a busy machine manages better with fewer pixels.
test.use({ deviceScaleFactor: 1, reducedMotion: "reduce" });
test.setTimeout(480_000);
// Tests of one worker share a backend, so a shifted clock has to be set back even when a test
// fails.
test.afterEach(({ backend }) => backend.shiftClock(0));

/**
 * Also waits for a digit after the dot, so a head count alone does not pass. The plural fits two
 * people or more; a lone caller is matched separately as "1 participant".
 */
const expectHeadCount = (page: Page, count: number) =>
  expect(page.getByText(new RegExp(`^${count} participants · \\d`))).toBeVisible({ timeout: 30_000 });

/** The header and the controls of the call lie over its edges. */
const expectInSight = (page: Page, name: string) =>
  page.getByTestId("group-call").getByText(name, { exact: true }).click({ trial: true });

test("four people meet in a group call", async ({ newPhone, backend }) => {
  const { people, phones } = await gatherGroup(newPhone, backend, "Hikers");
  const { anna, boris, vera, gleb } = phones;

  await test.step("two are rung, the fourth joins from the bar, and each hears the three others", async () => {
    await ringMembers(anna, ["Boris", "Vera"]);
    for (const rung of [boris, vera]) {
      await expect(rung.getByText("Anna is calling")).toBeVisible();
      await button(rung, "Join").last().click();
    }
    await expect(gleb.getByText("Audio call · 3 participants")).toBeVisible();
    // Checked once the bar is visible: Gleb then knows of the call, so the missing ring means that
    // he was not called.
    await expect(gleb.getByText("Anna is calling")).toBeHidden();
    await joinFromBar(gleb);
    // Each phone waits for the full count of 4 before it listens for the 3 other voices.
    await Promise.all(
      Object.values(phones).map((phone) => expectHeadCount(phone, 4).then(() => expectVoices(phone, 3))),
    );
  });

  await test.step("the moderator mutes one", async () => {
    // Anna and Gleb switch off their own microphones and Vera is muted next, so Boris is the one
    // voice left for the following step.
    for (const phone of [anna, gleb]) await button(phone, "Microphone").click();
    await button(anna, "Participants").click();
    await anna
      .getByTestId("member-row")
      .filter({ hasText: "Vera" })
      .getByRole("button", { name: "Mute" })
      .click();
    await expect(vera.getByText("A moderator muted your microphone")).toBeVisible();
    // Boris alone still has a live microphone, so one Mute button remains.
    await expect(button(anna, "Mute")).toHaveCount(1);
    await anna.keyboard.press("Escape");
  });

  await test.step("the one voice that is left is marked in all three layouts", async () => {
    await expect(boris.getByText("You are speaking")).toBeVisible();
    // The button names the current layout and a tap moves on to the next, so this list has to
    // follow the app's own order.
    for (const layout of ["Grid", "Stage", "List"]) {
      await expect(anna.getByText("Boris is speaking")).toBeVisible();
      await expect(anna.getByTestId("speaking-tile")).toHaveText([/Boris/]);
      // The names are checked with the phone on its side, where height is scarcest, and the
      // upright size returns before the layout is changed.
      await anna.setViewportSize({ width: 740, height: 360 });
      for (const name of ["You", "Boris", "Vera", "Gleb"]) await expectInSight(anna, name);
      await anna.setViewportSize({ width: 390, height: 844 });
      await button(anna, `View: ${layout}. Tap to change`).click();
    }
  });

  await test.step("one leaves, and is invited back during another call", async () => {
    await button(vera, "End call").click();
    await expectHeadCount(anna, 3);
    await leaveThread(vera);
    await createGroup(vera, "Family", [people.anna]);
    // Vera is now in a call of another group, so the invitation has to offer her a switch. The
    // count of 4 on her screen shows that she arrived in the first call.
    await button(vera, "Call").click();
    await button(vera, "Start quietly").click();
    await expect(vera.getByText("1 participant", { exact: true })).toBeVisible();

    await button(anna, "Participants").click();
    await button(anna, "Invite").click();
    await button(anna, "Vera").click();
    await button(anna, "Call").last().click();
    await expect(vera.getByText("Invited to “Hikers”")).toBeVisible();
    await button(vera, "Switch").click();
    await expectHeadCount(vera, 4);
  });

  await test.step("the end for all leaves a bubble with the duration and the head count", async () => {
    await button(anna, "End call").click();
    await answerAlert(anna, "End for everyone");
    await expect(boris.getByText("Call ended", { exact: true })).toBeVisible();
    for (const phone of Object.values(phones)) await expect(button(phone, "End call")).toBeHidden();
    for (const phone of [anna, gleb]) {
      await expect(phone.getByText("Audio call ended")).toBeVisible();
      // The bubble gives 4 participants, and its duration may be in seconds or minutes, depending
      // on how long the steps took.
      await expect(phone.getByText(/^\d+ (s|min) · 4 participants$/)).toBeVisible();
      await expect(phone.getByTestId("groupCallBar")).toBeHidden();
    }
  });
});

test("a second ring outlasts the end of the first, which the app learns of as it opens, and the back key", async ({
  page,
  newPhone,
  backend,
}) => {
  const closed = await newPhone();
  const { boris } = await meet(page, closed, backend);
  // Read while the page is still open; the reopened app is sent to the same address.
  const address = closed.url();
  await createGroup(page, "Hikers", [boris]);
  // Only the page is closed. Its context keeps the storage, so the page opened from it later is
  // the same person's phone.
  await closed.close();

  await button(page, "Call").click();
  await button(page, "Call everyone (1)").click();
  await expect(page.getByText("1 participant", { exact: true })).toBeVisible();
  // Lets the first ring run out without a real wait of 61 seconds.
  await backend.shiftClock(61_000);
  // The sheet shows what was true when it opened.
  await expect(async () => {
    await page.keyboard.press("Escape");
    await button(page, "Participants").click();
    await expect(page.getByText("no answer")).toBeVisible({ timeout: 2000 });
  }).toPass();
  await button(page, "Invite").click();
  await button(page, "Boris").click();
  await button(page, "Call").last().click();

  // The app takes the place of the tab's empty page, so the back key has no other page to go to.
  const phone = await closed.context().newPage();
  await phone.evaluate((url) => location.replace(url), address);
  // The ring may cover the tabs before they can be seen.
  await expect(phone.getByText("Anna is calling")).toBeVisible({ timeout: 60_000 });
  // Neither Escape nor going back may dismiss the ring: the Join button has to be there
  // afterwards.
  await phone.keyboard.press("Escape");
  await phone.evaluate(() => history.back());
  await button(phone, "Join").last().click();
  await expectHeadCount(page, 2);
});
