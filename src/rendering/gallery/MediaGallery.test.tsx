/*
 * Drives the gallery through its buttons, keys and pointer events over a stored chat history, and
 * checks loading, downloads, closing, deletion, video and the offered actions. The open helper
 * receives the messages first, then renders Host and waits for the text of the requested one. Host
 * owns the start reference, so a call of onClose takes the gallery off the screen. The download
 * functions are mocked, so a media state changes only where a test sets it.
 */
import { act, fireEvent, screen, waitFor } from "@testing-library/react";
import { useState } from "react";
import { beforeAll, beforeEach, describe, expect, it, vi } from "vitest";
import { annas, chats, incoming, range, receive, withFreshHistory } from "../../../tests/support/chatHistory";
import { aDescriptor, aMessage, asMedia } from "../../../tests/support/messages";
import { renderThemed } from "../../../tests/support/renderThemed";
import { chatDbHandle } from "../../chatdata/db/handle";
import type { MessageRef } from "../../chatdata/model/message";
import type { MediaKind } from "../../content/envelope/payloads";
import * as download from "../../media/download/download";
import { cacheDir } from "../../platform/files";
import { Orientation } from "../../platform/screen";
import { testPlatform as t } from "../../platform/testing";
import { galleryActions } from "./galleryActions";
import { MediaGallery } from "./MediaGallery";

withFreshHistory();
// The gallery imports this module lazily. With it in the module cache beforehand, the tests don't
// spend their waiting time on the import.
beforeAll(async () => void (await import("./OpenGallery")));
beforeEach(() => {
  // Resolves without touching the message, which therefore still needs its download when a test
  // taps on it.
  vi.spyOn(download, "downloadMedia").mockResolvedValue();
  vi.spyOn(download, "ensureMediaShown").mockReturnValue();
});

/**
 * Clearing start is what closing means to MediaGallery, so the tests can observe a close as the
 * gallery's absence.
 */
function Host({ at }: { at: number }) {
  const [start, setStart] = useState<MessageRef | undefined>(annas(at));
  const callbacks = { onReply() {}, onForward() {}, onShowInChat() {}, onMentionPress() {} };
  return (
    <MediaGallery
      {...callbacks}
      conversationId="chat"
      chatTitle="Hike"
      start={start}
      onClose={() => setStart(undefined)}
    />
  );
}

const press = (name: string) => fireEvent.click(screen.getByRole("button", { name }));
const shows = (n: number) => screen.findByText(`text ${n}`);
const isOpen = () => screen.queryByTestId("gallery") !== null;

/**
 * Here `at` is a message number counted from 1, not a position in the index: message 100 stands at
 * position 99.
 */
async function open(count: number, at: number, kind: MediaKind = "photo") {
  const media = aDescriptor(kind, { width: 1920, height: 1080 });
  await receive(...range(1, count).map((n) => incoming(n, { kind: "media", media })));
  renderThemed(<Host at={at} />);
  await shows(at);
}

/**
 * One press, one move and a release. A negative x turns to the next page, and a drag of 0, 0
 * serves as a tap.
 */
function drag(x: number, y: number) {
  const pager = screen.getByTestId("zoom-pager");
  fireEvent.pointerDown(pager, { clientX: 200, clientY: 400 });
  fireEvent.pointerMove(pager, { clientX: 200 + x, clientY: 400 + y });
  fireEvent.pointerUp(pager);
}

// The ids of all calls are put in one list. A Set of the same size proves that none was asked for
// twice, even though the swipe moves the range.
it("reads only the rows around the page, each once", async () => {
  const read = vi.spyOn(await chatDbHandle(), "getMessagesByDbIds");
  await open(200, 100);
  drag(-200, 0);
  await shows(101);
  const ids = read.mock.calls.flatMap(([dbIds]) => dbIds);
  expect(ids.length).toBeLessThan(25);
  expect(new Set(ids).size).toBe(ids.length);
});

// The second press to the right has nowhere to go. If it were counted all the same, the press to
// the left would lead back to 2 and not to 1.
it("turns its pages by the arrow keys, and stops at the end", async () => {
  await open(2, 1);
  for (const key of ["ArrowRight", "ArrowRight"]) fireEvent.keyDown(screen.getByTestId("gallery"), { key });
  await shows(2);
  fireEvent.keyDown(screen.getByTestId("gallery"), { key: "ArrowLeft" });
  await shows(1);
});

// The change to "failed" brings a new message to the effect that downloads, but its key is already
// noted, so the count stays at 1. The tap calls downloadMedia directly and makes it 2.
it("downloads what it shows once by itself, and again on a tap", async () => {
  await open(2, 1);
  act(() => chats().setMediaState("chat", "anna", "m1", "failed"));
  expect(download.downloadMedia).toHaveBeenCalledTimes(1);
  drag(0, 0);
  await waitFor(() => expect(download.downloadMedia).toHaveBeenCalledTimes(2));
});

