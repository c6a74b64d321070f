import { type ApiTransport, apiTransport } from "../../session/transport/apiTransport";
import { change, mutation } from "../../session/transport/pts";

export function createLiveLocationApi({ get, post }: ApiTransport) {
  return {
    /** Joins the conversation's session instead when one runs already. */
    share: (conversationId: string, periodMinutes: number, newSessionId: string) =>
      mutation(post("/api/liveLocation.share", { conversationId, periodMinutes, newSessionId })),
    async update(sessionId: string, ciphertext: string): Promise<void> {
      await post("/api/liveLocation.update", { sessionId, ciphertext });
    },
    stop: (sessionId: string) => change(post("/api/liveLocation.stop", { sessionId })),
    getStates: async (conversationId: string) =>
      (await get("/api/liveLocation.getStates", { params: { conversationId } })).data,
  };
}

export const liveLocationApi = createLiveLocationApi(apiTransport);
