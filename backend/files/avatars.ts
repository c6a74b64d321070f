import type { AvatarSlots } from "../../src/wire/records";
import type { Backend } from "../backend";
import { refuse } from "../core/refusal";
import { randomHex, randomToken } from "../core/secrets";
import { DAY_MS, HOUR_MS } from "../core/time";
import type { Account } from "../state/account";

export const AVATAR_PROVIDER = "l";
export const AVATAR_MAX_BYTES = 2097152;
const UPLOAD_TICKET_LIFE_MS = HOUR_MS;
const UNUSED_PICTURE_LIFE_MS = DAY_MS;
/** Devices that have been offline still ask for the old picture. */
const REPLACED_PICTURE_LIFE_MS = 30 * DAY_MS;

function fileNamesOf(avatarId: string): [full: string, small: string] {
  const code = avatarId.slice(AVATAR_PROVIDER.length + 1);
  return [`${code}.jpg`, `${code}_sm.jpg`];
}

const picturesOf = ({ state }: Backend, avatarId: string) =>
  fileNamesOf(avatarId).map((fileName) => state.pictures.get(fileName));

export function openAvatarSlots(
  { state, now }: Backend,
  origin: string,
  ownerId: string,
  { sizeFull, sizeSmall }: { sizeFull: number; sizeSmall: number },
): AvatarSlots {
  if (Math.max(sizeFull, sizeSmall) > AVATAR_MAX_BYTES)
    refuse("AVATAR_TOO_LARGE", { limit: AVATAR_MAX_BYTES });

  function openSlot(fileName: string, size: number) {
    const ticket = randomToken();
    state.pictures.set(fileName, { ownerId, uploaded: false, expiresAt: now() + UNUSED_PICTURE_LIFE_MS });
    state.uploadTickets.set(ticket, { fileName, size, expiresAt: now() + UPLOAD_TICKET_LIFE_MS });
    return `${origin}/blob/${ticket}`;
  }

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
  for (const picture of picturesOf(backend, avatarId)) if (picture) picture.expiresAt = expiresAt;
}

const isUploadedBy = (backend: Backend, avatarId: string, ownerId: string) =>
  avatarId.startsWith(`${AVATAR_PROVIDER}_`) &&
  picturesOf(backend, avatarId).every((picture) => picture?.uploaded && picture.ownerId === ownerId);

export function setAvatar(backend: Backend, account: Account, avatarId: string | null): void {
  if (avatarId !== null && !isUploadedBy(backend, avatarId, account.id)) refuse("INPUT_INVALID");
  if (account.avatarId) setExpiry(backend, account.avatarId, backend.now() + REPLACED_PICTURE_LIFE_MS);
  if (avatarId) setExpiry(backend, avatarId, undefined);
  account.avatarId = avatarId;
}

export async function dropExpiredPictures({ state, blobs, now }: Backend): Promise<void> {
  for (const [fileName, { expiresAt }] of state.pictures) {
    if (expiresAt === undefined || expiresAt > now()) continue;
    state.pictures.delete(fileName);
    await blobs.remove(fileName);
  }
}
