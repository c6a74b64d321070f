import { type ApiTransport, apiTransport } from "../../session/transport/apiTransport";
import { change, mutation } from "../../session/transport/pts";

export function createLiveLocationApi({ get, post, postUntilAnswered }: ApiTransport) {
  return {
    /** Joins the conversation's session instead when one runs already. */
    async share(conversationId: string, periodMinutes: number, newSessionId: string) {
      const request = { conversationId, periodMinutes, newSessionId };
      const answer = await mutation(postUntilAnswered("/api/liveLocation.share", request));
      // A second call joins the session that the first has started, and which nobody has been told of yet.
      const isNew = answer.sessionId === newSessionId;
      return isNew ? { ...answer, type: "liveLocation.sessionStarted" as const } : answer;
    },
    async update(sessionId: string, ciphertext: string): Promise<void> {
      await post("/api/liveLocation.update", { sessionId, ciphertext });
    },
    stop: (sessionId: string) => change(post("/api/liveLocation.stop", { sessionId })),
    getStates: async (conversationId: string) =>
      (await get("/api/liveLocation.getStates", { params: { conversationId } })).data,
  };
}

export const liveLocationApi = createLiveLocationApi(apiTransport);
