/*
 * Describes kinds of chat message as data, so that one test can run the same steps over many of
 * them. An entry's `send` puts the message into the open thread, `rowOf` finds its row through the
 * entry's `mark`, and `open`, where there is one, takes that row and proves that the content
 * arrives. Sending and marking share the constants below, so a changed caption or file name stays
 * in step on both sides. Kinds that need a video or a contact from the caller come from a
 * function, the others from a plain list.
 */
import type { Locator, Page } from "@playwright/test";
import { button } from "./account";
import { aPhoto, type DeviceFile, downloadOf, sendFile, sendFromGallery } from "./media";
import { contactBubble, sendCard } from "./people";
import { expect, liveBar, liveBubbles, openPicker, placeBubbles, sendFromPicker, shareLive } from "./places";
import { openStickers } from "./profile";
import { sendMessage } from "./thread";
import { gallery, playVideoNote, recordVideoNote, sendVoiceMessage } from "./viewing";

/**
 * An entry keeps no page or state, so one phone can send and another can mark and open.
 */
export interface Kind {
  name: string;
  /** Starts and ends in an open thread. */
  send(page: Page): Promise<unknown>;
  /** Something that only this message's row holds. */
  mark(page: Page): Locator;
  /** Shows or plays what the message carries, on a phone that may not have fetched it yet. */
  open?(row: Locator): Promise<void>;
}

/** Every text, caption and file name holds it, so that a copy can be found wherever it lies. */
export const CATCHWORD = "edelweiss";
export const TEXT = `Meet at the ${CATCHWORD} hut`;

const FILE = {
  name: `${CATCHWORD}.zip`,
  mimeType: "application/zip",
  buffer: Buffer.from(`Route ${CATCHWORD}`),
};
/**
 * The first words differ because marks match the whole text: the photo's mark must not find the
 * album or the video.
 */
const [PHOTO, ALBUM, VIDEO] = [`One ${CATCHWORD}`, `Two ${CATCHWORD}`, `Moving ${CATCHWORD}`];
const TUNE = `${CATCHWORD}.m4a`;

const words = (text: string) => (page: Page) => page.getByText(text, { exact: true });

/**
 * The mark is looked up inside each row, so an `nth` in it counts within that row and not over the
 * page.
 */
export const rowOf = (page: Page, { mark }: Kind) =>
  page.getByTestId("message-row").filter({ has: mark(page), visible: true });

/** The first press may only fetch the file. */
async function viewInGallery(tile: Locator, element: "img" | "video", width: number): Promise<void> {
  const page = tile.page();
  // A press that only fetched leaves the gallery closed, so the check fails after a second and the
  // next round presses again. Once the gallery is open, the tile is left alone.
  await expect(async () => {
    if (await gallery(page).isHidden()) await tile.click({ timeout: 10_000 });
    await expect(gallery(page)).toBeVisible({ timeout: 1000 });
  }).toPass({ intervals: [100], timeout: 60_000 });
  const shown = element === "img" ? page.getByTestId("gallery-picture") : gallery(page);
  // A video has no `naturalWidth`, so `??` falls through to `videoWidth`. An image that is still
  // loading gives 0, which `??` keeps, and the poll goes on until the wanted width is among the
  // results.
  const widthOf = (all: (HTMLImageElement & HTMLVideoElement)[]) =>
    all.map((each) => each.naturalWidth ?? each.videoWidth);
  await expect.poll(() => shown.locator(element).evaluateAll(widthOf)).toContain(width);
  await page.keyboard.press("Escape");
  await expect(gallery(page)).toBeHidden();
}

/** A busy machine may play all of it between two looks, and then it is played again. */
async function listen(row: Locator): Promise<void> {
  const press = row.getByRole("button", { name: /^(Listen|Download)$/ });
  const position = row.getByRole("progressbar", { name: "Playback position" });
  await expect(async () => {
    if (await press.isVisible()) await press.click({ timeout: 10_000 });
    // Any digit but zero will do: "0" fails, while "3", "10" and "0.4" pass.
    await expect(position).toHaveAttribute("aria-valuenow", /[1-9]/, { timeout: 1500 });
  }).toPass({ intervals: [100], timeout: 60_000 });
}

