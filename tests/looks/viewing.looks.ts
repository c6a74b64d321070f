/*
 * Plays two walks: through voice, video and the ways to open, forward and record them, and through
 * the shared media of an album filled with photos. In the first, messages are sent from both
 * phones before a picture is taken, so that bubbles of both sides stand in the chat. The second
 * needs no other person, as the harness puts the photos in place. Both leave their `inEnglish`
 * part on a list or thread that the next click on a chat row can start from.
 */
import { button } from "../e2e/steps/account";
import { becomeContacts, openChatWith } from "../e2e/steps/contacts";
import { chatRow, openChats } from "../e2e/steps/groups";
import { aVideo, sendFromGallery } from "../e2e/steps/media";
import { leaveThread, sendMessage } from "../e2e/steps/thread";
import { gallery, recordVideoNote, sendVoiceMessage } from "../e2e/steps/viewing";
import { scenes } from "./stage/scenes";

const CAPTIONS = { ru: "Вид с перевала", en: "The view from the pass" };
/**
 * With 90 photos there are 89 gaps of 150 hours, 13,350 hours or about 18 months in all, so the
 * timeline and the list of months have many months to show.
 */
const ALBUM = { title: "Album", photos: 90, hoursApart: 150 };

scenes("sounds", async (stage) => {
  const { page, language, signUp, bringOn, inEnglish, control, press, shoot } = stage;
  const [anna, boris] = await Promise.all([signUp(), bringOn("boris")]);
  await inEnglish(async () => {
    await becomeContacts(page, anna, boris.phone, boris);
    await openChatWith(page, boris);
    await sendFromGallery(page, [await aVideo(page)], CAPTIONS[language]);
    await sendVoiceMessage(page, 2);
    await leaveThread(page);
    await openChats(page);
  });
  await openChatWith(boris.phone, anna);
  await sendVoiceMessage(boris.phone, 3);
  await recordVideoNote(boris.phone, 6);
  await button(boris.phone, "Send").click();

  await chatRow(page, boris.name).click();
  // The picture inside the note has a `blob:` source only once it has been loaded, which can take
  // far longer than the bubble itself.
  await page.getByTestId("video-note").locator("img[src^=blob]").waitFor({ timeout: 90_000 });
  await shoot("bubbles", page.getByTestId("video-note"));
  const pausedNote = page.getByTestId("video-note-viewer").getByTestId("play-badge");
  // The viewer belongs to its bubble, which the other look draws anew.
  async function openNote() {
    // `shoot` calls this for each form that it pictures, and the viewer may have outlived the
    // change of form.
    if (await pausedNote.isVisible()) return;
    await page.getByTestId("video-note").click();
    // The tap pauses the note, so that it stands still for the picture and shows its badge.
    await page.getByTestId("zoom-surface").click();
    await pausedNote.waitFor();
  }
  await openNote();
  await shoot("note", pausedNote, openNote);
  // Forms that are only inspected follow the last one pictured. In Russian that is `zuna light ru
  // regular`, and the two `console` forms after it draw the bubble anew, so the viewer must be
  // opened again for Escape to close it.
  await openNote();
  await page.keyboard.press("Escape");
  await pausedNote.waitFor({ state: "detached" });

  await page.getByTestId("media-box").click();
  await shoot("video", control("button", "gallery.fullscreen"));
  await press("gallery.menu");
  await shoot("galleryMenu", "sharedMedia.showInChat");
  await press("chats.actions.forward");
  await chatRow(page, boris.name).click();
  await shoot("forward", "chats.forward.hideAuthor");
  await page.keyboard.press("Escape");

  await press("chats.attach.open", "chats.attach.videoNote");
  await shoot("recorder", control("button", "videoNote.start"));
});

scenes("sharedMedia", async ({ page, app, signUp, inEnglish, control, press, shoot }) => {
  await signUp();
  await app.evaluate(({ fillPhotos }, album) => fillPhotos(album), ALBUM);
  await inEnglish(async () => {
    await openChats(page);
    await chatRow(page, ALBUM.title).click();
    // Two links in one message make the row that the last scene waits for: the first one's host
    // and "+1" for the other.
    await sendMessage(page, "https://example.com/route www.example.org");
    await leaveThread(page);
  });
  await chatRow(page, ALBUM.title).click();
  await press("chats.menu.more", "chats.groupInfo");
  await shoot("section", "sharedMedia.showAll");
  await press("sharedMedia.showAll");
  await shoot("grid", page.getByTestId("timeline-rail"));

  const list = page.getByTestId("shared-list");
  // Counts from zero, so this is the fifth tile.
  await list.getByTestId("shared-tile").nth(4).click();
  await shoot("gallery", gallery(page).getByTestId("thumb-strip"));
  await press("common.close");
  await list.getByRole("button").first().click();
  await shoot("months", "sharedMedia.jumpToMonth");
  await page.keyboard.press("Escape");
  await control("button", "sharedMedia.tab.links").click();
  await shoot("links", list.getByText("example.com · +1"));
});
