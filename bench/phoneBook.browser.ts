// A phone book of 5,000 people: its upload, and the search in the sheet that sends one of them as a card.
import { loadavg } from "node:os";
import type { JSHandle, Page } from "@playwright/test";
import { expect, openHarness, removePhoneBook, test } from "../tests/e2e/fixture";
import type * as Harness from "../tests/e2e/harness/phoneBookBench.harness";
import { closeWelcome, expectWelcome, newPerson, signUp, submitSignUp } from "../tests/e2e/steps/account";
import { becomeContacts, openChatWith } from "../tests/e2e/steps/contacts";
import { chooseInAttachSheet } from "../tests/e2e/steps/media";
import { answerDisclosure, handOverBook } from "../tests/e2e/steps/people";
import { HOLD_LIMIT_MS } from "./messaging/eventLoop";
import { median, report } from "./report";

const ROUNDS = 3;
const NAMES = ["Anna", "Boris", "Clara", "Denis", "Elena"];
/**
 * The index makes every name and number unique, so all 5,000 entries survive as keys. Index 4994
 * gives 4994 % 5 = 4, hence "Elena 4994" with a number ending in 4994; index 7 is padded to 0007.
 */
const BOOK = Object.fromEntries(
  Array.from({ length: 5000 }, (_, index) => [
    `${NAMES[index % NAMES.length]} ${index}`,
    `+7 (900) 123-${String(index).padStart(4, "0")}`,
  ]),
);

type Phone = JSHandle<typeof Harness>;

test.use({ hasPhoneBook: true });

async function measureFirstUpload(page: Page, phone: Phone): Promise<void> {
  // The promise is left pending, since the dialogs that the next steps answer belong to this call.
  // Awaiting it here would block those steps.
  const outcome = phone.evaluate(({ syncPhoneBook }) => syncPhoneBook());
  await answerDisclosure(page, "Continue");
  await page.getByRole("alertdialog").waitFor();
  // The watch begins with the second dialog already up, so the work before the file is handed over
  // stays out of the longest hold.
  const holds = await phone.evaluateHandle(({ watchEventLoop }) => watchEventLoop());
  await handOverBook(page, BOOK);
  expect(await outcome).toBe("synced");
  report({
    what: "book of 5,000: longest hold from the file to the confirmation",
    value: await holds.evaluate((end) => end().longestMs),
    unit: "ms",
    limit: HOLD_LIMIT_MS,
  });
}

async function measureUpload(phone: Phone): Promise<void> {
  const rounds = [];
  for (let round = 0; round < ROUNDS; round++) {
    // Both uploads run back to back inside one call to the page. They meet much the same load, and
    // no trip between test and page is counted.
    const times = await phone.evaluate(async ({ uploadBare, syncPhoneBook }, numbers) => {
      const startedAt = performance.now();
      await uploadBare(numbers);
      const bareEndedAt = performance.now();
      // Throwing rejects the call and fails the test, so the time of an upload that broke off
      // never enters the median.
      if ((await syncPhoneBook()) !== "synced") throw new Error("The upload failed.");
      return { bare: bareEndedAt - startedAt, app: performance.now() - bareEndedAt };
    }, Object.values(BOOK));
    rounds.push(times);
  }
  const floor = median(rounds.map(({ bare }) => bare));
  report({ what: "book of 5,000: bare parsing and bare requests", value: floor, unit: "ms" });
  const value = median(rounds.map(({ app }) => app));
  // The limit moves with the machine: a bare median of 400 ms allows 800 ms for the app.
  report({ what: "book of 5,000: read and uploaded", value, unit: "ms", limit: Math.round(2 * floor) });
}

/** The time runs from the key to the end of the first frame that shows other people. */
async function measureSearch(page: Page): Promise<void> {
  await chooseInAttachSheet(page, "Contact");
  const list = page.getByTestId("contactPickList");
  await list.getByText("Anna 0", { exact: true }).waitFor();
  await page.getByRole("textbox", { name: "Search", exact: true }).click();
  const times: number[] = [];
  // The keys are typed one by one, and each gets a watch of its own. Together they match only
  // "Elena 4994", which the count of one button confirms at the end.
  for (const key of "ena 4994") {
    const watch = await list.evaluateHandle((list) => {
      const before = list.textContent;
      const ms = new Promise<number>((painted) => {
        // Looks again frame by frame until the list's text differs from the text before the key,
        // or a second has passed. The timeout set inside the frame callback runs after that
        // frame's work, so painting is included. An unchanged list gives NaN, which is filtered
        // out later.
        const look = (pressedAt: number) => () => {
          if (list.textContent === before && performance.now() - pressedAt < 1000)
            requestAnimationFrame(look(pressedAt));
          else
            setTimeout(() =>
              painted(list.textContent === before ? Number.NaN : performance.now() - pressedAt),
            );
        };
        // The event's timeStamp is on the same clock as performance.now(), so any wait before the
        // handler ran is counted too.
        addEventListener("keydown", ({ timeStamp }) => requestAnimationFrame(look(timeStamp)), {
          once: true,
          capture: true,
        });
      });
      // The promise is wrapped in an object because a bare one would be awaited here, before the
      // key that settles it has been pressed.
      return { ms };
    });
    await page.keyboard.type(key);
    times.push(await watch.evaluate(({ ms }) => ms));
  }
  await expect(list.getByRole("button")).toHaveCount(1);
  // A key that leaves the same people in sight has no result to wait for.
  const shown = times.filter(Number.isFinite);
  report({
    what: "contact sheet over 5,000: a keystroke's result, median",
    value: median(shown),
    unit: "ms",
    limit: 50,
  });
  report({
    what: "contact sheet over 5,000: a keystroke's result, slowest",
    value: Math.max(...shown),
    unit: "ms",
    limit: 50,
  });
}

test("a large phone book", async ({ page, newPhone, backend }) => {
  const [anna, vera, veras] = [newPerson("Anna"), newPerson("Vera"), await newPhone()];
  const phone = await openHarness<typeof Harness>(page, "phoneBookBench");
  await submitSignUp(page, backend, anna);
  // The upload is declined during sign-up, so that the first one happens later, under measurement.
  await answerDisclosure(page, "Not now");
  await expectWelcome(page);
  await closeWelcome(page);
  await removePhoneBook(veras.context());
  await signUp(veras, backend, vera);
  await becomeContacts(page, anna, veras, vera);
  await veras.close();
  await openChatWith(page, vera);

  // This has to come first: it answers the disclosure and hands over the file, and the later
  // rounds have no step that would answer a dialog.
  await measureFirstUpload(page, phone);
  await measureUpload(phone);
  await measureSearch(page);
  report({ what: "load of the machine in the last minute", value: loadavg()[0] ?? 0, unit: "" });
});
