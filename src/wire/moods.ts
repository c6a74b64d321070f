import type { Empty, Get, Post, WithPts } from "./method";
import type { IsoTime } from "./records";

/** In the order of the kind picker. */
export const MOOD_KIND_CODES = [
  "wink",
  "smile",
  "angry",
  "cry",
  "kiss",
  "surprised",
  "cute",
  "sleepy",
  "laugh",
  "custom",
] as const;

export interface MoodPhoto {
  /** It is also the avatar id under which the mood's pictures are served. */
  id: string;
  kind?: string | null;
  hasVideo: boolean;
}

export interface MoodPhotoSet extends WithPts {
  photos: MoodPhoto[];
  activeMoodId: string | null;
  activeUntil: IsoTime | null;
  maxSlots: number;
}

/** In bytes. */
export interface MoodFileSizes {
  sizeFull: number;
  sizeSmall: number;
  sizeVideo?: number;
}

export interface MoodUploadUrls {
  moodId: string;
  uploadUrl: string;
  uploadUrlSmall: string;
  uploadUrlVideo?: string;
  maxVideoBytes: number;
}

export interface MoodMethods {
  "account.uploadMoodPhoto": Post<MoodFileSizes, MoodUploadUrls>;
  "account.saveMoodPhoto": Post<{ moodId: string; kind: string }, MoodPhotoSet>;
  /** A null id takes the active mood off, and needs no hours. */
  "account.setMood": Post<{ moodId: string | null; hours?: number }, MoodPhotoSet>;
  "account.deleteMoodPhoto": Post<{ moodId: string }, MoodPhotoSet>;
  "account.getMoodPhotos": Get<Empty, MoodPhotoSet>;
}
