/*
 * Checks how media bubbles react to presses and to the send queue, and how an album sums up its
 * state. Most tests render a real MessageBubble, change the queue store by hand and look at the
 * labels on screen or the recorded calls. The album summary is also tested directly as a plain
 * function. The queue store and the test platform are shared between tests, so they are reset
 * before each one.
 */
import { act, fireEvent, screen } from "@testing-library/react";
import { beforeEach, describe, expect, it, vi } from "vitest";
import { aMessage, asMedia } from "../../../tests/support/messages";
import { renderThemed } from "../../../tests/support/renderThemed";
import type { ChatMessage } from "../../chatdata/model/message";
import { downloadMedia } from "../../media/download/download";
import { pauseMediaGroup, resumeMediaGroup } from "../../media/queue/mediaQueue";
import { type QueueItem, useSendQueueStore } from "../../media/queue/sendQueueStore";
import { testPlatform } from "../../platform/testing";
import type { MessageBubbleProps } from "../bubbles/bubbleProps";
import { MessageBubble } from "../bubbles/MessageBubble";
import { type AlbumEntry, summarizeAlbum } from "./album/summarizeAlbum";

vi.mock("../../media/download/download", () => ({ downloadMedia: vi.fn(async () => {}) }));
// With spy the real functions still run, and their calls are recorded for the assertions.
vi.mock("../../media/queue/mediaQueue", { spy: true });
// Keeps the real file check out of these tests, as it could change a media state or ask for
// downloads by itself.
vi.mock("./mediaFilesCheck");

const onOpenMedia = vi.fn();
const press = (name: string) => fireEvent.click(screen.getByRole("button", { name }));
/**
 * Merges over a default group "g", the name the pause and resume calls are expected to carry. act
 * lets mounted bubbles redraw before the next step.
 */
const queued = (msgId: string, item: Partial<QueueItem>) =>
  act(() => useSendQueueStore.getState().setItem(msgId, { groupKey: "g", ...item }));

/**
 * Ownership follows the status: anything but "received" is rendered as one's own, unless the props
 * say otherwise.
 */
function show(message: ChatMessage, props: Partial<MessageBubbleProps> = {}) {
  renderThemed(
    <MessageBubble
      message={message}
      mine={message.status !== "received"}
      onOpenMedia={onOpenMedia}
      {...props}
    />,
  );
}

beforeEach(() => {
  vi.clearAllMocks();
  testPlatform.reset();
  useSendQueueStore.getState().reset();
});

// Opening needs both a ready state and a path, so the local row, which has no path, does nothing.
// Only missing and failed lead to a download.
it.each<[Partial<ChatMessage>, number, number]>([
  [{ mediaState: "downloaded", mediaPath: "/a.jpg" }, 1, 0],
  [{ mediaState: "missing", mediaPath: "/lost.jpg" }, 0, 1],
  [{ mediaState: "failed" }, 0, 1],
  [{ mediaState: "downloading" }, 0, 0],
  [{ mediaState: "expired" }, 0, 0],
  [{ mediaState: "local" }, 0, 0],
])("a press on a photo with %j opens %i and downloads %i", (fields, opened, downloaded) => {
  show(aMessage("m", { ...asMedia("photo"), ...fields }));
  fireEvent.click(screen.getByTestId("media-box"));
  expect([onOpenMedia.mock.calls.length, vi.mocked(downloadMedia).mock.calls.length]).toEqual([
    opened,
    downloaded,
  ]);
});

it("the ring of a queued photo pauses and resumes its group, and does not open the photo", () => {
  show(
    aMessage("m", {
      kind: "media",
      pendingMediaKind: "photo",
      status: "sending",
      mediaState: "local",
      mediaPath: "/a.jpg",
    }),
  );
  // The phase is set by hand before each press, since the ring's label and action depend on it.
  queued("m", { phase: "uploading" });
  press("Приостановить");
  queued("m", { phase: "paused" });
  press("Продолжить");
  expect([pauseMediaGroup, resumeMediaGroup, onOpenMedia].map((spy) => vi.mocked(spy).mock.calls)).toEqual([
    [["g"]],
    [["g"]],
    [],
  ]);
});

