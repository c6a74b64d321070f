/*
 * Follows moderation from both ends: a reported message through veil, block, removal and
 * unblocking, and an operator's notice from arrival to being read. The steps of the first test
 * build on each other, since the content of the second report supplies the ids for the moderation
 * command. Screens are checked together with what the backend received and what the phones still
 * store.
 */
import { expect, test } from "./fixture";
import { button, closeWelcome, expectWelcome, newPerson, submitSignUp } from "./steps/account";
import { answerAlert } from "./steps/contacts";
import { chatRow, openChats } from "./steps/groups";
import { aPhoto, sendFromGallery, shownPictures, twoInChat } from "./steps/media";
import { operate } from "./steps/operator";
import { openPrivacy, reportMessage } from "./steps/people";
import { mediaOnPhone } from "./steps/phoneFiles";
import { editMessage, leaveThread, message, sendMessage } from "./steps/thread";

test("abuse is reported, veiled, blocked and hidden", async ({ page: annas, newPhone, backend }) => {
  test.slow();
  const boriss = await newPhone();
  const { boris } = await twoInChat(annas, boriss, backend);
  const insult = "You are a turnip";
  const veils = annas.getByText("You reported this message");
  await sendMessage(boriss, "Hello");
  await expect(message(annas, "Hello")).toBeVisible();
  await editMessage(boriss, "Hello", insult);
  await sendFromGallery(boriss, [aPhoto("turnip.jpg")]);
  await expect(shownPictures(annas)).toHaveCount(1);

  await test.step("an edited text and a photo are reported, and the sender is blocked", async () => {
    await reportMessage(message(annas, insult).getByText(insult), "Insults or bullying");
    await button(annas, "Not now").click();
    await reportMessage(annas.getByTestId("media-box"), "Spam");
    await expect(annas.getByText("Block Boris?")).toBeVisible();
    await button(annas, "Block").click();
    await expect(annas.getByText("Block Boris?")).toBeHidden();
  });

  // Takes the two newest reports, oldest first, which matches the order in which the text and the
  // photo were reported.
  const [aboutText, aboutPhoto] = (await backend.reports()).slice(-2).map(({ peer }) => peer);
  // Stops the test with a clear message, and narrows the type so that messages and conversationId
  // can be read below.
  if (aboutPhoto?.type !== "inputReportMessages") throw new Error("The messages were not reported.");
  const text = { text: insult, verdict: "genuine", franking: { edit: {} } };
  expect(aboutText).toMatchObject({ messages: [{ ...text, selected: true }] });
  // The photo's report carries the text before it as context, marked as not selected.
  expect(aboutPhoto.messages).toMatchObject([
    { ...text, selected: false },
    { mediaKind: "photo", selected: true, verdict: "genuine" },
  ]);

  await test.step("the veils lift until the chat is left", async () => {
    await expect(veils).toHaveCount(2);
    await expect(message(annas, insult)).toHaveCount(0);
    await expect(shownPictures(annas)).toHaveCount(0);
    await annas.getByRole("link", { name: "Show" }).click();
    await button(annas, "Show").click();
    await expect(message(annas, insult)).toBeVisible();
    await expect(shownPictures(annas)).toHaveCount(1);

    await leaveThread(annas);
    await openChats(annas);
    await chatRow(annas, "Boris").click();
    // Lifting a veil lasts only for the visit: coming back to the chat shows both again.
    await expect(veils).toHaveCount(2);
  });

  await test.step("what a moderator hides turns into its notice on both sides", async () => {
    const { conversationId, messages } = aboutPhoto;
    // The attachment is itself a JSON string, an array whose fourth entry is used as the blob id.
    const blobId = JSON.parse(messages[1]!.franking!.attachment!)[3];
    await backend.control("moderate", {
      conversationId,
      messages: [messages[0]],
      notice: "rules",
      blobIds: [blobId],
    });
    for (const page of [annas, boriss]) {
      await expect(message(page, "Message unavailable: violates Zuna rules")).toBeVisible();
      // The notice alone is not enough: the picture's file has to disappear from the storage of
      // sender and receiver.
      await expect.poll(() => mediaOnPhone(page)).toEqual([]);
    }
  });

  await test.step("the sender is found in the list and unblocked", async () => {
    await leaveThread(annas);
    await openPrivacy(annas);
    await annas.getByRole("button", { name: /^Blocked/ }).click();
    await expect(button(annas, `Boris @${boris.userName}`)).toBeVisible();
    // The second half of a double press lands on the question's backdrop, and must not dismiss it.
    await button(annas, "Unblock").dblclick();
    await answerAlert(annas, "Unblock");
    await expect(annas.getByText("Nobody is blocked")).toBeVisible();
  });
});

test("a signed notice stands unread in the chat list until it is read", async ({ page, backend }) => {
  const anna = newPerson("Anna");
  const userId = await submitSignUp(page, backend, anna);
  await expectWelcome(page);
  await closeWelcome(page);
  await openChats(page);
  const row = page.getByTestId("serviceRow");

  await backend.control("service", {
    userId,
    kind: "event",
    summary: "New sign-in",
    body: "It was in Berlin",
  });
  await operate(page, backend, anna, "Send a notice", "We are **moving**");
  // The 2 is the unread count, which follows the preview without a space: one for the sign-in
  // event, one for the operator's notice. The preview drops the asterisks, while the open thread
  // shows the word in bold.
  await expect(row).toHaveText(/We are moving2$/);

  await row.click();
  await expect(page.getByText("It was in Berlin")).toBeVisible();
  await expect(page.getByTestId("message-list").getByText("moving", { exact: true })).toHaveCSS(
    "font-weight",
    "700",
  );
  await leaveThread(page);
  await expect(row).toHaveText(/We are moving$/);
  // The reload shows that having been read is remembered and not just held by the open page.
  await page.reload();
  await expect(row).toHaveText(/We are moving$/);
});
