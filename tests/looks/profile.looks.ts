/*
 * Holds two scenes. The first edits a profile, crops a photo, adds a mood and looks at the mood
 * from the profile and from the tab. The second sends an emoji, then opens the sticker panel in
 * the same chat. Both run as one chain of screens, where a step starts from the window that the
 * step before left open.
 */
import { becomeContacts, openChatWith } from "../e2e/steps/contacts";
import { chatRow, openChats } from "../e2e/steps/groups";
import { aPhoto } from "../e2e/steps/media";
import { pickToCrop } from "../e2e/steps/profile";
import { holdUntilShown, leaveThread, sendMessage } from "../e2e/steps/thread";
import { scenes } from "./stage/scenes";

const ABOUT = { ru: "Хожу в горы и завариваю чай", en: "I walk in the mountains and brew tea" };

scenes("profile", async ({ page, language, signUp, control, press, shoot }) => {
  await signUp();
  // The same label is pressed twice: here it leads to the profile, and after the photo button has
  // appeared it starts the editing. Without that wait the second press could hit the first button
  // again.
  await press("settings.title", "profile.edit");
  await control("button", "profile.photo").waitFor();
  await press("profile.edit");
  await control("textbox", "profile.aboutLabel").fill(ABOUT[language]);
  await shoot("edit", "profile.usernameHint");
  await press("common.save", "profile.photo");
  await pickToCrop(control("button", "profile.pickFromGallery"), aPhoto("me.jpg"));
  await shoot("crop", page.getByTestId("crop-surface"));
  await press("common.save", "mood.add");
  await shoot("kinds", "mood.pickKind");

  await press("mood.kind.wink.label");
  await pickToCrop(control("button", "mood.pickPhoto"), aPhoto("wink.jpg", { hue: 20 }));
  await press("common.save");
  // The menu of a mood opens on a long hold, so the mood must be saved before this step.
  await holdUntilShown(control("button", "mood.kind.wink.label"), control("button", "mood.activateFor"));
  await shoot("moodMenu", "mood.activateFor");
  await press("mood.activateFor");
  await shoot("page", page.getByText("48"));
  await press("profile.expandPhoto", "profileLink.row");
  await shoot("link", "profileLink.hint");
  // Closes the window with the link and leaves the enlarged photo under it, which is the next
  // look.
  await page.keyboard.press("Escape");
  await shoot("expanded", control("button", "profile.collapsePhoto"));
  await press("mood.add", "mood.kind.cute.label", "mood.record");
  await shoot("recorder", "mood.kind.cute.hint");
  await press("common.cancel", "common.back");
  // The pattern matches a button whose name begins with Anna and a user name, so the user name
  // itself, which differs from run to run, need not be known.
  await holdUntilShown(page.getByRole("button", { name: /^Anna @/ }), page.getByRole("dialog"));
  await shoot("moodSwitch", page.getByRole("dialog").getByText("48"));
});

scenes("stickers", async ({ page, signUp, bringOn, inEnglish, control, press, shoot }) => {
  const [anna, boris] = await Promise.all([signUp(), bringOn("boris")]);
  await inEnglish(async () => {
    await becomeContacts(page, anna, boris.phone, boris);
    await openChatWith(page, boris);
    await sendMessage(page, "🙂");
    await leaveThread(page);
    await openChats(page);
  });
  await chatRow(page, boris.name).click();
  await press("chats.emoji.open");
  await control("tab", "chats.stickers.tab").click();
  // The clicks go one after the other, so the stickers are used in a fixed order before the panel
  // is shot.
  for (const emoji of ["👋", "😍"])
    await page.getByTestId("sticker-list").getByRole("button", { name: emoji }).click();
  // Counted from zero, this is the twenty-fourth sticker, so the panel is not shot while its list
  // is still short.
  await shoot("panel", page.getByTestId("sticker-list").getByTestId("sticker-view").nth(23));
});
