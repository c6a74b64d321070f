/*
 * Tests the sizing of media boxes, the choice of picture and the check of a message's files. The
 * first two are pure functions fed from tables. The file check runs against the test file system,
 * with store updates and download calls recorded as one ordered list. Its memory of found paths
 * and requested posters lives in the module and outlasts a single test, so a new test needs paths
 * and posters of its own.
 */
import { describe, expect, it, vi } from "vitest";
import { aMessage, asMedia } from "../../../tests/support/messages";
import { useChatStore } from "../../chatdata/chatData";
import type { ChatMessage } from "../../chatdata/model/message";
import { downloadThumb, ensureMediaShown } from "../../media/download/download";
import { documentDir, unlink, writeText } from "../../platform/files";
import { computePhotoBubbleSize, mediaBoxWidth } from "./mediaBox";
import { verifyMediaFiles } from "./mediaFilesCheck";
import { pictureUriOf } from "./mediaStatus";

vi.mock("../../media/download/download", () => ({ ensureMediaShown: vi.fn(), downloadThumb: vi.fn() }));

// At 360 wide, 65% is 234; an inset of 98 leaves 262, of which 80% rounded down less 6 is 203. The
// last row shows that the inset can push the box below the usual minimum of 160.
it.each([
  [200, 0, 160],
  [360, 0, 234],
  [800, 98, 280],
  [360, 98, 203],
  [280, 98, 139],
])("a window %i wide with a row inset of %i gives a box of %i", (windowWidth, inset, width) => {
  expect(mediaBoxWidth(windowWidth, inset)).toBe(width);
});

// Unusable sides fall back to 4:3, so 234 / (4/3) = 175.5 becomes 176. The tall picture is capped
// at 320 and the flat one raised to 120.
it.each([
  [undefined, undefined, 176],
  [100, 0, 176],
  [1080, 1920, 320],
  [1000, 100, 120],
  [1920, 1080, 132],
  [Number.POSITIVE_INFINITY, Number.POSITIVE_INFINITY, 176],
])("a picture of %s by %s is %i high", (width, height, boxHeight) => {
  expect(computePhotoBubbleSize(width, height, 234)).toEqual({ width: 234, height: boxHeight });
});

// A ratio of 8000 to 1000 is 8, above the limit of 2, while 1600 to 1200 is about 1.33 and keeps
// its preview.
it.each([
  ["a photo by its preview", 1600, 1200, "file:///thumb"],
  ["a panorama by the photo itself, since its preview is too thin", 8000, 1000, "file:///photo"],
])("shows %s", (_, width, height, uri) => {
  const files = { mediaState: "downloaded", mediaPath: "/photo", mediaThumbPath: "/thumb" } as const;
  expect(pictureUriOf(aMessage("m", { ...asMedia("photo", { width, height }), ...files }))).toBe(uri);
});

describe("checking a message's files", () => {
  const OLD = "/old-install/Documents";
  const downloaded = (fields: Partial<ChatMessage>) =>
    aMessage("m", { ...asMedia("photo"), mediaState: "downloaded", ...fields });

  // slice(3) drops the conversation, sender and message ids, leaving the state and paths. Messages
  // are checked one after another, so the list keeps their order.
  async function effectsOf(...messages: ChatMessage[]): Promise<unknown[][]> {
    const effects: unknown[][] = [];
    useChatStore.setState({ setMediaState: (...call) => void effects.push(call.slice(3)) });
    vi.mocked(ensureMediaShown).mockImplementation(() => void effects.push(["shown"]));
    vi.mocked(downloadThumb).mockImplementation(async () => {
      effects.push(["poster"]);
      throw new Error("offline");
    });
    for (const message of messages) await verifyMediaFiles(message);
    return effects;
  }

  // Only the picture is written to disk. The thumbnail's path is still moved along, because
  // relocate does not check that it exists.
  it("follows files that moved with the documents directory, and marks lost ones", async () => {
    await writeText(`${documentDir}/moved.jpg`, "picture");
    const moved = downloaded({ mediaPath: `${OLD}/moved.jpg`, mediaThumbPath: `${OLD}/thumb.jpg` });
    expect(await effectsOf(moved, downloaded({ mediaPath: `${OLD}/lost.jpg` }))).toEqual([
      ["downloaded", `${documentDir}/moved.jpg`, `${documentDir}/thumb.jpg`],
      ["missing"],
    ]);
  });

  it("does not look again for a file that it has found, nor at messages without media", async () => {
    const mediaPath = `${documentDir}/here.jpg`;
    await writeText(mediaPath, "picture");
    // This first check stores the path as found; after the unlink the second still reports "shown"
    // rather than "missing".
    await effectsOf(downloaded({ mediaPath }));
    await unlink(mediaPath);
    const preparing = aMessage("p", { kind: "media", pendingMediaKind: "photo" });
    expect(await effectsOf(downloaded({ mediaPath }), preparing, aMessage("t"))).toEqual([["shown"]]);
  });

  // The address is remembered before the download starts, so its failure does not lead to a second
  // request. Both checks still call ensureMediaShown.
  it("asks for a poster once, even when that fails", async () => {
    vi.spyOn(console, "warn").mockImplementationOnce(() => undefined);
    const video = aMessage("v", asMedia("video", { thumb: { blobId: "b", iv: "i", sha256: "s", size: 1 } }));
    expect(await effectsOf(video, video)).toEqual([["shown"], ["poster"], ["shown"]]);
  });
});
