/*
 * Maps the wire calls for chat media onto the helpers that keep the blobs. An upload begins with a
 * reservation, whose blob id and expiry go both into the upload address and back to the caller.
 * The other calls start from blob ids, and the helpers they call get the caller along with the id.
 */
import type { MediaMethods } from "../../src/wire/media";
import { id, list, object, positive } from "../core/checks";
import { iso } from "../core/time";
import { openDownload, openUpload } from "../files/blobs";
import { deleteOwnMedia, forwardMedia, readableMedia, reserveMedia } from "../media/chatMedia";
import type { Service } from "./method";

const MAX_DELETED_AT_ONCE = 100;

export const mediaMethods: Service<keyof MediaMethods> = {
  "chat.uploadMedia": {
    verb: "POST",
    input: object({ conversationId: id, randomId: id, size: positive }),
    run(caller, request) {
      // One expiry serves the address and the answer, so the client is told the very moment with
      // which the upload was opened.
      const { id: blobId, expiresAt } = reserveMedia(caller, request);
      const uploadUrl = openUpload(caller.backend, caller.origin, {
        name: blobId,
        size: request.size,
        expiresAt,
      });
      return { uploadUrl, blobId, blobExpiresAt: iso(expiresAt) };
    },
  },
  "chat.getMediaUrl": {
    verb: "GET",
    input: object({ blobId: id }),
    // readableMedia is evaluated first, so when it throws no address is made.
    run: (caller, { blobId }) => ({
      downloadUrl: openDownload(caller.backend, caller.origin, readableMedia(caller, blobId).id),
    }),
  },
  "chat.forwardMedia": {
    verb: "POST",
    input: object({ blobId: id, toConversationId: id }),
    run: async (caller, { blobId, toConversationId }) => ({
      blobId: (await forwardMedia(caller, blobId, toConversationId)).id,
    }),
  },
  "chat.deleteMedia": {
    verb: "POST",
    input: object({ blobIds: list(id, MAX_DELETED_AT_ONCE) }),
    async run(caller, { blobIds }) {
      await deleteOwnMedia(caller, blobIds);
      return {};
    },
  },
};
