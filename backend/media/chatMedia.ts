// This folder decides who may store, fetch, copy and delete the encrypted media of a conversation.

import { limitsOf } from "../accounts/configuration";
import type { Backend, Caller } from "../backend";
import { isReadOnly, memberAccounts, membershipOf } from "../chats/conversations";
import { countNews } from "../core/flood";
import { refuse } from "../core/refusal";
import { randomHex } from "../core/secrets";
import { DAY_MS, findUnexpired } from "../core/time";
import { copyBlob, removeBlob, uploadedSize } from "../files/blobs";
import type { ChatMedia } from "../state/files";
import { appendUpdate } from "../updates/log";

const MEDIA_LIFE_MS = 90 * DAY_MS;
/**
 * After this time the same random id reserves a new blob.
 */
const REPEAT_WINDOW_MS = DAY_MS;
/** The cipher adds a tag to every piece begun, and the account's limit is on the plaintext. */
const CIPHER_PIECE_BYTES = 1024 * 1024;
const CIPHER_TAG_BYTES = 16;

/** A repeated request gets the same record. */
export function reserveMedia(
  caller: Caller,
  { conversationId, randomId, size }: { conversationId: string; randomId: string; size: number },
): ChatMedia {
  const { state, now } = caller.backend;
  checkMayPost(caller, conversationId);
  const limit = limitsOf(caller.account).chatMediaMaxBytes;
  // A piece that is only begun counts in full: a limit of 2.5 MiB makes three pieces and allows 48
  // bytes more.
  const tagBytes = Math.ceil(limit / CIPHER_PIECE_BYTES) * CIPHER_TAG_BYTES;
  if (size > limit + tagBytes) refuse("CHAT_MEDIA_TOO_LARGE", { limit });

  // With the account and conversation in the key, equal random ids from two users, or in two
  // chats, never meet.
  const key = `${caller.account.id}:${conversationId}:${randomId}`;
  const earlier = findUnexpired(state.mediaUploads, key, now());
  const reserved = earlier && state.chatMedia.get(earlier.blobId);
  // A deleted blob is not handed out again, so a repeat after a deletion gets a new record, which
  // also replaces the remembered one.
  if (reserved && !reserved.deleted) return reserved;
  const media = newMedia(caller, conversationId);
  state.mediaUploads.set(key, { blobId: media.id, expiresAt: now() + REPEAT_WINDOW_MS });
  return media;
}

/** An outsider learns nothing, not even that the blob exists. */
export function readableMedia({ backend, account }: Caller, blobId: string): ChatMedia {
  const { chatMedia, conversations } = backend.state;
  const media = findUnexpired(chatMedia, blobId, backend.now());
  // Membership is checked before the deletion mark, so an outsider gets the same answer for a
  // deleted blob as for an unknown one.
  if (!media || !conversations.get(media.conversationId)?.members.has(account.id))
    refuse("CHAT_MEDIA_NOT_FOUND");
  if (media.deleted) refuse("CHAT_MEDIA_DELETED");
  // A record exists from the reservation on, so one whose body has not been stored yet counts as
  // not found.
  return uploadedSize(backend, blobId) === undefined ? refuse("CHAT_MEDIA_NOT_FOUND") : media;
}

/** The copy is the forwarder's, and outlives a deletion of its source. */
export async function forwardMedia(
  caller: Caller,
  blobId: string,
  conversationId: string,
): Promise<ChatMedia> {
  const source = readableMedia(caller, blobId);
  // Reading the source and posting to the target are separate rights, and both are checked before
  // a record for the copy is made.
  checkMayPost(caller, conversationId);
  const copy = newMedia(caller, conversationId);
  await copyBlob(caller.backend, source.id, copy.id, copy.expiresAt);
  return copy;
}

export async function deleteOwnMedia(caller: Caller, blobIds: readonly string[]): Promise<void> {
  const { backend, account } = caller;
  const doomed = liveMedia(backend, blobIds);
  // One blob of another owner refuses the whole list, before any is deleted.
  if (doomed.some(({ ownerId }) => ownerId !== account.id)) refuse("FORBIDDEN");
  // Members get one update per conversation, so five blobs in two conversations count as two.
  countNews(caller, new Set(doomed.map(({ conversationId }) => conversationId)).size);
  await deleteMedia(backend, blobIds, "author");
}

/** Tells the members, whose devices delete their files. Ids that are unknown or deleted already are passed over. */
export async function deleteMedia(
  backend: Backend,
  blobIds: readonly string[],
  reason: "author" | "moderation",
) {
  const doomed = liveMedia(backend, blobIds);
  // The marks are set before anything is awaited, so a second call finds nothing left to delete.
  // The record itself stays, which lets `readableMedia` tell a member that the blob was deleted.
  for (const media of doomed) media.deleted = true;
  for (const conversationId of new Set(doomed.map((media) => media.conversationId))) {
    const conversation = backend.state.conversations.get(conversationId);
    const ids = doomed.filter((media) => media.conversationId === conversationId).map(({ id }) => id);
    // If the conversation is gone nobody is told, but the files are still removed below.
    for (const member of conversation ? memberAccounts(backend, conversation) : []) {
      appendUpdate(backend, member, { type: "updateChatMediaDeleted", blobIds: ids, reason });
    }
  }
  await Promise.all(doomed.map(({ id }) => removeBlob(backend, id)));
}

/**
 * Repeated ids are merged first, so a blob named twice is announced and removed once.
 */
function liveMedia({ state }: Backend, blobIds: readonly string[]): ChatMedia[] {
  return [...new Set(blobIds)]
    .flatMap((id) => state.chatMedia.get(id) ?? [])
    .filter(({ deleted }) => !deleted);
}

function checkMayPost(caller: Caller, conversationId: string): void {
  const { conversation } = membershipOf(caller, conversationId);
  if (isReadOnly(conversation, caller.account)) refuse("CONTACT_NOT_FOUND");
}

/**
 * The record is stored before any body exists. It has no deletion mark, which counts as not
 * deleted.
 */
function newMedia({ backend, account }: Caller, conversationId: string): ChatMedia {
  const media = {
    id: randomHex(),
    conversationId,
    ownerId: account.id,
    expiresAt: backend.now() + MEDIA_LIFE_MS,
  };
  backend.state.chatMedia.set(media.id, media);
  return media;
}
