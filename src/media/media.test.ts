/*
 * Runs the media code against testPlatform, whose files, permission answers, native modules and
 * gallery stand in for the device's. Tables cover the pure rules for compressing, measuring,
 * downloading and naming. The other tests let real calls run and then compare what is left behind:
 * the file tree, the prompts that were asked, the gallery's entries. The last group follows a
 * picked file that was never sent through the start-up sweep, the queue, a wipe and a discard.
 */
import { beforeEach, describe, expect, it, vi } from "vitest";
import { removeAccountMedia, unsentDir } from "../chatdata/files/mediaDirectory";
import { readSettings } from "../foundation/settings";
import { cacheDir } from "../platform/files";
import { setItem } from "../platform/keyValueStore";
import { testPlatform } from "../platform/testing";
import { setActiveAccount } from "../session/account/accountScope";
import { apiTransport } from "../session/transport/apiTransport";
import { AUTO_DOWNLOAD_MAX_BYTES, type Showing, shouldDownloadOnShow } from "./download/downloadRules";
import { exportNameOf, exportToGalleryIfEnabled } from "./galleryExport";
import { useMediaSettingsStore } from "./mediaSettingsStore";
import { requestCameraPermission, requestPermission, requestPermissionAfter } from "./permissions";
import { computeWaveformForEnvelope, getAudioAnalysis } from "./prepare/audioAnalysis";
import { pickVideoTranscodeParams, videoDimensions } from "./prepare/video";
import { sweepQueueTempFiles } from "./queue/uploadStep";
import { chatMediaApi } from "./transfer/chatMediaApi";
import {
  clearUnsentFiles,
  discardPickedCopy,
  giveBack,
  sweepUnsentFiles,
  takeForSending,
} from "./unsentFiles";

// Several tests compare the whole file tree or the whole list of prompts, so anything left by an
// earlier test would fail them.
beforeEach(() => testPlatform.reset());

// The default budget is (2500 + 128) kbit/s × 10,000 ms / 8 = 3,285,000 bytes: that size still
// goes as it is, and one byte more is compressed. Without a length even an empty video is
// compressed.
it.each([
  [3_285_000, 10_000, "original"],
  [3_285_001, 10_000, "compress"],
  [0, undefined, "compress"],
])("a video of %i bytes and %s ms goes as %s", (sizeBytes, durationMs, kind) => {
  expect(pickVideoTranscodeParams(undefined, { sizeBytes, durationMs }).kind).toBe(kind);
});

// An upright preview turns the sideways 1920x1080 into 1080x1920. Without a preview the picked
// size stands, and a picked size without a usable width and height gives way to the preview's.
it.each([
  [
    { width: 1920, height: 1080 },
    { width: 288, height: 512 },
    { width: 1080, height: 1920 },
  ],
  [{ width: 1920, height: 1080 }, undefined, { width: 1920, height: 1080 }],
  [{ width: 0 }, { width: 288, height: 512 }, { width: 288, height: 512 }],
])("a video picked as %j with the preview %j is %j", (picked, preview, size) => {
  expect(videoDimensions(picked, preview)).toEqual(size);
});

it("a file is forwarded although the first answer was lost", async () => {
  // The call is awaited only after the timers have run: with fake timers, a pause before the
  // second try would not end by itself.
  vi.useFakeTimers();
  const post = vi.spyOn(apiTransport, "post").mockRejectedValueOnce(new Error("Network Error"));
  post.mockResolvedValueOnce({ status: 200, data: { blobId: "copy" }, headers: {} });
  const copying = chatMediaApi.forwardMedia("film", "group");
  await vi.runAllTimersAsync();
  vi.useRealTimers();
  expect((await copying).data).toEqual({ blobId: "copy" });
});

/**
 * The size is exactly the limit, which still downloads; the table's second row adds one byte and
 * does not.
 */
const photo = { mediaKind: "photo", size: AUTO_DOWNLOAD_MAX_BYTES } as const;
const video = { mediaKind: "video", size: 1 } as const;

