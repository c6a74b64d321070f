/*
 * Follows one streak between two phones through growth, restyling, hiding, two breaks and two
 * restores, then buys premium. Days pass through an operator's action and not by waiting. The
 * steps form one story on the same two pages: each starts from the screen and the streak that the
 * one before left, so they cannot be reordered or run alone.
 */
import { expect, test } from "./fixture";
import { button } from "./steps/account";
import { twoInChat } from "./steps/media";
import { operate } from "./steps/operator";
import { payInCabinet } from "./steps/payments";
import { chooseInChatMenu, leaveThread, message, sendMessage } from "./steps/thread";

test("a streak grows, changes its look, breaks and is restored; premium is bought", async ({
  page,
  newPhone,
  backend,
}) => {
  test.slow();
  const boriss = await newPhone();
  const { anna, boris } = await twoInChat(page, boriss, backend);
  const letDaysPass = async (days: number) => {
    // One action passes one day, so a longer gap is made of repeated ones.
    for (let day = 0; day < days; day++) await operate(page, backend, anna, "Let a day pass", boris.userName);
  };
  const glyph = (phone = page) => phone.getByTestId("streak-indicator").filter({ visible: true });
  const closeSheet = async () => {
    await page.keyboard.press("Escape");
    await expect(page.getByTestId("streak-stage-track")).toHaveCount(0);
  };

  await test.step("both write on three days", async () => {
    for (const day of [1, 2, 3]) {
      // No day passes before the first messages, so three rounds with two passed days give a
      // streak of 3.
      if (day > 1) await letDaysPass(1);
      await sendMessage(page, `Day ${day}?`);
      await sendMessage(boriss, `Day ${day}!`);
      // Both messages must have arrived before the next day passes, or one could fall on the wrong
      // day.
      await expect(message(boriss, `Day ${day}?`)).toBeVisible();
      await expect(message(page, `Day ${day}!`)).toBeVisible();
    }
    await chooseInChatMenu(page, "Streak");
    await expect(page.getByText("3 days in a row")).toBeVisible();
  });

  await test.step("the style is for both, the hiding for one", async () => {
    // Uses the streak sheet that the step before left open.
    await page.getByTestId("streak-style-fire").click();
    await expect(glyph(boriss)).toHaveCount(1);
    await button(boriss, "Streak").click();
    await boriss.getByRole("switch", { name: "Show streak" }).click();
    await boriss.keyboard.press("Escape");
    await expect(glyph(boriss)).toHaveCount(0);
    await expect(glyph()).toHaveCount(1);
  });

  await test.step("it turns gray, breaks and is restored free", async () => {
    await leaveThread(page);
    await button(page, "Chats").click();
    await page.getByTestId("chatRow").getByLabel("Streak").click();
    // Two days without messages bring the warning, and the third ends the streak.
    await letDaysPass(2);
    await expect(page.getByText(/The streak will end in/)).toBeVisible();
    await letDaysPass(1);
    await expect(page.getByText("Free restores: 1")).toBeVisible();
    await button(page, "Restore").click();
    await expect(page.getByText("Streak restored")).toBeVisible();
    await expect(page.getByText("3 days in a row")).toBeVisible();
    await closeSheet();
  });

  await test.step("it breaks again, and a payment restores it without a further tap", async () => {
    // After the restore, two silent days are enough to break it, with no free restore left.
    await letDaysPass(2);
    await page.getByTestId("chatRow").getByLabel("Streak").click();
    await expect(page.getByText("No free restores left")).toBeVisible();
    await button(page, "Restore").click();
    // Restore is not pressed again after the payment, so the streak has to come back by itself.
    await payInCabinet(button(page, "Go to account page"), "Streak restore");
    await expect(page.getByText("Streak restored")).toBeVisible();
    await expect(page.getByText("3 days in a row")).toBeVisible();
    await closeSheet();
  });

  await test.step("premium shows its date", async () => {
    await button(page, "Settings").click();
    await page.getByRole("button", { name: /^Zuna Premium/ }).click();
    await payInCabinet(button(page, "Get Premium"), "Zuna Premium", "12 months");
    await expect(button(page, "Extend")).toBeVisible();
    await expect(page.getByText(/^Active until .*\d{4}/).last()).toBeVisible();
  });
});
