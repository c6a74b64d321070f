/*
 * Follows one account's backup through three phones. The first fills a long chat, sets a PIN and
 * backs up; the second is killed in the middle of its restore and completes it by the PIN after a
 * restart; the third restores in another browser by the recovery key. The steps depend on their
 * order and share two variables: the browser, which is replaced after the kill, and the recovery
 * key, which the first step reads from the screen.
 */
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { BrowserContext, Page } from "@playwright/test";
import { expect, openHarness, removePhoneBook, test } from "./fixture";
import type * as FullPhone from "./harness/fullPhone.harness";
import { button, field, newPerson, signUp } from "./steps/account";
import { moveAccountTo } from "./steps/devices";
import { storedFiles } from "./steps/phoneFiles";
import { backUpNow, openBackup, PIN, setPin, showRecoveryKey } from "./steps/security";
import { searchInChat } from "./steps/thread";

/** There are enough of them for the browser to be killed while they are imported. */
const MESSAGES = 4000;
/**
 * For the waits that last as long as an import.
 */
const SLOW = { timeout: 120_000 };

async function restoreWithPin(phone: Page, pin: string): Promise<void> {
  const cells = field(phone, "Enter Zuna PIN");
  // After a wrong PIN the field may still be open, and then there is no need to press Restore
  // again.
  if (!(await cells.isVisible())) await button(phone, "Restore").click();
  await cells.fill(pin);
}

async function expectWholeHistory(phone: Page): Promise<void> {
  await expect(phone.getByText("History restored")).toBeVisible(SLOW);
  // The PIN sheet has such a button too, and takes a moment to fade.
  await expect(button(phone, "Done")).toHaveCount(1);
  await button(phone, "Done").click();
  await phone.getByText("Archive", { exact: true }).click();
  // The first was imported before the kill and again after it; the other only after it.
  await searchInChat(phone, "777");
  for (const number of [777, MESSAGES - 1]) {
    await field(phone, "Search in chat").fill(String(number));
    await expect(
      phone
        .getByTestId("highlighted-row")
        .filter({ hasText: `№${number}.` })
        .first(),
    ).toBeInViewport();
    // A single hit for each number also shows that the message imported twice is not in the chat
    // twice.
    await expect(phone.getByText("1 of 1", { exact: true })).toBeVisible();
  }
}

async function kill(browser: BrowserContext): Promise<void> {
  const session = await browser.browser()!.newBrowserCDPSession();
  const { processInfo } = await session.send("SystemInfo.getProcessInfo");
  // Starts to wait before the kill, or the event could pass unnoticed.
  const closed = browser.waitForEvent("close");
  // A process cannot catch SIGKILL, so the browser gets no chance to finish its writes or tidy its
  // files.
  process.kill(processInfo.find(({ type }) => type === "browser")!.id, "SIGKILL");
  await closed;
}

async function archiveFilesOf(page: Page, profile: string): Promise<string[]> {
  const paths = (await storedFiles(page)).map(({ path }) => path);
  // Keeps what a restore works on: paths in this profile's Caches that contain "backup-" or lie in
  // a folder whose name ends in "unfinished". Files of other profiles in the same browser are left
  // out.
  return paths.filter((path) => path.startsWith(`/${profile}/Caches/`) && /backup-|unfinished\//.test(path));
}

test("a backup reaches the next phone by the PIN, through a crash, and a third by the recovery key", async ({
  playwright,
  launchOptions,
  backend,
}) => {
  // Several waits below may take two minutes each, so the whole test gets ten.
  test.setTimeout(600_000);
  const anna = newPerson("Anna");
  // The profiles of one browser share the cloud key, as the phones of one platform account do.
  const folder = mkdtempSync(join(tmpdir(), "zuna-browser-"));
  // On disk, as a user's are: in a private window a restore takes many times longer.
  async function launch(folder: string) {
    const context = await playwright.chromium.launchPersistentContext(folder, launchOptions);
    await removePhoneBook(context);
    return context;
  }
  // Not a constant, because the kill ends this browser and a later step launches another on the
  // same folder. The cleanup at the end closes whichever is current.
  let browser = await launch(folder);
  const otherBrowser = await launch("");
  let recoveryKey = "";

  try {
    await test.step("the first phone sets a PIN and backs up", async () => {
      const first = await browser.newPage();
      await signUp(first, backend, anna);
      // The restarts below would make automatic backups.
      await openBackup(first);
      await first.getByRole("switch", { name: "Automatically once a day" }).click();
      // The harness writes the 4000 messages in one call instead of sending them one by one. The
      // app itself is opened again afterwards.
      const harness = await openHarness<typeof FullPhone>(first, "fullPhone");
      await first.getByTestId("tabBar").waitFor();
      const history = { conversations: 1, longChat: { title: "Archive", messages: MESSAGES } };
      await harness.evaluate(({ fillHistory }, size) => fillHistory(size), history);
      await first.goto("/");

      await setPin(first);
      await backUpNow(first);
      recoveryKey = await showRecoveryKey(first);
      await expect(first.getByText("only the recovery key will open the backup")).toBeVisible();
    });

    await test.step("the second is killed while it restores", async () => {
      const second = await browser.newPage();
      await second.goto("/?profile=second");
      await moveAccountTo(second, anna);
      // The PIN that has just confirmed this phone is not asked for again.
      await button(second, "Restore").click();
      // Matches a progress of four digits, such as "1 234 of", so at least a thousand messages
      // have been moved when the kill comes.
      await second.waitForFunction(() =>
        /Moving history: \d\s\d{3} of/.test(document.body.textContent ?? ""),
      );
      await kill(browser);
    });

    await test.step("after the restart nothing is left in the clear, and the restore runs whole", async () => {
      browser = await launch(folder);
      const second = await browser.newPage();
      // This address has the app's origin but does not start the app, so the files left by the
      // kill can be seen before the app removes them.
      await second.goto("/api/health");
      expect(await archiveFilesOf(second, "second")).toContainEqual(expect.stringMatching(/\.jsonl$/));

      await second.goto("/?profile=second");
      await expect(second.getByText("Backup found")).toBeVisible(SLOW);
      // By the time the app offers the backup, the leftovers just seen must be gone.
      expect(await archiveFilesOf(second, "second")).toEqual([]);
      // A look at the other way costs nothing.
      for (const name of ["Enter recovery key", "Back"]) await button(second, name).click();
      await restoreWithPin(second, "1357");
      await expect(second.getByText("Wrong Zuna PIN.", { exact: true }).last()).toBeVisible();
      await restoreWithPin(second, PIN);
      await expectWholeHistory(second);
      expect(await archiveFilesOf(second, "second")).toEqual([]);
    });

    await test.step("a third phone, without the cloud key, restores by the recovery key", async () => {
      const third = await otherBrowser.newPage();
      await moveAccountTo(third, anna);
      await field(third, "Recovery key").fill("0".repeat(64));
      await button(third, "Restore").click();
      await expect(third.getByText("This key doesn’t match this backup")).toBeVisible();
      // Typed in lower case, the key has to work as well as in the form the first phone showed.
      await field(third, "Recovery key").fill(recoveryKey.toLowerCase());
      await button(third, "Restore").click();
      await expectWholeHistory(third);
    });
  } finally {
    // The browsers are closed first, since a running one still uses its folder. The retries are
    // for files that stay busy a little longer.
    await Promise.all([browser.close(), otherBrowser.close()]);
    rmSync(folder, { recursive: true, force: true, maxRetries: 5 });
  }
});
