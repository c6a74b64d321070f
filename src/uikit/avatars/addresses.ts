/** Base addresses of the storage providers, by provider code. */
export type AvatarProviders = Readonly<Record<string, string>>;

/** The server keeps both files of every avatar and mood picture. */
export type PictureSize = "full" | "small";

const SMALL_PICTURE_MAX_POINTS = 64;

export function pictureSizeFor(points: number): PictureSize {
  return points <= SMALL_PICTURE_MAX_POINTS ? "small" : "full";
}

/** Cuts at the first underscore: the code may hold more of them. */
export function splitAvatarId(avatarId: string): { providerCode: string; code: string } | null {
  const cut = avatarId.indexOf("_");
  if (cut <= 0 || cut === avatarId.length - 1) return null;
  return { providerCode: avatarId.slice(0, cut), code: avatarId.slice(cut + 1) };
}

export function buildAvatarUrl(
  providers: AvatarProviders,
  userId: string,
  avatarId: string,
  size: PictureSize = "full",
): string | null {
  return storedFileUrl(providers, userId, avatarId, size === "small" ? "_sm.jpg" : ".jpg");
}

export function buildMoodVideoUrl(providers: AvatarProviders, userId: string, moodId: string): string | null {
  return storedFileUrl(providers, userId, moodId, ".mp4");
}

function storedFileUrl(providers: AvatarProviders, userId: string, avatarId: string, ending: string) {
  const id = splitAvatarId(avatarId);
  const base = id && Object.hasOwn(providers, id.providerCode) && providers[id.providerCode];
  return base ? `${base.replace(/\/$/, "")}/${userId}/${id.code}${ending}` : null;
}
