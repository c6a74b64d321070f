/*
 * Changes what a user shows to others, such as name, photo, mood and a group's picture, and checks
 * it on a second phone rather than on the one that made the change. Photos are painted with known
 * colours, so that the bytes the other side receives tell which part was cropped, which way up it
 * is and whether camera notes came along. The last test covers signing out, with and without
 * deleting the data.
 */
import { createCanvas, loadImage } from "@napi-rs/canvas";
import type { Locator, Page } from "@playwright/test";
import jsQR from "jsqr";
import { withCameraNotes } from "../support/pictures";
import { expect, test } from "./fixture";
import { button, field, newPerson, openProfile, signIn, signOut } from "./steps/account";
import { answerAlert, contactRow, meet, openChatWith } from "./steps/contacts";
import { swipe, touch, way } from "./steps/fingers";
import { chatRow, createGroup, openChats, openGroupInfo } from "./steps/groups";
import { aPhoto, type DeviceFile, expectNoTemporaries, twoInChat } from "./steps/media";
import { colorDistance, pixelsOf } from "./steps/pixels";
import { chooseInMoodMenu, pickToCrop, saveCrop, startMood } from "./steps/profile";
import { leaveThread, message, sendMessage } from "./steps/thread";
import { playedSeconds } from "./steps/viewing";

const PLACE = "Lighthouse Street 12";
/** The colour tells the place in the upright picture: red grows to the right, green downwards. */
const colorAt = (x: number, y: number) => [255 * x, 255 * y, 128];

/** Stored lying on its side, 1200 by 600, with a note that it is to be shown upright. */
function sidewaysPhoto(): DeviceFile {
  const canvas = createCanvas(1200, 600);
  const ctx = canvas.getContext("2d");
  for (let x = 0; x < 1200; x += 5) {
    for (let y = 0; y < 600; y += 5) {
      // A stored point (x, y) is shown at (1 - y/600, x/1200) once the picture is upright. The
      // stored top left corner thus becomes the top right one and gets full red and no green.
      // Upright, the photo is 600 wide and 1200 high.
      ctx.fillStyle = `rgb(${colorAt(1 - y / 600, x / 1200).map(Math.round)})`;
      ctx.fillRect(x, y, 5, 5);
    }
  }
  return {
    name: "me.jpg",
    mimeType: "image/jpeg",
    buffer: withCameraNotes(canvas.toBuffer("image/jpeg"), PLACE),
  };
}

/** A picture that is still on its way has a blank one in its place, which is no file. */
async function shownPicture(holder: Locator): Promise<Buffer> {
  const picture = holder.locator("img[src^='blob:']").first();
  await picture.waitFor({ state: "attached" });
  // A blob: address can be read only inside the page that made it, so the bytes are fetched there
  // and come back as plain numbers.
  const bytes = await picture.evaluate(async ({ src }: HTMLImageElement) => [
    ...new Uint8Array(await (await fetch(src)).arrayBuffer()),
  ]);
  return Buffer.from(bytes);
}

/**
 * Reads the code from a screenshot, as a camera would see it, and gives undefined if none is
 * recognised.
 */
async function scan(code: Locator): Promise<string | undefined> {
  const picture = await loadImage(await code.screenshot());
  const { width, height } = picture;
  const ctx = createCanvas(width, height).getContext("2d");
  ctx.drawImage(picture, 0, 0);
  return jsQR(ctx.getImageData(0, 0, width, height).data, width, height)?.data;
}

/**
 * Leaves out hidden copies of a text, which would otherwise make the match ambiguous.
 */
const shown = (page: Page, text: string) => page.getByText(text, { exact: true }).filter({ visible: true });