// The clock stands at 30,000 ms. A failure at 1 is 29,999 ms old and blocks a new try, one at 0 is
// 30,000 ms old and does not. A failure dated in the future, as after the clock was set back, does
// not block either. A video starts no download when missing, but one that was downloading with
// nothing in flight is taken up again.
it.each<[Partial<Showing>, boolean]>([
  [{ state: "missing" }, true],
  [{ state: "missing", media: { ...photo, size: photo.size + 1 } }, false],
  [{ state: "missing", media: video }, false],
  [{ state: "downloading", media: video }, true],
  [{ state: "downloading", inFlight: true }, false],
  [{ state: "failed", lastFailedAt: 1 }, false],
  [{ state: "failed", lastFailedAt: 0 }, true],
  [{ state: "failed", lastFailedAt: 3_600_000 }, true],
  [{ state: "expired" }, false],
])("showing %j starts a download: %s", (showing, expected) => {
  expect(shouldDownloadOnShow({ media: photo, inFlight: false, now: 30_000, ...showing })).toBe(expected);
});

it("analyses a sound once, for all who ask, and keeps the result beside it", async () => {
  const analyze = vi.fn(async () => ({ waveform: [0.126, 1.4], bands: 12, frameMs: 20, spectro: [] }));
  testPlatform.native.set("AudioAnalyzer", { analyze });
  const path = `${cacheDir}/song.mp3`;
  // Both ask before the analysis is done, so they have to share one running promise for the
  // analyzer to be called once. 0.126 is rounded to 0.13 and 1.4 is cut to 1. The sound itself was
  // never put on the disk, so the tree holds the result alone.
  const [levels] = await Promise.all([computeWaveformForEnvelope(path), getAudioAnalysis(path)]);
  expect([levels, analyze.mock.calls.length, testPlatform.files.tree()]).toEqual([
    [0.13, 1],
    1,
    [`${path}.analysis.json`],
  ]);
});

it("shows one prompt at a time, and none for a declined confirmation or a blocked camera", async () => {
  // Keeps the confirmation open until the test answers it, so the first request holds the queue
  // and the microphone's has to wait behind it.
  let answer = (_: boolean) => {};
  const confirmation = new Promise<boolean>((resolve) => {
    answer = resolve;
  });
  const prompts = [
    requestPermissionAfter("READ_CONTACTS", () => confirmation),
    requestPermission("RECORD_AUDIO"),
  ];
  testPlatform.permissions.set("CAMERA", "blocked");
  // A blocked camera is settled by the check alone. Had it joined the queue, this await would
  // hang, because the confirmation ahead of it is answered only afterwards.
  expect([await requestCameraPermission(), testPlatform.permissions.asked]).toEqual([false, []]);
  answer(false);
  expect([await Promise.all(prompts), testPlatform.permissions.asked]).toEqual([
    [null, "granted"],
    ["RECORD_AUDIO"],
  ]);
});

it("copies photos and videos to the gallery, under harmless names, until that is switched off", async () => {
  // The plain file must leave no entry, and "../a" must come out as "a", without its way out of
  // the folder.
  for (const kind of ["photo", "file", "videoNote"] as const)
    await exportToGalleryIfEnabled(kind, "/a", "../a", "");
  await Promise.all([setItem("media.saveToGallery", "false"), setItem("media.voiceRate", "1.25")]);
  await readSettings();
  await exportToGalleryIfEnabled("photo", "/a", "a", "");
  // The list must have exactly these two entries, so it also shows that the photo exported after
  // the switch-off was not added. A stored rate of 1.25 is not accepted and reads as 1.
  expect(testPlatform.gallery).toMatchObject([{ collection: "image", name: "a" }, { collection: "video" }]);
  expect(useMediaSettingsStore.getState().voiceRate).toBe(1);
});

// An ending that contradicts the type is replaced, while earlier dots stay: "Way.home.PNG" becomes
// "Way.home.jpg". The ".05" of "Lake 12.05" belongs to the name, so the new ending is added behind
// it.
it.each([
  ["Way.home.PNG", "image/jpeg", "Way.home.jpg"],
  ["IMG_1.mov", "video/mp4", "IMG_1.mp4"],
  ["Lake 12.05", "image/jpeg", "Lake 12.05.jpg"],
  ["scan.tiff", "image/tiff", "scan.tiff"],
  [undefined, "image/jpeg", "id.jpg"],
])("exports %s of type %s as %s", (fileName, mime, exported) => {
  expect(exportNameOf("id", { fileName, mime })).toBe(exported);
});

