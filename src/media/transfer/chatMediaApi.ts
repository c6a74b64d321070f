import { type ApiTransport, apiTransport } from "../../session/transport/apiTransport";
import type { InputOf } from "../../wire/api";

export function createChatMediaApi({ get, post }: ApiTransport) {
  return {
    uploadMedia: (body: InputOf<"chat.uploadMedia">) => post("/api/chat.uploadMedia", body),
    getMediaUrl: (blobId: string) => get("/api/chat.getMediaUrl", { params: { blobId } }),
    forwardMedia: (blobId: string, toConversationId: string) =>
      post("/api/chat.forwardMedia", { blobId, toConversationId }),
    deleteMedia: (blobIds: string[]) => post("/api/chat.deleteMedia", { blobIds }),
  };
}

export const chatMediaApi = createChatMediaApi(apiTransport);