test("a new name, user name, text and photo reach a contact, who finds the card by its QR code", async ({
  page,
  newPhone,
  backend,
}) => {
  test.slow();
  const borisPage = await newPhone();
  const { anna, boris } = await meet(page, borisPage, backend);
  const renamed = newPerson("Anya");

  await openProfile(page);
  await button(page, "Edit profile").click();
  await field(page, "Name").fill(renamed.name);
  // Boris's user name is taken, so saving is refused. The form keeps the other entries, and only
  // this field is filled again.
  await field(page, "Username").fill(boris.userName);
  await field(page, "About").fill("Tea & <mountains>");
  await button(page, "Save").click();
  await expect(page.getByRole("alertdialog")).toContainText("taken");
  await answerAlert(page, "OK");
  await field(page, "Username").fill(renamed.userName);
  await button(page, "Save").click();
  await expect(shown(page, `@${renamed.userName}`)).toBeVisible();
  await expect(contactRow(borisPage, renamed)).toBeVisible();

  await button(page, "Photo").click();
  await pickToCrop(button(page, "Choose from gallery"), {
    ...aPhoto("broken.jpg"),
    buffer: Buffer.from("no picture"),
  });
  await expect(page.getByText("Could not load the photo")).toBeVisible();
  await expect(button(page, "Save")).toBeDisabled();
  await button(page, "Cancel").dblclick();

  // Twice as large, then pushed as far as it goes: the window holds half the width at the top right corner.
  await button(page, "Photo").click();
  await pickToCrop(button(page, "Choose from gallery"), sidewaysPhoto());
  // A trial click presses nothing but waits until the surface stands still and is not covered, so
  // that the fingers meet it where they should.
  await page.getByTestId("crop-surface").click({ trial: true });
  const at = (x: number, y = 400) => ({ x, y });
  // The fingers start 100 apart and end 200 apart, which doubles the picture.
  await touch(page, [way([at(150), at(100)]), way([at(250), at(300)])]);
  // Pulling left and down by more than there is to move brings the top right corner into the
  // window.
  await swipe(page, at(350, 100), at(50, 700));
  await saveCrop(page);
  await expectNoTemporaries(page);
  await expect(borisPage.getByRole("img", { name: renamed.name }).and(borisPage.locator("img"))).toHaveCount(
    1,
  );

  await page.getByText("My link and QR code").click();
  // Waits for the sheet to come to rest, because the code is read from a screenshot.
  await button(page, "Copy").click({ trial: true });
  const link = await scan(page.getByTestId("profile-qr"));
  expect(link).toBe(`${backend.origin}/u/${renamed.userName}`);

  await borisPage.goto(link!);
  await expect(shown(borisPage, "Tea & <mountains>")).toBeVisible();
  const photo = await shownPicture(borisPage.getByRole("heading", { name: renamed.name }).locator("../.."));
  const pixels = await pixelsOf(photo);
  expect(pixels.size).toEqual({ width: 512, height: 512 });
  for (const [x, y] of [
    [0.1, 0.1],
    [0.9, 0.1],
    [0.5, 0.9],
  ] as const) {
    // Uncropped, the window would hold a square of the full width, which is the upper half of the
    // photo. Doubled, it covers x from 0.5 to 1 and y from 0 to 0.25. The point (0.1, 0.1)
    // therefore shows the photo's (0.55, 0.025), a colour of about 140, 6, 128. The tolerance
    // allows for JPEG and scaling.
    expect(colorDistance(pixels.meanColor(x, y), colorAt(0.5 + x / 2, y / 4))).toBeLessThan(8);
  }
  // Searches the raw bytes, so neither the Exif mark nor the place may be left anywhere in the
  // file.
  expect(["Exif", PLACE].filter((note) => photo.includes(note))).toEqual([]);

  await page.keyboard.press("Escape");
  await button(page, "Edit profile").click();
  await field(page, "Name").fill("Anyuta");
  await field(page, "About").fill("Coffee");
  await button(page, "Save").click();
  // Boris's page is not reloaded here, so the change has to reach an open profile.
  await expect(borisPage.getByRole("heading", { name: "Anyuta" })).toBeVisible();
  await expect(shown(borisPage, "Coffee")).toBeVisible();

  // The user name from before the change must no longer lead to anyone.
  await borisPage.goto(`/u/${anna.userName}`);
  await expect(borisPage.getByRole("alertdialog")).toContainText("User not found");
});

