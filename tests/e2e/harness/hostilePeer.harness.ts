/*
 * Launches the app and sends a media message put together by hand. The bytes are encrypted and
 * uploaded in the usual way, but the envelope that describes them may say something else.
 */
import { useChatStore } from "../../../src/chatdata/chatData";
import { encodeMediaEnvelope } from "../../../src/content/envelope/encode";
import type { MediaDescriptor } from "../../../src/content/envelope/payloads";
import { sendPreparedEnvelope } from "../../../src/engine/chatEngine";
import { encryptFile } from "../../../src/engine/e2ee/crypto/nativeCrypto";
import { putEncrypted } from "../../../src/media/transfer/blobTransfer";
import { chatMediaApi } from "../../../src/media/transfer/chatMediaApi";
import { cacheDir, writeBase64 } from "../../../src/platform/files";
import { uuid } from "../../../src/platform/random";
import { launchApp } from "../../../src/shell/entry";

// The whole app, with a way to send what its own screens never would.

launchApp();

/**
 * The kind and the type must be stated; any other field of the descriptor may be.
 */
export type Claims = Pick<MediaDescriptor, "mediaKind" | "mime"> & Partial<MediaDescriptor>;

/** Sends these bytes into the only chat there is, described as the claims say. */
export async function sendForged(base64: string, claims: Claims): Promise<void> {
  // A conversation has to exist already: with none, this destructuring throws.
  const { id: conversationId, peerUserId } = Object.values(useChatStore.getState().conversations)[0]!;
  await writeBase64(`${cacheDir}/forged`, base64);
  const { path, keyB64: key, ivB64: iv, sha256B64: sha256, size } = await encryptFile(`${cacheDir}/forged`);
  const { data } = await chatMediaApi.uploadMedia({ conversationId, randomId: uuid(), size });
  await putEncrypted(data.uploadUrl, path);
  const msgId = uuid();
  // The claims come last and so win over the true values. With `size: 1` the envelope says one
  // byte, although the upload was announced with the real size.
  const media = { blobId: data.blobId, key, iv, sha256, size, ...claims };
  await sendPreparedEnvelope(
    conversationId,
    peerUserId,
    msgId,
    encodeMediaEnvelope(conversationId, msgId, media),
  );
}