// The age comes from the number that begins the name. At 3,660,000 ms, 60000 is exactly one hour
// old and stays, while 59999 is one millisecond older and goes. A name with another ending, or
// without a leading number, stays whatever its age.
it("sweeps only the encrypted copies that are over an hour old", async () => {
  const kept = ["1-ab.txt", "60000-ab.enc", "dl-1.enc"].map((name) => `${cacheDir}/${name}`);
  for (const path of [...kept, `${cacheDir}/59999-ab.enc`]) testPlatform.files.put(path, "");
  await sweepQueueTempFiles(61 * 60_000);
  expect(testPlatform.files.tree()).toEqual(kept);
});

describe("what was never sent", () => {
  const inCache = (...names: string[]) => names.map((name) => `${cacheDir}/${name}`);
  const unsent = inCache(
    "mood-a.mp4",
    "photo-edit-1.jpg",
    "videonote-a.mp4",
    "videonote-rec/a.mp4",
    "voice-a.m4a",
  );
  // These must outlive every sweep, although "photo-edit-fonts" begins like the "photo-edit-1.jpg"
  // that is removed.
  const others = inCache("avatars/a.jpg", "photo-edit-fonts/a.ttf");
  const put = (paths: string[], hoursAgo = 0) => {
    for (const path of paths) testPlatform.files.put(path, "", Date.now() - hoursAgo * 3_600_000);
  };

  it("goes at the next start, unless it waits in the queue", async () => {
    // The folder of unsent files belongs to the active account, so the account is set before
    // unsentDir is asked.
    await setActiveAccount("anna");
    const inQueue = (name: string) => unsentDir().then((folder) => `${folder}/${name}`);
    const picked = inCache("picked/a/a.jpg", "images/a.jpg", "videos/a.mp4");
    const queued = [...inCache("picked/b/b.jpg", "voice-b.m4a"), await inQueue("b")];
    // Named like the files that are swept, these are spared only for their fresh date.
    const fromThisRun = inCache("picked/c/c.jpg", "voice-c.m4a");
    put([...unsent, ...picked, await inQueue("a"), ...others, ...queued], 1);
    put(fromThisRun);
    await sweepUnsentFiles(queued);
    expect(testPlatform.files.tree()).toEqual([...others, ...queued, ...fromThisRun].sort());
  });

  it("waits for the queue among its account's files, which only that account's wipe removes", async () => {
    await setActiveAccount("anna");
    const [srcPath, elsewhere] = inCache("picked/a/a.jpg", "shared/a/a.jpg") as [string, string];
    put([srcPath, elsewhere]);
    const photo = { mediaKind: "photo", srcPath, pick: { mime: "image/jpeg" } } as const;
    // Taking the photo and giving it back must leave the tree as it was, with the file at its old
    // path.
    await giveBack(await takeForSending(photo), photo);
    expect(testPlatform.files.tree()).toEqual([srcPath, elsewhere]);

    const taken = await takeForSending(photo);
    // At its picked path the photo would fall to clearUnsentFiles; in the account's folder it
    // survives that and the wipe of another account.
    await Promise.all([clearUnsentFiles(), removeAccountMedia("boris")]);
    expect(testPlatform.files.tree()).toEqual([elsewhere, taken.srcPath].sort());
    await removeAccountMedia("anna");
    expect(testPlatform.files.tree()).toEqual([elsewhere]);
  });

  it("goes at once in a wipe, with the picked copies and the editor's working copy", async () => {
    // The files are dated now, and still go: unlike the start-up sweep, a wipe does not spare what
    // is fresh.
    put([...unsent, ...others, ...inCache("picked/a/a.jpg", "images/a.jpg", "videos/a.mp4")]);
    await clearUnsentFiles();
    expect(testPlatform.files.tree()).toEqual(others);
  });

  it("takes the picker's copy with it, and no file from elsewhere", async () => {
    const paths = inCache("picked/a/a.jpg", "shared/a/a.jpg");
    put(paths);
    await Promise.all(paths.map(discardPickedCopy));
    expect(testPlatform.files.tree()).toEqual(inCache("shared/a/a.jpg"));
  });
});
