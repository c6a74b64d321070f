/*
 * Opens upload addresses for the two sizes of a picture and decides how long the files live. A new
 * slot's blobs carry their owner and expire after a day. Setting the avatar checks that both sizes
 * came from that owner, then lifts their expiry and gives the picture before it thirty days more.
 */
import type { AvatarSlots } from "../../src/wire/records";
import type { Backend } from "../backend";
import { refuse } from "../core/refusal";
import { randomHex } from "../core/secrets";
import { DAY_MS } from "../core/time";
import { keepBlobUntil, openUpload, uploadedSize } from "./blobs";

export const AVATAR_PROVIDER = "l";
export const AVATAR_MAX_BYTES = 2097152;
const UNUSED_PICTURE_LIFE_MS = DAY_MS;
/** Devices that have been offline still ask for the old picture. */
const REPLACED_PICTURE_LIFE_MS = 30 * DAY_MS;

/** An id tells what its picture was uploaded for: a mood's files live by other rules than an avatar's. */
const ID_PREFIXES = { avatar: `${AVATAR_PROVIDER}_a`, mood: `${AVATAR_PROVIDER}_m` };

type PictureUse = keyof typeof ID_PREFIXES;

/**
 * Cuts off the provider and the underscore: "l_a12" becomes "a12". The letter for the use stays,
 * so avatar and mood files can't share a name.
 */
const codeOf = (avatarId: string) => avatarId.slice(AVATAR_PROVIDER.length + 1);

export function fileNamesOf(avatarId: string): [full: string, small: string] {
  return [`${codeOf(avatarId)}.jpg`, `${codeOf(avatarId)}_sm.jpg`];
}

export const clipNameOf = (moodId: string) => `${codeOf(moodId)}.mp4`;

export function openPictureSlot(
  backend: Backend,
  origin: string,
  ownerId: string,
  name: string,
  size: number,
): string {
  const expiresAt = backend.now() + UNUSED_PICTURE_LIFE_MS;
  // The owner is stored with the blob, not only with the ticket, because isUploadedBy still needs
  // it once the ticket is gone.
  return openUpload(backend, origin, { name, size, expiresAt, pictureOf: ownerId });
}

export function openAvatarSlots(
  backend: Backend,
  origin: string,
  ownerId: string,
  { sizeFull, sizeSmall }: { sizeFull: number; sizeSmall: number },
  use: PictureUse = "avatar",
): AvatarSlots {
  // The larger of the two decides, before any address is handed out. Exactly the limit is
  // accepted.
  if (Math.max(sizeFull, sizeSmall) > AVATAR_MAX_BYTES)
    refuse("AVATAR_TOO_LARGE", { limit: AVATAR_MAX_BYTES });

  const avatarId = ID_PREFIXES[use] + randomHex();
  const [full, small] = fileNamesOf(avatarId);
  return {
    avatarId,
    uploadUrl: openPictureSlot(backend, origin, ownerId, full, sizeFull),
    uploadUrlSmall: openPictureSlot(backend, origin, ownerId, small, sizeSmall),
    maxBytes: AVATAR_MAX_BYTES,
  };
}

/**
 * Undefined keeps both files until they are removed. A name that has no blob is passed over.
 */
function setExpiry(backend: Backend, avatarId: string, expiresAt: number | undefined): void {
  for (const name of fileNamesOf(avatarId)) keepBlobUntil(backend, name, expiresAt);
}

export const isUploadedBy = (backend: Backend, avatarId: string, ownerId: string, use: PictureUse) =>
  avatarId.startsWith(ID_PREFIXES[use]) &&
  fileNamesOf(avatarId).every(
    (name) =>
      backend.state.blobs.get(name)?.pictureOf === ownerId && uploadedSize(backend, name) !== undefined,
  );

/** The owner is an account or a group. */
export function setAvatar(
  backend: Backend,
  owner: { id: string; avatarId?: string | null },
  avatarId: string | null,
): void {
  if (avatarId !== null && !isUploadedBy(backend, avatarId, owner.id, "avatar")) refuse("INPUT_INVALID");
  // The old picture's expiry is set before the new one's is lifted. When both are the same
  // picture, it therefore stays for good; in the other order it would vanish after thirty days.
  if (owner.avatarId) setExpiry(backend, owner.avatarId, backend.now() + REPLACED_PICTURE_LIFE_MS);
  if (avatarId) setExpiry(backend, avatarId, undefined);
  owner.avatarId = avatarId;
}
