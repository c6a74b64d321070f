/*
 * Takes the pictures of the photo editor, from cropping through drawing to text, on one photo
 * chosen in a chat. The story has to open the chat and attach the photo first, and each tab works
 * on what the tab before has left.
 */
import { becomeContacts } from "../e2e/steps/contacts";
import { photoOfFinePrint, photoRect, photoShown, placesIn } from "../e2e/steps/editor";
import { swipe } from "../e2e/steps/fingers";
import { scenes } from "./stage/scenes";

scenes("editor", async ({ page, signUp, bringOn, inEnglish, text, control, press, shoot }) => {
  const [anna, boris] = await Promise.all([signUp(), bringOn("boris")]);
  await inEnglish(() => becomeContacts(page, anna, boris.phone, boris));
  await page.getByRole("button", { name: text("tabs.contacts"), exact: true }).click();
  await page.getByRole("button", { name: `@${boris.userName}` }).click();
  await press("chats.attach.open");
  // The wait for the chooser is set up together with the press, so that its event cannot slip by.
  const [chooser] = await Promise.all([page.waitForEvent("filechooser"), press("chats.attach.gallery")]);
  await chooser.setFiles(photoOfFinePrint(1200, 1600));
  await press("photoEdit.edit");
  await photoShown(page);
  await shoot("crop", "photoEdit.reset");

  await control("tab", "photoEdit.tab.draw").click();
  await press("photoEdit.tool.neon");
  let at = placesIn(await photoRect(page));
  await swipe(page, at(0.2, 0.8), at(0.5, 0.6), at(0.8, 0.8));
  await shoot("draw", "photoEdit.size");

  await control("tab", "photoEdit.tab.text").click();
  await page.getByText(text("photoEdit.textHint")).waitFor();
  await photoShown(page);
  // Places are given as shares of the photo's rectangle, so at(0.5, 0.35) is halfway across and
  // about a third down. The rectangle is measured again because the photo may lie elsewhere under
  // another tab.
  at = placesIn(await photoRect(page));
  await page.touchscreen.tap(at(0.5, 0.35).x, at(0.5, 0.35).y);
  await control("textbox", "photoEdit.textPlaceholder").fill(text("photoEdit.title"));
  await shoot("typing", control("textbox", "photoEdit.textPlaceholder"));
  await press("photoEdit.done");
  await shoot("text", control("button", "photoEdit.textDelete"));
});
