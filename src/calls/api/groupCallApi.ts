/*
 * Wraps the group call endpoints in functions that post a small body and pass the answer through
 * `mutation` or `change`, or hand back the data of a lookup. Creating and joining go through
 * `postUntilAnswered`, while the other requests use plain `post` or `get`. The factory takes its
 * transport as an argument, and the shared instance at the end is bound to the app's own.
 */
import { type ApiTransport, apiTransport } from "../../session/transport/apiTransport";
import { change, mutation } from "../../session/transport/pts";
import type { GroupCallRing } from "../../wire/phone";
import { newRandomId } from "./randomId";

export function createGroupCallApi({ get, post, postUntilAnswered }: ApiTransport) {
  return {
    /**
     * Joins the conversation's call instead when one runs already. By its random id the server knows a request that
     * comes twice. Group calls are voice only.
     */
    create(conversationId: string, ring: GroupCallRing, randomId = newRandomId()) {
      // The body is built once, before the first attempt, so every repeat carries the same
      // `randomId`.
      const call = { conversationId, randomId, video: false, ring };
      return mutation(postUntilAnswered("/api/phone.createGroupCall", call));
    },
    join: (callId: string) => mutation(postUntilAnswered("/api/phone.joinGroupCall", { callId })),
    // Drops the answer, but a failed request still rejects for the caller.
    async ping(callId: string): Promise<void> {
      await post("/api/phone.pingGroupCall", { callId });
    },
    leave: (callId: string) => change(post("/api/phone.leaveGroupCall", { callId })),
    invite: (callId: string, userIds: readonly string[]) =>
      mutation(post("/api/phone.inviteToGroupCall", { callId, userIds: [...userIds] })),
    discardInvite: (callId: string) => change(post("/api/phone.discardGroupCallInvite", { callId })),
    /** Ends the call for everybody. */
    discard: (callId: string) => change(post("/api/phone.discardGroupCall", { callId })),
    async muteParticipant(callId: string, userId: string): Promise<void> {
      await post("/api/phone.muteGroupCallParticipant", { callId, userId });
    },
    // Both lookups ask the same endpoint, and only the parameter differs.
    getByConversation: async (conversationId: string) =>
      (await get("/api/phone.getGroupCall", { params: { conversationId } })).data,
    getById: async (callId: string) => (await get("/api/phone.getGroupCall", { params: { callId } })).data,
  };
}

export const groupCallApi = createGroupCallApi(apiTransport);
