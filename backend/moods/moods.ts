// A mood is a picture, perhaps with a clip, that its owner keeps in a slot and shows on the card for some hours.

import type { MoodFileSizes, MoodPhotoSet, MoodUploadUrls } from "../../src/wire/moods";
import { accountOf } from "../accounts/accounts";
import { appConfig } from "../accounts/configuration";
import type { Backend, Caller } from "../backend";
import { announceCard } from "../chats/audience";
import { watchersOf } from "../contacts/presence";
import { isRecord } from "../core/checks";
import { countNews } from "../core/flood";
import { describeCrash, refuse } from "../core/refusal";
import { HOUR_MS, iso, SECOND_MS } from "../core/time";
import { clipNameOf, fileNamesOf, isUploadedBy, openAvatarSlots, openPictureSlot } from "../files/avatars";
import { keepBlobUntil, removeBlob, uploadedSize } from "../files/blobs";
import type { Account } from "../state/account";
import { appendUpdate } from "../updates/log";

const MAX_SLOTS = 5;
/**
 * 10 MiB, that is 10 * 1024 * 1024.
 */
const MAX_CLIP_BYTES = 10485760;
const DEFAULT_MAX_HOURS = 48;

const photosOf = (account: Account) => account.moodPhotos ?? [];

/**
 * Looks only among the account's own moods, so an id that belongs to someone else is refused like
 * an unknown one.
 */
const photoOf = (account: Account, moodId: string) =>
  photosOf(account).find(({ id }) => id === moodId) ?? refuse("MOOD_PHOTO_NOT_FOUND");

/**
 * The photos and the active mood are separate: with nothing shown, both activeMoodId and
 * activeUntil are null while the photos remain.
 */
export function moodSetOf(account: Account): MoodPhotoSet {
  const { id = null, until = null } = account.mood ?? {};
  return { photos: photosOf(account), activeMoodId: id, activeUntil: until, maxSlots: MAX_SLOTS };
}

/**
 * Only an explicit false turns moods off; a missing or malformed features entry leaves them on.
 * Clearing and deleting do not ask this, so a mood can be taken off even while the feature is
 * disabled.
 */
function requireEnabled(backend: Backend): void {
  const { features } = appConfig(backend);
  if (isRecord(features) && features.moodPhotos === false) refuse("MOOD_PHOTOS_DISABLED");
}

function requireFreeSlot(backend: Backend, account: Account): void {
  requireEnabled(backend);
  if (photosOf(account).length >= MAX_SLOTS) refuse("MOOD_SLOTS_FULL");
}

/**
 * Gives out the upload addresses but takes no slot. A slot is taken in saveMood, which therefore
 * checks for a free one again.
 */
export function openMoodSlots(
  backend: Backend,
  origin: string,
  account: Account,
  { sizeVideo, ...sizes }: MoodFileSizes,
): MoodUploadUrls {
  requireFreeSlot(backend, account);
  // Checked before any slot is opened, so a clip that is too large leaves no half-opened set
  // behind.
  if (sizeVideo && sizeVideo > MAX_CLIP_BYTES) refuse("AVATAR_TOO_LARGE", { limit: MAX_CLIP_BYTES });
  const {
    avatarId: moodId,
    uploadUrl,
    uploadUrlSmall,
  } = openAvatarSlots(backend, origin, account.id, sizes, "mood");
  // The clip's name is derived from the id that the pictures just received, so this has to come
  // after them. Without a size, or with 0, there is no clip address.
  const uploadUrlVideo = sizeVideo
    ? openPictureSlot(backend, origin, account.id, clipNameOf(moodId), sizeVideo)
    : undefined;
  return { moodId, uploadUrl, uploadUrlSmall, uploadUrlVideo, maxVideoBytes: MAX_CLIP_BYTES };
}