it("a file that cannot be opened says so", async () => {
  show(
    aMessage("m", {
      ...asMedia("file", { fileName: "a.pdf" }),
      mediaState: "downloaded",
      mediaPath: "/gone",
    }),
  );
  fireEvent.click(screen.getByText("a.pdf"));
  // Opening is asynchronous, so the alert appears some time after the click and has to be waited
  // for.
  await vi.waitFor(() =>
    expect(testPlatform.alerts.shown).toMatchObject([{ message: "Не удалось открыть файл" }]),
  );
});

it("a waiting file has its name, and a waiting picture its shape", () => {
  show(aMessage("f", { kind: "media", pendingMediaKind: "file", status: "sending" }));
  queued("f", { phase: "queued", fileName: "a.pdf" });
  expect(screen.getByText("a.pdf")).toBeTruthy();

  // Here the queue item exists before the bubble is drawn, so the preview is there from the first
  // render.
  queued("p", { phase: "queued", previewUri: "data:image/png;base64," });
  show(aMessage("p", { kind: "media", pendingMediaKind: "photo", status: "sending" }));
  const picture = screen.getByTestId("media-picture").querySelector("img")!;
  // The test DOM decodes no picture, so the natural size is defined by hand before the load event.
  // 300 by 200 gives the ratio 1.5, with a little slack for rounded box sides.
  Object.defineProperties(picture, { naturalWidth: { value: 300 }, naturalHeight: { value: 200 } });
  fireEvent.load(picture);
  const { width, height } = screen.getByTestId("media-box").style;
  expect(Number.parseFloat(width) / Number.parseFloat(height)).toBeCloseTo(1.5, 1);
});

describe("an own album", () => {
  // Spreading the string gives three photos with the ids a, b and c in one group.
  const collage = [..."abc"].map((id) =>
    aMessage(id, { ...asMedia("photo"), status: "sending", groupId: "g" }),
  );

  it("offers to cancel only what is not yet uploaded, and retries only what failed", () => {
    const [onCancelSend, onRetrySend] = [vi.fn(), vi.fn()];
    show(collage[0]!, { collage, onCancelSend, onRetrySend });
    queued("a", { phase: "uploaded" });
    queued("b", { phase: "uploading" });
    queued("c", { phase: "failed" });
    // getByRole throws on more than one match, so this press also proves that only the uploading
    // tile has a cancel button.
    press("Отменить отправку");
    expect(onCancelSend).toHaveBeenCalledExactlyOnceWith(collage[1]);

    // With b uploaded nothing is left in progress, so the album's mode turns from sending to
    // failed.
    queued("b", { phase: "uploaded" });
    expect(screen.getByText("Не отправлено: 1")).toBeTruthy();
    press("Повторить");
    expect(onRetrySend).toHaveBeenCalledExactlyOnceWith(collage[2]);
  });

  it("counts its bytes", () => {
    // The entry without a phase counts in full, the upload by half and the queued one not at all:
    // 100 + 50 + 0 = 150.
    const entries: AlbumEntry[] = [
      { bytes: 100 },
      { phase: "uploading", bytes: 100, progress: 0.5 },
      { phase: "queued", bytes: 100 },
    ];
    expect(summarizeAlbum(entries)).toMatchObject({ done: 1, total: 3, sentBytes: 150, totalBytes: 300 });
  });

  // The time is fixed at 0, so floodUntil reads as the wait itself. A network wait outranks a
  // failure, and an active upload outranks a wait.
  it.each<[AlbumEntry[], unknown]>([
    [[{ phase: "paused" }, { phase: "waiting" }], "paused"],
    [[{ phase: "waiting", floodUntil: 1500 }, {}], { waitServer: 2 }],
    [[{ phase: "waiting" }, { phase: "failed" }], "waitNetwork"],
    [[{ phase: "waiting" }, { phase: "uploading" }], "sending"],
    [[{ phase: "sending" }, {}], "done"],
  ])("of %j is %j", (entries, mode) => {
    expect(summarizeAlbum(entries, 0).mode).toEqual(mode);
  });
});