async function saveFile(row: Locator): Promise<void> {
  const bubble = row.getByTestId("file-bubble");
  const saved = downloadOf(row.page(), () =>
    expect(async () => {
      // The wait starts together with the click, so a quick download is not missed. If none begins
      // within two seconds, the bubble is pressed again.
      await Promise.all([row.page().waitForEvent("download", { timeout: 2000 }), bubble.click()]);
    }).toPass({ timeout: 60_000 }),
  );
  expect(await saved).toEqual({ name: FILE.name, bytes: FILE.buffer });
}

/** As many as one forward takes. `video` is 640 pixels wide, and `card` names a contact. */
export const forwardableKinds = (video: DeviceFile, card: string): Kind[] => [
  { name: "text", send: (page) => sendMessage(page, TEXT), mark: words(TEXT) },
  {
    name: "photo",
    send: (page) => sendFromGallery(page, [aPhoto(`${CATCHWORD}.jpg`)], PHOTO),
    mark: words(PHOTO),
    open: (row) => viewInGallery(row.getByTestId("media-box"), "img", 1600),
  },
  {
    name: "video",
    send: (page) => sendFromGallery(page, [video], VIDEO),
    mark: words(VIDEO),
    open: (row) => viewInGallery(row.getByTestId("media-box"), "video", 640),
  },
  { name: "file", send: (page) => sendFile(page, FILE), mark: words(FILE.name), open: saveFile },
  {
    name: "sound file",
    // The order matters: the name and type after the spread replace the video's own, while its
    // bytes stay.
    send: (page) => sendFile(page, { ...video, name: TUNE, mimeType: "audio/mp4" }),
    mark: words(TUNE),
    open: listen,
  },
  {
    name: "voice message",
    send: (page) => sendVoiceMessage(page, 2),
    // Leaves out the bubble of the sound file, which is told apart by its name.
    mark: (page) => page.getByTestId("audio-bubble").filter({ hasNotText: TUNE }),
    open: listen,
  },
  {
    name: "round note",
    send: (page) => recordVideoNote(page, 2).then(() => button(page, "Send").click()),
    mark: (page) => page.getByTestId("video-note"),
    open: (row) => playVideoNote(row.getByTestId("video-note")),
  },
  { name: "contact", send: (page) => sendCard(page, card), mark: (page) => contactBubble(page, card) },
  {
    name: "place",
    send: (page) => openPicker(page).then(() => sendFromPicker(page, "my current location")),
    // Found only if the sending phone's browser reports latitude 52.52 and longitude 13.405.
    mark: (page) => placeBubbles(page).filter({ hasText: "52.52000, 13.40500" }),
    open: (row) => expect(row.getByTestId("map-picture")).toBeVisible(),
  },
  {
    name: "sticker",
    async send(page) {
      await openStickers(page);
      await button(page, "👋 Sticker").click();
      // The panel is closed here, as the next kind must start from the bare thread.
      await page.keyboard.press("Escape");
      await expect(page.getByTestId("expression-panel")).toBeHidden();
    },
    mark: (page) => page.getByTestId("sticker"),
    // A drawing may have many paths, and an expectation on a single element fails on several,
    // hence `first`.
    open: (row) => expect(row.getByTestId("sticker").locator("svg path[d], canvas").first()).toBeAttached(),
  },
];

export const OTHER_KINDS: Kind[] = [
  { name: "large emoji", send: (page) => sendMessage(page, "🏔️"), mark: words("🏔️") },
  {
    name: "album",
    send: (page) =>
      sendFromGallery(page, [aPhoto("a.jpg", { hue: 20 }), aPhoto("b.jpg", { hue: 260 })], ALBUM),
    // Requires a second tile, so a row with a single one does not match.
    mark: (page) => page.getByTestId("album-tile").nth(1),
    open: (row) => viewInGallery(row.getByTestId("album-tile").last(), "img", 1600),
  },
  {
    name: "live location",
    // Sharing is stopped at once, because the mark looks for the text of an ended share.
    send: (page) => shareLive(page).then(() => liveBar(page).getByRole("button", { name: "Stop" }).click()),
    mark: (page) => liveBubbles(page).filter({ hasText: "Live location ended" }),
  },
];
