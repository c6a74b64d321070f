/*
 * Takes an avatar through its whole life against a running backend: two slots are requested, both
 * files are uploaded, the avatar is confirmed, read back through the cache and deleted. The
 * address for reading is built from the ids and the loaded providers, not taken from an answer of
 * the upload.
 */
import { expect, it, onTestFinished } from "vitest";
import { startTestBackend } from "./support/backend";
import { startPhone, stopPhones } from "./support/phone";
import { pngBomb } from "./support/pictures";
import { signUp } from "./support/signIn";

it("finds an uploaded avatar at the address built from its id, in both sizes", async () => {
  const backend = await startTestBackend();
  // Registered before the phone starts, so the backend is also stopped when a later step fails.
  onTestFinished(async () => {
    stopPhones();
    await backend.stop();
  });
  const phone = await startPhone("anna", {
    build: { API_BASE_URL: backend.origin },
    load: async () => ({
      files: await import("../src/platform/files"),
      ...(await import("../src/uikit/avatars/addresses")),
      ...(await import("../src/uikit/avatars/avatarApi")),
      ...(await import("../src/uikit/avatars/avatarFiles")),
      ...(await import("../src/uikit/avatars/providersStore")),
      ...(await import("../src/uikit/avatars/putToPresigned")),
    }),
  });
  const userId = await signUp(phone, backend, "annushka");
  const { cacheDir, writeBytes, readBytes } = phone.files;
  // The two pictures are made differently, so a mix-up of the sizes shows in the comparison of
  // bytes below.
  const pictures = { full: pngBomb(16), small: pngBomb(8) };
  await writeBytes(`${cacheDir}/full.jpg`, pictures.full);
  await writeBytes(`${cacheDir}/small.jpg`, pictures.small);

  const slots = await phone.requestUploadUrls({
    sizeFull: pictures.full.length,
    sizeSmall: pictures.small.length,
  });
  await phone.putToPresigned(slots.uploadUrl, `file://${cacheDir}/full.jpg`, slots.maxBytes);
  await phone.putToPresigned(slots.uploadUrlSmall, `file://${cacheDir}/small.jpg`, slots.maxBytes);
  // Confirming comes after both uploads, and makes the slot's id the user's avatar.
  expect((await phone.confirmAvatar(slots.avatarId)).user.avatarId).toBe(slots.avatarId);

  // The providers have to be loaded first, because the address is built from them.
  await phone.useAvatarProvidersStore.getState().load();
  const { providers } = phone.useAvatarProvidersStore.getState();
  for (const size of ["full", "small"] as const) {
    const url = phone.buildAvatarUrl(providers, userId, slots.avatarId, size)!;
    const file = await phone.ensureCachedAvatar(url, userId, slots.avatarId, size);
    expect(Buffer.from(await readBytes(file!))).toEqual(pictures[size]);
  }

  expect((await phone.deleteAvatar()).user.avatarId).toBeNull();
});