test("a photo mood and a recorded one are shown to a contact, taken off and deleted", async ({
  page,
  newPhone,
  backend,
}) => {
  test.slow();
  const borisPage = await newPhone();
  const { anna } = await meet(page, borisPage, backend);
  await borisPage.goto(`/u/${anna.userName}`);
  await openProfile(page);

  await startMood(page, "Winking");
  await pickToCrop(button(page, "Choose photo"), aPhoto("wink.jpg"));
  await saveCrop(page);
  await chooseInMoodMenu(page, "Winking", "Show for 4 h");
  await expect(shown(page, "4 h left")).toBeVisible();
  await expect(shown(borisPage, "Winking")).toBeVisible();

  await startMood(page, "Sleepy");
  await page.getByText("Take a live photo").click();
  await expect(page.getByText("rest your head on your hands")).toBeVisible();
  // Recording starts only once the camera picture is running.
  await expect.poll(() => playedSeconds(page.getByTestId("camera"))).toBeGreaterThan(0);
  await button(page, "Start recording").click();
  await button(page, "Set").click({ timeout: 90_000 });
  await expect(shown(page, "Mood · 2 of 5")).toBeVisible();
  await chooseInMoodMenu(page, "Sleepy", "Show for 8 h");
  await expect(shown(borisPage, "Sleepy")).toBeVisible();
  await borisPage.getByTestId("mood-hero").getByLabel("Mood", { exact: true }).first().click();
  // Polls every 50 ms instead of at growing intervals, so that playback is noticed soon after it
  // begins.
  await expect
    .poll(() => playedSeconds(borisPage.getByTestId("mood-window")), { intervals: [50] })
    .toBeGreaterThan(0);

  // Removing only stops showing the mood to others. It stays in the owner's list, which is why the
  // loop below can still delete it.
  await chooseInMoodMenu(page, "Sleepy", "Remove mood");
  await expect(borisPage.getByTestId("mood-hero")).toHaveCount(0);
  for (const kind of ["Sleepy", "Winking"]) {
    await chooseInMoodMenu(page, kind, "Delete");
    await answerAlert(page, "Delete");
    await expect(button(page, kind)).toHaveCount(0);
  }
  await expect(shown(page, "Mood · 0 of 5")).toBeVisible();
});

test("a group gets a picture that its other member sees", async ({ page, newPhone, backend }) => {
  test.slow();
  const borisPage = await newPhone();
  const { boris } = await meet(page, borisPage, backend);
  await createGroup(page, "Hikers", [boris]);
  await openChats(borisPage);
  await openGroupInfo(page);
  await button(page, "Change photo").click();
  await pickToCrop(button(page, "Choose from gallery"), aPhoto("hills.jpg"));
  await saveCrop(page);

  const picture = await pixelsOf(await shownPicture(chatRow(borisPage, "Hikers")));
  // The chat list gets a smaller picture than the profile, 160 instead of 512 pixels wide.
  expect(picture.size).toEqual({ width: 160, height: 160 });
  expect(picture.holds([0xff, 0xe0, 0x8a], 6)).toBe(true);
});

test("signing out keeps the chats, unless the data is to go too", async ({ page, newPhone, backend }) => {
  test.slow();
  const borisPage = await newPhone();
  const { anna, boris } = await twoInChat(page, borisPage, backend);
  await sendMessage(page, "Buy milk");
  await expect(message(borisPage, "Buy milk")).toBeVisible();
  await leaveThread(page);

  await signOut(page);
  await signIn(page, anna);
  await openChatWith(page, boris);
  await expect(message(page, "Buy milk")).toBeVisible();
  await leaveThread(page);

  await openProfile(page);
  await button(page, "Sign out").click();
  await page.getByText("Sign out and delete data").click();
  await answerAlert(page, "Delete");
  // The second sign-in may have made an automatic backup, which the emptied phone is then offered.
  await page.addLocatorHandler(page.getByText("Backup found"), async () => {
    // Playwright runs this whenever the text stands in the way of an action, and skips it if no
    // backup is offered. It has to be registered before the sign-in that may bring the offer up.
    await button(page, "Start fresh").click();
    await answerAlert(page, "Start fresh");
  });
  await signIn(page, anna);
  await openChatWith(page, boris);
  await sendMessage(page, "Start again");
  // The message sent just before shows that the chat is open. Without it, the old text would also
  // be missing from a screen that had not loaded yet.
  await expect(page.getByText("Buy milk")).toHaveCount(0);
});