// Both sides of the limit, and both directions: 120 is not more than CLOSE_PULL, while -121 is
// beyond it upwards.
it.each([
  [120, true],
  [-121, false],
])("after a pull of %i is open: %s", async (distance, staysOpen) => {
  await open(1, 1);
  drag(0, distance);
  expect(isOpen()).toBe(staysOpen);
});

describe("deleting", () => {
  // After message 5 nothing follows, so 4 is shown as the fourth of four. After message 2 comes 3,
  // which moves up to position 1 and so counts as the second of four.
  it.each([
    ["the last shows the new last", 5, 4, "4 из 4"],
    ["the second shows the one that moves up", 2, 3, "2 из 4"],
  ])("%s", async (_, at, next, counter) => {
    await open(5, at);
    press("Действия");
    press("Удалить у себя");
    await shows(next);
    expect(screen.getByTestId("gallery").textContent).toContain(counter);
  });

  // Closing happens in an effect after the index has become empty, hence the wait.
  it("the only item closes the gallery", async () => {
    await open(1, 1);
    press("Действия");
    press("Удалить у себя");
    await waitFor(() => expect(isOpen()).toBe(false));
  });

  // The swipe leads to message 3 at position 2. Removing m2 shifts it to position 1, so the
  // counter changes while the picture stays.
  it("by the sender takes away only the deleted item", async () => {
    await open(3, 2);
    drag(-200, 0);
    await act(() => chats().applyDelete({ conversationId: "chat", senderId: "anna", targetMsgId: "m2" }));
    await waitFor(() => expect(screen.getByTestId("gallery").textContent).toContain("2 из 2"));
    await shows(3);
  });

  // Only message 1 exists, and the gallery is asked for message 2. It has to close instead of
  // showing 1.
  it("never leaves another photo in the place of the pressed one", async () => {
    await receive(incoming(1, { kind: "media", media: aDescriptor("photo") }));
    renderThemed(<Host at={2} />);
    await waitFor(() => expect(isOpen()).toBe(false));
  });
});

describe("a video", () => {
  // The file is stored before the state names its path, so that the video has something to play
  // once it counts as downloaded. Ends with the first of two videos started.
  async function openVideo() {
    await open(2, 1, "video");
    await t.files.put(`${cacheDir}/1.mp4`, "video");
    act(() => chats().setMediaState("chat", "anna", "m1", "downloaded", `${cacheDir}/1.mp4`));
    press("Смотреть");
  }

  // Two steps back are needed: the first only unlocks the orientation and leaves the gallery open,
  // the second closes it.
  it("turns the screen for full screen, which going back leaves first", async () => {
    const [lock, unlock] = [vi.spyOn(Orientation, "lockToLandscape"), vi.spyOn(Orientation, "unlockAll")];
    await openVideo();
    press("На весь экран");
    expect(lock).toHaveBeenCalled();
    t.back();
    await waitFor(() => expect(unlock).toHaveBeenCalled());
    expect(isOpen()).toBe(true);
    t.back();
    expect(isOpen()).toBe(false);
  });

  // The play button's return shows that the video didn't keep playing while its page was away.
  it("is at rest again after a visit to another page", async () => {
    await openVideo();
    drag(-200, 0);
    drag(200, 0);
    expect(screen.queryByRole("button", { name: "Смотреть" })).not.toBeNull();
  });

  // The error is fired by hand, and play is pressed after it: the press must neither bring up the
  // pause button nor remove the message.
  it("that does not play says so, and shows no pause button", async () => {
    await openVideo();
    t.video.fire("video", "onError", new Error("bad file"));
    press("Смотреть");
    expect(screen.queryByRole("button", { name: "Пауза" })).toBeNull();
    expect(screen.queryByText("Файл недоступен")).not.toBeNull();
  });
});

// Each row changes a few of the default facts, and the joined string checks the order too. In the
// last row share and saveToGallery go for want of the file, reply and deleteForAll because the
// thread is read-only.
it.each([
  ["everything", {}, "reply forward showInChat share saveToGallery deleteForMe deleteForAll"],
  [
    "no saving that is done already",
    { autoSaveToGallery: true },
    "reply forward showInChat share deleteForMe deleteForAll",
  ],
  [
    "nothing that writes or needs the file",
    { readOnly: true, fileReady: false },
    "forward showInChat deleteForMe",
  ],
])("offers %s", (_, facts, actions) => {
  const message = aMessage("m", { ...asMedia("photo"), senderId: "me", status: "sent" });
  const all = { myUserId: "me", fileReady: true, autoSaveToGallery: false, readOnly: false };
  expect(galleryActions(message, { ...all, ...facts }).join(" ")).toBe(actions);
});
