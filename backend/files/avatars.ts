import type { AvatarSlots } from "../../src/wire/records";
import type { Backend } from "../backend";
import { refuse } from "../core/refusal";
import { randomHex } from "../core/secrets";
import { DAY_MS } from "../core/time";
import type { Account } from "../state/account";
import { keepBlobUntil, openUpload, uploadedSize } from "./blobs";

export const AVATAR_PROVIDER = "l";
export const AVATAR_MAX_BYTES = 2097152;
const UNUSED_PICTURE_LIFE_MS = DAY_MS;
/** Devices that have been offline still ask for the old picture. */
const REPLACED_PICTURE_LIFE_MS = 30 * DAY_MS;

function fileNamesOf(avatarId: string): [full: string, small: string] {
  const code = avatarId.slice(AVATAR_PROVIDER.length + 1);
  return [`${code}.jpg`, `${code}_sm.jpg`];
}

export function openAvatarSlots(
  backend: Backend,
  origin: string,
  ownerId: string,
  { sizeFull, sizeSmall }: { sizeFull: number; sizeSmall: number },
): AvatarSlots {
  if (Math.max(sizeFull, sizeSmall) > AVATAR_MAX_BYTES)
    refuse("AVATAR_TOO_LARGE", { limit: AVATAR_MAX_BYTES });

  const expiresAt = backend.now() + UNUSED_PICTURE_LIFE_MS;
  const openSlot = (name: string, size: number) =>
    openUpload(backend, origin, { name, size, expiresAt, pictureOf: ownerId });
  const avatarId = `${AVATAR_PROVIDER}_${randomHex()}`;
  const [full, small] = fileNamesOf(avatarId);
  return {
    avatarId,
    uploadUrl: openSlot(full, sizeFull),
    uploadUrlSmall: openSlot(small, sizeSmall),
    maxBytes: AVATAR_MAX_BYTES,
  };
}

function setExpiry(backend: Backend, avatarId: string, expiresAt: number | undefined): void {
  for (const name of fileNamesOf(avatarId)) keepBlobUntil(backend, name, expiresAt);
}

const isUploadedBy = (backend: Backend, avatarId: string, ownerId: string) =>
  avatarId.startsWith(`${AVATAR_PROVIDER}_`) &&
  fileNamesOf(avatarId).every(
    (name) =>
      backend.state.blobs.get(name)?.pictureOf === ownerId && uploadedSize(backend, name) !== undefined,
  );

export function setAvatar(backend: Backend, account: Account, avatarId: string | null): void {
  if (avatarId !== null && !isUploadedBy(backend, avatarId, account.id)) refuse("INPUT_INVALID");
  if (account.avatarId) setExpiry(backend, account.avatarId, backend.now() + REPLACED_PICTURE_LIFE_MS);
  if (avatarId) setExpiry(backend, avatarId, undefined);
  account.avatarId = avatarId;
}
