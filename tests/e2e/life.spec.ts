/*
 * Plays one long story on three phones: Anna's first, Boris's, and the one Anna moves to. Each
 * step builds on what the earlier ones left in the chat, the group and the browser, so the order
 * of the steps matters. The messages sent at the start are what is reported, forwarded, restored
 * and opened later, and one catchword runs through texts, names and file contents. At the end that
 * catchword, with a few other secrets, is searched for in the browser's storage, first while the
 * account is there and then after the wipe.
 */
import { writeFile } from "node:fs/promises";
import type { Page } from "@playwright/test";
import { test } from "./fixture";
import { button, expectSignedIn, field, newPerson, openProfile, signUp } from "./steps/account";
import { callByVoice, expectCallOver, expectTalking, hangUp, watchConnections } from "./steps/calls";
import { answerAlert, becomeContacts, openChatWith } from "./steps/contacts";
import { moveAccountTo } from "./steps/devices";
import { CATCHWORD, forwardableKinds, type Kind, OTHER_KINDS, rowOf, TEXT } from "./steps/everyKind";
import { chatRow, createGroup, forwardToGroup, openChats } from "./steps/groups";
import { aPhoto, aVideo, lineOf, sendFile, sendFromGallery } from "./steps/media";
import { pressNotification, shownNotifications, visibilityOf } from "./steps/notifications";
import { reportMessage } from "./steps/people";
import { expect, liveBar, shareLive, watchPositioning } from "./steps/places";
import { openBackup, setPin, showRecoveryKey } from "./steps/security";
import { leftOverAfterWipe, storedInBrowser } from "./steps/storageAudit";
import {
  chooseInMessageMenu,
  leaveThread,
  message,
  pinForAll,
  pinnedBar,
  scrollBackTo,
  searchInChat,
  sendMessage,
} from "./steps/thread";

// Without a graphics card, every pixel of a map or a call costs processor time.
test.use({ deviceScaleFactor: 1, reducedMotion: "reduce", trace: "off" });
test.setTimeout(900_000);

/** At this pace the file would take longer than the test may. */
const SLOW_LINE_BYTES_PER_SECOND = 30_000;
/**
 * 30,000,000 bytes at 30,000 a second take 1000 seconds, while the test may last 900, so the
 * upload is still under way when the wipe has to stop it.
 */
const LARGE_FILE_BYTES = 30_000_000;

/** From the main tabs. */
async function openGroup(page: Page): Promise<void> {
  await openChats(page);
  await chatRow(page, "Hikers").click();
}

/** From the newest to the oldest. */
async function expectShown(page: Page, kinds: readonly Kind[], andOpened = false): Promise<void> {
  // Walking backwards lets each scroll go on upwards from the row before it. The copy made by
  // toReversed leaves the shared list in its order. A kind without an open function is merely
  // scrolled to.
  for (const kind of kinds.toReversed()) {
    await test.step(kind.name, async () => {
      await scrollBackTo(rowOf(page, kind));
      if (andOpened) await kind.open?.(rowOf(page, kind));
    });
  }
}

