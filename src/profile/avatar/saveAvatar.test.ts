/*
 * Runs the real cutting and scaling on a small picture written to the cache, with the server calls
 * and the upload to storage mocked. One table checks that each way a mood can end leaves no
 * scratch picture behind, and the other that a change of user stops the upload before any address
 * is asked for.
 */
import { beforeEach, expect, it, vi } from "vitest";
import { landscapeJpeg } from "../../../tests/support/pictures";
import { cacheDir, exists, writeBytes } from "../../platform/files";
import * as images from "../../platform/images";
import { beginStay, endStay } from "../../session/account/stay";
import { appConfig, useAppConfigStore } from "../../session/config/appConfigStore";
import * as storage from "../../uikit/avatars/putToPresigned";
import { moodPhotoApi } from "../moods/moodPhotoApi";
import { useMoodPhotosStore } from "../moods/moodPhotosStore";
import { uploadMoodPhoto } from "../moods/uploadMoodPhoto";
import { IDENTITY_TRANSFORM } from "./cropGeometry";
import { saveAvatar } from "./saveAvatar";

const PHOTO = `${cacheDir}/photo.jpg`;
/**
 * At scale 1 the circle spans the shorter side, so the cut is the middle 60 by 60 of the 80 by 60
 * picture.
 */
const FRAMING = { transform: IDENTITY_TRANSFORM, circleDiameter: 300, image: { w: 80, h: 60 } };
const CONFIG = appConfig();

beforeEach(async () => {
  vi.clearAllMocks();
  await writeBytes(PHOTO, landscapeJpeg({ width: 80, height: 60 }));
  useMoodPhotosStore.setState(useMoodPhotosStore.getInitialState());
  beginStay("anna");
  // One case below lowers the size limit, so the config is put back before each test.
  useAppConfigStore.setState({ config: CONFIG });
  vi.spyOn(storage, "putToPresigned").mockResolvedValue();
  vi.spyOn(moodPhotoApi, "requestUploadUrls").mockResolvedValue({
    moodId: "m",
    uploadUrl: "full",
    uploadUrlSmall: "small",
    maxVideoBytes: 1,
  });
  vi.spyOn(moodPhotoApi, "save").mockResolvedValue({
    photos: [],
    activeMoodId: null,
    activeUntil: null,
    maxSlots: 5,
  });
});

// The second item of a row runs right after the save has begun, while its first awaited step is
// still pending. A limit of 100 bytes set that late still counts, because the limit is read after
// the cut.
it.each([
  ["saved", () => {}],
  ["The user who began this has signed out.", endStay],
  ["tooLarge", () => useAppConfigStore.setState({ config: { ...CONFIG, avatarMaxBytes: 100 } })],
  ["offline", () => vi.mocked(storage.putToPresigned).mockRejectedValue(new Error("offline"))],
])("leaves only the picked photo behind when a mood ends as %s", async (outcome, meanwhile) => {
  const makers = [vi.spyOn(images, "resizeImage"), vi.spyOn(images, "cropImage")];
  const saving = saveAvatar({ uri: `file://${PHOTO}`, target: "mood" }, FRAMING);
  meanwhile();
  expect(await saving.catch(({ message }) => message)).toBe(outcome);
  expect(useMoodPhotosStore.getState().loaded).toBe(outcome === "saved");

  const made = await Promise.all(makers.flatMap(({ mock }) => mock.results.map(({ value }) => value)));
  // Without a least number the loop below would also pass if no picture had been made.
  expect(made.length).toBeGreaterThanOrEqual(3);
  for (const { path } of made) expect(await exists(path)).toBe(false);
  expect(await exists(PHOTO)).toBe(true);
});

it.each([
  ["cut", () => saveAvatar({ uri: PHOTO, target: "mood" }, FRAMING)],
  ["scaled", () => uploadMoodPhoto({ kind: "photo", uri: PHOTO }, "smile")],
])("never makes a photo the mood of somebody who signs in while it is being %s", async (_, save) => {
  const saving = save();
  // Somebody is signed in again by the time the work goes on, so a check for just any signed-in
  // user would let the photo through.
  endStay();
  beginStay("boris");
  await expect(saving).rejects.toThrow("signed out");
  expect(moodPhotoApi.requestUploadUrls).not.toHaveBeenCalled();
});
