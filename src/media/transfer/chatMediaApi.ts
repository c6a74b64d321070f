/*
 * Names the chat media endpoints and shapes their arguments, so callers hand over plain ids. The
 * transport is a parameter: the shared instance at the end is built over `apiTransport`, and
 * another can be passed in its place.
 */
import { type ApiTransport, apiTransport } from "../../session/transport/apiTransport";
import type { InputOf } from "../../wire/api";

export function createChatMediaApi({ get, post, postUntilAnswered }: ApiTransport) {
  return {
    uploadMedia: (body: InputOf<"chat.uploadMedia">) => post("/api/chat.uploadMedia", body),
    getMediaUrl: (blobId: string) => get("/api/chat.getMediaUrl", { params: { blobId } }),
    /** A second call only makes one more copy, which expires unread. */
    forwardMedia: (blobId: string, toConversationId: string) =>
      postUntilAnswered("/api/chat.forwardMedia", { blobId, toConversationId }),
    deleteMedia: (blobIds: string[]) => post("/api/chat.deleteMedia", { blobIds }),
  };
}

export const chatMediaApi = createChatMediaApi(apiTransport);