test("an account lives from its sign-up over a new phone to a wipe that leaves nothing", async ({
  page: first,
  newPhone,
  backend,
}, testInfo) => {
  const [anna, boris] = [newPerson("Anna"), newPerson("Boris")];
  const [boriss, second] = [await newPhone(), await newPhone()];
  // The watches are placed before anyone signs up, so they are there when the later steps call or
  // ask for a position.
  for (const page of [first, boriss, second]) await watchConnections(page);
  const positionWatches = await watchPositioning(second);
  const visibility = visibilityOf(second);

  const forwardable = forwardableKinds(await aVideo(boriss, { seconds: 2 }), boris.name);
  const kinds = [...OTHER_KINDS, ...forwardable];
  // The insult carries the catchword too, so that the reported answer is covered by the audit at
  // the end.
  const insult = `Eat your ${CATCHWORD}`;

  await test.step("Anna signs up, and finds Boris", async () => {
    await Promise.all([signUp(first, backend, anna), signUp(boriss, backend, boris)]);
    await becomeContacts(first, anna, boriss, boris);
    await createGroup(first, "Hikers", [boris]);
    await leaveThread(first);
    await Promise.all([openChatWith(first, boris), openChatWith(boriss, anna)]);
  });

  // Waiting for each message to reach Boris before sending the next fixes their order, which the
  // list in the report below depends on.
  for (const kind of kinds) {
    await test.step(`she sends him a message: ${kind.name}`, async () => {
      await kind.send(first);
      await expect(rowOf(boriss, kind)).toBeVisible();
    });
  }

  await test.step("he reports them, and the server finds them genuine", async () => {
    await reportMessage(boriss.getByTestId("sticker"), "Spam");
    await button(boriss, "Not now").click();
    const evidence = (await backend.reports()).at(-1)?.peer;
    // The words stand in the order of sending, and toMatchObject wants an array of the same
    // length, so a missing, extra or swapped message fails. A text has no media kind: "text photo"
    // becomes null, then "photo".
    const sent =
      "text photo photo live_location text photo video file audio voice videoNote contact location sticker";
    const messages = sent
      .split(" ")
      .map((kind) => ({ mediaKind: kind === "text" ? null : kind, verdict: "genuine" }));
    expect(evidence).toMatchObject({ messages });
  });

  await test.step("she reports his answer", async () => {
    await sendMessage(boriss, insult);
    await reportMessage(message(first, insult).getByText(insult), "Insults or bullying");
    await button(first, "Not now").click();
    await expect(first.getByText("You reported this message")).toBeVisible();
  });

  await test.step("she finds her text by search, and pins it", async () => {
    await searchInChat(first, "hut");
    await expect(first.getByText("1 of 1", { exact: true })).toBeVisible();
    await expect(message(first, TEXT)).toBeInViewport();
    await button(first, "Back").click();
    await pinForAll(first, TEXT);
    await expect(pinnedBar(boriss, TEXT)).toBeVisible();
  });

  await test.step("she forwards one of each kind to their group", async () => {
    await chooseInMessageMenu(first, TEXT, "Forward");
    // The message whose menu was used is taken along already, so the loop ticks the others, from
    // the second kind on.
    for (const { mark } of forwardable.slice(1)) {
      const row = first.getByRole("checkbox").filter({ has: mark(first) });
      await row.click();
      await expect(row).toBeChecked();
    }
    await button(first, "Forward").click();
    await forwardToGroup(first, "Hikers");
  });

  await test.step("she calls him, and then the group", async () => {
    await callByVoice(first);
    await button(boriss, "Accept").click();
    await expectTalking(first, boriss);
    await hangUp(first);
    await expectCallOver(first, boriss);

    await leaveThread(first);
    await openGroup(first);
    await button(first, "Call").first().click();
    await button(first, "Start quietly").click();
    await expect(first.getByText("1 participant", { exact: true })).toBeVisible();
    await button(first, "End call").click();
    // Ending the call for everyone leaves the line "Audio call ended" in the group, which the new
    // phone must show again after the restore.
    await answerAlert(first, "End for everyone");
    await expect(first.getByText("Audio call ended")).toBeVisible();
    await leaveThread(first);
  });

  await test.step("she backs up, and restores on a new phone", async () => {
    await setPin(first);
    // With the PIN the first backup runs by itself.
    await openBackup(first);
    // The key is read while the first phone still holds the account; the new phone needs it after
    // that page is closed.
    const recoveryKey = await showRecoveryKey(first);
    await moveAccountTo(second, anna);
    await expect(first.getByText(/^You signed in to Zuna on another phone/)).toBeVisible();
    // With the old phone gone, the new one cannot get its history from that page any more.
    await first.close();
    await field(second, "Recovery key").fill(recoveryKey);
    await button(second, "Restore").click();
    await expect(second.getByText("History restored")).toBeVisible();
    await button(second, "Done").click();
    await expectSignedIn(second);
  });

  await test.step("there the group shows the call and all that she forwarded", async () => {
    await openGroup(second);
    await expect(second.getByText("Audio call ended")).toBeVisible();
    await expectShown(second, forwardable);
    await leaveThread(second);
  });

  await test.step("and every message of the chat shows, and its media open", async () => {
    await openChatWith(second, boris);
    await expect(pinnedBar(second, TEXT)).toBeVisible();
    await expect(second.getByText("You reported this message")).toBeVisible();
    // With true the rows are also opened, which shows that the media themselves came back and not
    // just their rows.
    await expectShown(second, kinds, true);
  });

  const upload = await test.step("she shares her position, and starts a long upload", async () => {
    await sendFromGallery(second, [aPhoto(`${CATCHWORD}.jpg`)], `Last ${CATCHWORD}`);
    await expect(message(boriss, `Last ${CATCHWORD}`)).toBeVisible();
    await shareLive(second);
    await expect(liveBar(boriss)).toBeVisible();

    const path = testInfo.outputPath(`large-${CATCHWORD}.zip`);
    // The content repeats the catchword, so a stretch of the file left in storage would give
    // itself away.
    await writeFile(path, Buffer.alloc(LARGE_FILE_BYTES, CATCHWORD));
    // The photo and the live position go through first; the line is slowed just before the large
    // file, since it would hold them up as well.
    await (await lineOf(second))(SLOW_LINE_BYTES_PER_SECOND);
    // The wait begins before the file is sent, so its PUT cannot slip past. The request is handed
    // on because its failure stays null while the upload runs and turns into an error once it is
    // cut off.
    const [request] = await Promise.all([
      second
        .context()
        .waitForEvent("request", { predicate: (each) => each.method() === "PUT", timeout: 120_000 }),
      sendFile(second, path),
    ]);
    return request;
  });

  // The call is taken from its notification, and covers the question until it is over.
  await test.step("while she is asked whether to delete her chats, Boris writes and calls", async () => {
    await leaveThread(second);
    await openProfile(second);
    await button(second, "Sign out").click();
    await second.getByText("Sign out and delete data").click();
    // The page counts as hidden from here until the call is taken, so the message and the call
    // have to show up as notifications.
    await visibility.hide();
    await sendMessage(boriss, `Keep the ${CATCHWORD}`);
    await expect
      .poll(() => shownNotifications(second))
      .toContainEqual(expect.objectContaining({ body: `Keep the ${CATCHWORD}` }));
    await callByVoice(boriss);
    // The notification of the call may not be there yet; toPass repeats the press until it
    // succeeds, for up to a minute.
    await expect(() => pressNotification(second, "Incoming call", "Accept")).toPass({ timeout: 60_000 });
    await visibility.show();
    await expectTalking(second, boriss);
  });

  const secrets = [CATCHWORD, "52.52", "Hikers", anna.email, anna.password];
  // Reads the storage afresh at each call. The same search runs before and after the wipe, so an
  // empty result later counts for something: it has found these things when they were there.
  const leftOver = async () => leftOverAfterWipe(await storedInBrowser(second), secrets);

  await test.step("all of it runs, and the audit sees what the phone holds", async () => {
    // A failure of null and one position watch show that both are really running before the wipe,
    // which must turn them into an error and zero.
    expect([upload.failure(), await positionWatches()]).toEqual([null, 1]);
    const held = [
      /^database \/chats_/,
      /^file .*\/chat-media\//,
      /com\.dozezer\.chatdb/,
      / e2ee\./,
      /^notification/,
    ];
    // arrayContaining accepts further findings, but each pattern must match at least one.
    await expect
      .poll(leftOver)
      .toEqual(expect.arrayContaining(held.map((name) => expect.stringMatching(name))));
  });

  await test.step("the wipe, which she confirms after the call, stops the upload and the share", async () => {
    await hangUp(boriss);
    await expectCallOver(second, boriss);
    await answerAlert(second, "Delete");
    await expect(field(second, "Login")).toBeVisible();
    await expect.poll(() => upload.failure()).not.toBeNull();
    await expect(liveBar(boriss)).toBeHidden();
    expect(await positionWatches()).toBe(0);
  });

  await test.step("and leaves nothing of the account, also after the next start", async () => {
    // Clearing may take a moment, hence the poll. After the reload a single look must do, because
    // waiting could hide that the start wrote something back.
    await expect.poll(leftOver).toEqual([]);
    await second.reload();
    await expect(field(second, "Login")).toBeVisible();
    expect(await leftOver()).toEqual([]);
    await expect(boriss.getByText(`large-${CATCHWORD}.zip`)).toHaveCount(0);
  });
});
