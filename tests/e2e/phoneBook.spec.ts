/*
 * Runs three phones against one backend to follow phone numbers from address books into contacts.
 * The steps build on each other: signing up with books makes Anna and Boris contacts, Anna then
 * passes Vera and the plumber on as cards in their chat, and finally she switches the sync off.
 * Boris's contact list shows the effect of that last step, so the order cannot be changed.
 */
import { randomInt } from "node:crypto";
import { readFile } from "node:fs/promises";
import type { Page } from "@playwright/test";
import { expect, test } from "./fixture";
import { button, closeWelcome, expectWelcome, newPerson, type Person, submitSignUp } from "./steps/account";
import {
  acceptInvitation,
  answerAlert,
  becomeContacts,
  contactRow,
  openChatWith,
  openContacts,
} from "./steps/contacts";
import {
  answerDisclosure,
  type Book,
  contactBubble,
  handOverBook,
  openPrivacy,
  sendCard,
} from "./steps/people";
import { leaveThread } from "./steps/thread";

test.use({ hasPhoneBook: true });

/**
 * The upper bound is exclusive, so seven digits always follow the prefix: the range runs from
 * +79001000000 to +79009999999.
 */
const newNumber = () => `+7900${randomInt(1_000_000, 10_000_000)}`;

test("two who saved each other become contacts, and pass a third one on", async ({
  page: annas,
  newPhone,
  backend,
}) => {
  test.slow();
  const [boriss, veras] = [await newPhone(), await newPhone()];
  const [anna, boris, vera] = [newPerson("Anna"), newPerson("Boris"), newPerson("Vera")];
  const numbers = { anna: newNumber(), boris: newNumber(), vera: newNumber() };
  const [sister, brother] = [
    { ...anna, name: "Big sister" },
    { ...boris, name: "Little brother" },
  ];

  // The number is set at the backend before the disclosure is answered, so it is known by the time
  // this person's book is handed over. Without a book the disclosure is declined.
  async function join(page: Page, person: Person, phoneNumber: string, book?: Book) {
    await backend.control("user", { userId: await submitSignUp(page, backend, person), phoneNumber });
    await answerDisclosure(page, book ? "Continue" : "Not now");
    if (book) await handOverBook(page, book);
    await expectWelcome(page);
    await closeWelcome(page);
    await openContacts(page);
  }

  await test.step("the books make contacts, under the names that stand in them", async () => {
    // The wait starts before anyone joins, because the request goes out during Anna's sign-up. A
    // timeout of 0 leaves only the test's own limit.
    const upload = annas.waitForRequest("**/api/contacts.importContacts", { timeout: 0 });
    const annasBook = { [brother.name]: numbers.boris, Aunt: numbers.vera, Plumber: "+7 495 123-45-67" };
    await Promise.all([
      join(annas, anna, numbers.anna, annasBook),
      join(boriss, boris, numbers.boris, { [sister.name]: numbers.anna }),
      join(veras, vera, numbers.vera),
    ]);
    // Numbers go out in the order of the book and without their names; "+7 495 123-45-67" is sent
    // as "+74951234567".
    const contacts = [numbers.boris, numbers.vera, "+74951234567"];
    expect((await upload).postDataJSON()).toEqual({ importHash: null, contacts });
    await expect(contactRow(annas, brother)).toBeVisible();
    await expect(contactRow(boriss, sister)).toBeVisible();
    // Anna's book holds Vera's number, but Vera gave no book, so one side alone makes no contact.
    await expect(annas.getByText(`@${vera.userName}`)).toHaveCount(0);
  });

  await test.step("a user's card lets the other invite that user", async () => {
    await becomeContacts(annas, anna, veras, vera);
    await Promise.all([openChatWith(annas, brother), openChatWith(boriss, sister)]);
    await sendCard(annas, "Vera");
    const card = contactBubble(boriss, `@${vera.userName}`);
    await card.getByRole("button", { name: "Send invitation" }).click();
    await answerAlert(boriss, "OK");
    await expect(card).toContainText("Invitation sent");
    await acceptInvitation(veras, boris);
    await expect(card.getByRole("button")).toHaveText(["Call", "Message"]);
  });

  await test.step("a card from the phone book can be saved", async () => {
    await sendCard(annas, "Plumber");
    const save = contactBubble(boriss, "Plumber").getByRole("button", { name: "Add to contacts" });
    const [file] = await Promise.all([boriss.waitForEvent("download"), save.click()]);
    expect(await readFile(await file.path(), "utf8")).toContain(
      "FN:Plumber\r\nTEL;TYPE=CELL:+7 495 123-45-67",
    );
  });

  await test.step("without Anna's book the server no longer tells Boris her number", async () => {
    await Promise.all([leaveThread(annas), leaveThread(boriss)]);
    await openPrivacy(annas);
    await expect(button(annas, "Sync contacts now")).toBeVisible();
    await annas.getByRole("switch", { name: "Contact sync" }).click();
    // The row falls back from "Big sister" to the name that Anna gave herself.
    await expect(contactRow(boriss, anna)).toBeVisible();
  });
});
