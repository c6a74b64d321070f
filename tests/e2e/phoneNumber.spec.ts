/*
 * Confirms a phone number for a signed-in user twice, first with a code by SMS and then with a
 * paid call, while the other side of the chat keeps writing. The second step starts from the
 * number that the first one left behind. The messages sent during both are looked for only at the
 * end, once the chat is open again, and a reload then shows that both directions still work.
 */
import { expect, test } from "./fixture";
import { button, field } from "./steps/account";
import { openChatWith } from "./steps/contacts";
import { twoInChat } from "./steps/media";
import { operate } from "./steps/operator";
import { payInCabinet } from "./steps/payments";
import { leaveThread, message, sendMessage } from "./steps/thread";

test("a number is confirmed by SMS and changed by a paid call, and messages go on", async ({
  page,
  newPhone,
  backend,
}) => {
  test.slow();
  const boriss = await newPhone();
  const { anna, boris } = await twoInChat(page, boriss, backend);
  const row = (name: RegExp) => page.getByRole("button", { name });
  await leaveThread(page);
  await button(page, "Settings").click();
  await button(page, "Edit profile").click();

  await test.step("by SMS, after one wrong code", async () => {
    await row(/^Add number/).click();
    // The country offered at first may be either of these, so the test accepts both and then picks
    // Russia itself.
    await row(/^(United States|Russia)$/).click();
    await page.getByPlaceholder("Search").last().fill("russ");
    await button(page, "Russia").last().click();
    await expect(field(page, "Phone number")).toBeFocused();
    await page.keyboard.type("9261234567");
    // The cursor goes behind the 9, removes the 2 and types a 1, which turns 9261234567 into
    // 9161234567. An edit in the middle shows that formatting does not move the cursor. The keys
    // go to whatever has the focus, hence the check before them.
    for (const key of ["Home", "ArrowRight", "Delete", "1"]) await page.keyboard.press(key);
    await button(page, "Next").click();
    await row(/^Code by SMS free/).click();
    await expect(page.getByText("Code sent to +7 (916) 123-45-67")).toBeVisible();
    const code = await backend.latestCode("+79161234567");
    // The wrong code must differ from the real one even if that happens to be 000000.
    await field(page, "Verification code").fill(code === "000000" ? "111111" : "000000");
    await expect(page.getByText("Attempts left: 4")).toBeVisible();
    // Boris writes while the right code is being confirmed, so his message falls into the change
    // itself.
    await Promise.all([field(page, "Verification code").fill(code), sendMessage(boriss, "During the first")]);
    await expect(page.getByText("phone verified")).toBeVisible();
  });

  await test.step("by a call on the paid tier, to a number that is typed with its calling code", async () => {
    await row(/^Change number/).click();
    // Typed key by key over a field set to Russia; the leading +49 has to switch the country to
    // Germany.
    await field(page, "Phone number").pressSequentially("+4915123456789");
    await expect(button(page, "Germany")).toBeVisible();
    await button(page, "Next").click();
    await row(/^Call requires payment/).click();
    await payInCabinet(button(page, "Go to account page"), "Phone number verification");
    await expect(page.getByText("Waiting for your call…")).toBeVisible();
    await operate(page, backend, anna, "Place the awaited call");
    await sendMessage(boriss, "During the second");
    await expect(page.getByText("+4915123456789")).toBeVisible();
    await expect(button(page, "Cancel")).toHaveCount(0);
  });

  await test.step("no message is lost, and they still arrive after a reload", async () => {
    await button(page, "Back").click();
    await openChatWith(page, boris);
    await sendMessage(boriss, "Afterwards");
    for (const text of ["During the first", "During the second", "Afterwards"]) {
      await expect(message(page, text)).toBeVisible();
    }
    await page.reload();
    await openChatWith(page, boris);
    await Promise.all([sendMessage(boriss, "Still there?"), sendMessage(page, "New number")]);
    await expect(message(page, "Still there?")).toBeVisible();
    await expect(message(boriss, "New number")).toBeVisible();
  });
});
