/*
 * Walks through a chat with media, first as the receiver and then as the sender, and shoots the
 * stages on the way. Boris's phone sends an album caption, a photo and a file before the page
 * opens the chat. The page then picks three photos, sends them while uploads are held up, and
 * pauses them. The camera comes last, over the chat with its paused album.
 */
import { becomeContacts, openChatWith } from "../e2e/steps/contacts";
import { chatRow, openChats } from "../e2e/steps/groups";
import { aPhoto, type DeviceFile, sendFile, sendFromGallery, shownPictures } from "../e2e/steps/media";
import { scenes } from "./stage/scenes";

const WORDS = {
  ru: { caption: "Вид с перевала, ещё до дождя", file: "Маршрут и расписание поездов на майские.pdf" },
  en: {
    caption: "The view from the pass, before the rain",
    file: "The route and the timetable of the trains.pdf",
  },
};

/**
 * The hue also names the file, so photos(20, 160, 260) gives 20.jpg, 160.jpg and 260.jpg, three
 * files that differ in name and colour.
 */
const photos = (...hues: number[]) => hues.map((hue) => aPhoto(`${hue}.jpg`, { hue }));

scenes("media", async ({ page, language, signUp, bringOn, inEnglish, control, press, shoot }) => {
  const words = WORDS[language];
  const [anna, boris] = await Promise.all([signUp(), bringOn("boris")]);
  async function pick(files: DeviceFile[]) {
    // The wait has to begin before the press; a chooser that opened earlier than the listener
    // would be missed.
    const [chooser] = await Promise.all([page.waitForEvent("filechooser"), press("chats.attach.gallery")]);
    await chooser.setFiles(files);
  }

  await inEnglish(async () => {
    await becomeContacts(page, anna, boris.phone, boris);
    await openChats(page);
  });
  await openChatWith(boris.phone, anna);
  await sendFromGallery(boris.phone, photos(210), words.caption);
  // The buffer holds nothing but zeros: the name and the type alone make this a PDF.
  await sendFile(boris.phone, {
    name: words.file,
    mimeType: "application/pdf",
    buffer: Buffer.alloc(240_000),
  });
  await chatRow(page, boris.name).click();
  await shownPictures(page).waitFor({ state: "attached" });
  await shoot("received", page.getByTestId("file-bubble"));

  await press("chats.attach.open");
  await shoot("attachSheet", "chats.attach.gallery");
  await pick(photos(20, 160, 260));
  await shoot("pending", control("button", "chats.attach.remove"));

  // The uploads get no answer, so the album stays on its way.
  await page.route("**/blob/*", () => {});
  // The route must stand before this press, or the uploads could be over before the rings are
  // shot.
  await press("chats.send");
  // Counted from zero, this is the third ring, one for each photo picked, so the shot waits for
  // the whole album.
  await page.getByTestId("ring-outer").nth(2).waitFor();
  await shoot("sending", control("button", "chats.album.pause"));
  await press("chats.album.pause");
  await shoot("paused", control("button", "chats.album.resume"));

  await press("chats.attach.open", "chats.attach.cameraVideo");
  await shoot("camera", page.locator("dialog .camera-shutter:enabled"));
});
