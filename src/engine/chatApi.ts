/*
 * Turns each chat operation into one call on a transport and returns a promise of the outcome.
 * Reads use `get` with query parameters, and the rest send a JSON-like object through `post` or
 * `postUntilAnswered`. Many changes are also wrapped in `change` or `mutation`, which report the
 * `pts` of an answer to the update log's sink. User ids pass through `inputUser` or `inputUsers`
 * before they are sent. Nothing is cached or checked here, so failures are left to the transport
 * and the caller.
 */
import { inputUser, inputUsers } from "../session/account/inputUser";
import { type ApiTransport, apiTransport } from "../session/transport/apiTransport";
import { change, mutation } from "../session/transport/pts";
import type { MessageTarget, ParticipantRole, PinScope } from "../wire/chat";
import type { IsoTime } from "../wire/records";

/**
 * Derived from the factory, so a method added there appears here without a second declaration.
 */
export type ChatApi = ReturnType<typeof createChatApi>;

/**
 * The methods close over `transport` and do not use `this`, so each may be passed around on its
 * own.
 */
export function createChatApi(transport: ApiTransport) {
  return {
    getConversations: () => transport.get("/api/chat.getConversations"),
    getConversation: (id: string) => transport.get("/api/chat.getConversation", { params: { id } }),
    resolveDirect: (userId: string) =>
      transport.post("/api/chat.resolveDirect", { userId: inputUser(userId) }),
    deleteConversation: (conversationId: string, revoke: boolean) =>
      change(transport.post("/api/chat.deleteConversation", { conversationId, revoke })),
    // Sends the wanted state, not a request to flip it, so repeating the call asks for the same
    // result.
    toggleConversationPin: (conversationId: string, pinned: boolean) =>
      transport.postUntilAnswered("/api/chat.toggleConversationPin", { conversationId, pinned }),
    /** `null` unmutes. */
    updateNotifySettings: (conversationId: string, muteUntil: IsoTime | null) =>
      transport.postUntilAnswered("/api/chat.updateNotifySettings", { conversationId, muteUntil }),

    ackMessages: (ids: string[]) => transport.post("/api/chat.ackMessages", { ids }),
    // An answer without `pts` is accepted and simply reports nothing.
    readHistory: (conversationId: string, maxDate: IsoTime) =>
      change(transport.post("/api/chat.readHistory", { conversationId, maxDate })),
    getReadParticipants: (conversationId: string) =>
      transport.get("/api/chat.getReadParticipants", { params: { conversationId } }),
    getPinnedMessages: (conversationId: string) =>
      transport.get("/api/chat.getPinnedMessages", { params: { conversationId } }),
    // Pins or unpins depending on `pinned`. The type of `target` does not keep extra fields out,
    // since TypeScript accepts any variable that has at least the required ones.
    updatePinnedMessage: (conversationId: string, target: MessageTarget, scope: PinScope, pinned: boolean) =>
      transport.postUntilAnswered("/api/chat.updatePinnedMessage", {
        conversationId,
        // Callers may pass a whole message as the target, so only its address is copied: its text must not
        // reach the server.
        target: { senderId: target.senderId, msgId: target.msgId },
        scope,
        pinned,
      }),

    updateStreakStyle: (conversationId: string, style: string) =>
      transport.postUntilAnswered("/api/chat.updateStreakStyle", { conversationId, style }),
    // `randomId` comes from the caller, so a repeated call can carry the same one; made here, it
    // would differ with each attempt.
    restoreStreak: (conversationId: string, randomId: string) =>
      transport.postUntilAnswered("/api/chat.restoreStreak", { conversationId, randomId }),
    toggleStreakHidden: (conversationId: string, hidden: boolean) =>
      transport.postUntilAnswered("/api/chat.toggleStreakHidden", { conversationId, hidden }),

    // Uses `mutation` rather than `change`, as `importInvite` does, where the caller still
    // receives the answer's other fields, such as `conversationId`, after its `pts` is reported.
    createGroup: (randomId: string, title: string, userIds: readonly string[]) =>
      mutation(
        transport.postUntilAnswered("/api/chat.createGroup", {
          randomId,
          title,
          userIds: inputUsers(userIds),
        }),
      ),
    addParticipants: (conversationId: string, userIds: readonly string[]) =>
      change(
        transport.postUntilAnswered("/api/chat.addParticipants", {
          conversationId,
          userIds: inputUsers(userIds),
        }),
      ),
    deleteParticipants: (conversationId: string, userIds: readonly string[]) =>
      change(
        transport.postUntilAnswered("/api/chat.deleteParticipants", {
          conversationId,
          userIds: inputUsers(userIds),
        }),
      ),
    updateParticipantRole: (conversationId: string, userId: string, role: ParticipantRole) =>
      change(
        transport.postUntilAnswered("/api/chat.updateParticipantRole", {
          conversationId,
          userId: inputUser(userId),
          role,
        }),
      ),
    updateTitle: (conversationId: string, title: string) =>
      change(transport.postUntilAnswered("/api/chat.updateTitle", { conversationId, title })),
    // Sends only the two sizes, no image data. Putting an avatar in place is a separate call,
    // `updateAvatar`, which takes an `avatarId`.
    uploadAvatar: (
      conversationId: string,
      { sizeFull, sizeSmall }: { sizeFull: number; sizeSmall: number },
    ) => transport.post("/api/chat.uploadAvatar", { conversationId, sizeFull, sizeSmall }),
    updateAvatar: (conversationId: string, avatarId: string) =>
      change(transport.postUntilAnswered("/api/chat.updateAvatar", { conversationId, avatarId })),

    // Neither this nor `resetInvite` goes through `change` or `mutation`, so they report no `pts`.
    exportInvite: (conversationId: string) =>
      transport.postUntilAnswered("/api/chat.exportInvite", { conversationId }),
    resetInvite: (conversationId: string) =>
      transport.postUntilAnswered("/api/chat.resetInvite", { conversationId }),
    importInvite: (token: string) =>
      mutation(transport.postUntilAnswered("/api/chat.importInvite", { token })),
  };
}

/**
 * Created once when the module loads, so its importers share one instance and one transport.
 */
export const chatApi = createChatApi(apiTransport);