/** A repeated request changes nothing. */
export function saveMood(backend: Backend, account: Account, moodId: string, kind: string): void {
  // This stands before the slot check, or repeating the save of the fifth mood would be refused
  // with MOOD_SLOTS_FULL.
  if (photosOf(account).some(({ id }) => id === moodId)) return;
  requireFreeSlot(backend, account);
  if (!isUploadedBy(backend, moodId, account.id, "mood")) refuse("MOOD_PHOTO_NOT_FOUND");

  // What counts is whether a clip did arrive, not whether one was announced when the slots were
  // opened.
  const hasVideo = uploadedSize(backend, clipNameOf(moodId)) !== undefined;
  // Undefined in place of an end time keeps the files until deleteMood removes them.
  for (const name of fileNamesOf(moodId)) keepBlobUntil(backend, name, undefined);
  if (hasVideo) keepBlobUntil(backend, clipNameOf(moodId), undefined);
  account.moodPhotos = [...photosOf(account), { id: moodId, kind, hasVideo }];
  appendUpdate(backend, account, { type: "updateMoodPhotos" });
}

/**
 * Shows a saved mood, replacing the one shown before. All checks come before countNews, so a
 * refused request does not use up the caller's allowance.
 */
export function activateMood(caller: Caller, moodId: string, hours: number): void {
  const { backend, account } = caller;
  requireEnabled(backend);
  const { moodMaxHours } = appConfig(backend);
  // The configured maximum holds only if it is a number, otherwise 48 hours apply. The maximum
  // itself is allowed.
  if (hours > (typeof moodMaxHours === "number" ? moodMaxHours : DEFAULT_MAX_HOURS)) refuse("INPUT_INVALID");
  const { id, kind = null, hasVideo } = photoOf(account, moodId);
  countNews(caller);

  // The end is stored as a moment, not a duration: 4 hours set at 10:00 give 14:00.
  account.mood = { id, kind, hasVideo, until: iso(backend.now() + hours * HOUR_MS) };
  // endDueMoods goes through this set alone, so a mood whose owner is not in it would never end by
  // itself.
  backend.state.usersInMood.add(account.id);
  announceMood(backend, account);
}

export function clearMood(backend: Backend, account: Account): void {
  // Done before the early return, so that an id left in the set without a mood is dropped too.
  backend.state.usersInMood.delete(account.id);
  if (!account.mood) return;
  account.mood = undefined;
  announceMood(backend, account);
}

export async function deleteMood(backend: Backend, account: Account, moodId: string): Promise<void> {
  const { id } = photoOf(account, moodId);
  account.moodPhotos = photosOf(account).filter((photo) => photo.id !== id);
  // clearMood already appends updateMoodPhotos by way of announceMood, so the other branch appends
  // it only when the card does not change.
  if (account.mood?.id === id) clearMood(backend, account);
  else appendUpdate(backend, account, { type: "updateMoodPhotos" });
  // The files go last, when neither the slots nor the card name them any more.
  await Promise.all([...fileNamesOf(id), clipNameOf(id)].map((name) => removeBlob(backend, name)));
}

/**
 * Three audiences learn of a change: announceCard deals with the card, the log tells the owner's
 * devices, and those who are watching get a realtime event. That event names only the user, not
 * the mood.
 */
function announceMood(backend: Backend, account: Account): void {
  announceCard(backend, account);
  appendUpdate(backend, account, { type: "updateMoodPhotos" });
  for (const watcher of watchersOf(backend, account))
    watcher.emit("realtimeEvent", { type: "userMoodChanged", userId: account.id });
}

/**
 * clearMood deletes from the set during this loop, which a JavaScript Set allows without skipping
 * other entries.
 */
function endDueMoods(backend: Backend): void {
  for (const userId of backend.state.usersInMood) {
    const account = accountOf(backend, userId);
    if (!account.mood || Date.parse(account.mood.until) <= backend.now()) clearMood(backend, account);
  }
}

/** The ends are stored, so they hold across a restart. */
export function startMoodTimer(backend: Backend): () => void {
  // An error thrown out of a timer callback would end the process, so it is logged here and the
  // next second tries again.
  const timer = setInterval(() => {
    try {
      endDueMoods(backend);
    } catch (error) {
      backend.log(`mood timer failed: ${describeCrash(error)}`);
    }
  }, SECOND_MS);
  return () => clearInterval(timer);
}
