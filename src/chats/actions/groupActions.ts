/*
 * Carries out what a user does to a group, from creating or joining it to leaving it. Creating and
 * joining finish only when the group is stored, while changes to a stored group go through
 * `showAnswer`, with a request and the write that follows it. Changes of members and roles share
 * `changeMembers`, which works out the new list from the stored one. After a removal or a
 * departure the group session is reset, and that has to come after the server has let the member
 * go.
 */
import { useChatStore } from "../../chatdata/chatData";
import type { ChatMemoryState } from "../../chatdata/store/chatState";
import type { ChatWrites } from "../../chatdata/store/chatWrites";
import { membersAfter } from "../../chatdata/store/membership";
import { type ChatApi, chatApi } from "../../engine/chatApi";
import { fetchConversation } from "../../engine/chatEngine";
import { e2ee } from "../../engine/e2ee/e2ee";
import { unlessAlreadyOut } from "../../engine/notParticipant";
import { untilDone } from "../../foundation/async/retries";
import { isRefusal } from "../../foundation/errors/errorBody";
import { StayOverError } from "../../foundation/errors/stayOverError";
import { useAuthStore } from "../../session/account/authStore";
import type { ParticipantAction } from "../../wire/updates";
import { leaveHere } from "./leftHere";
import { showAnswer } from "./showAnswer";

/**
 * The requests need only the id; the name goes along for rebuilding the stored member list.
 */
export interface NamedMember {
  userId: string;
  name: string;
}

export interface GroupActionsPorts {
  api: ChatApi;
  memory(): ChatWrites & Pick<ChatMemoryState, "conversations">;
  /** Makes the next message start a new session, whose key only the present members get. */
  resetGroupSession(conversationId: string): Promise<void>;
  /**
   * Must reject when it fails, because `whenStored` takes its success to mean that the group is
   * stored.
   */
  hydrate(conversationId: string): Promise<void>;
  me(): NamedMember;
}

/**
 * A title of spaces counts as empty, in line with the trimming in `create`. So `("  ", ["anna"])`
 * and `("Trip", [])` both give false.
 */
export function canCreateGroup(title: string, memberIds: readonly string[]): boolean {
  return title.trim() !== "" && memberIds.length > 0;
}

export function createGroupActions({ api, memory, resetGroupSession, hydrate, me }: GroupActionsPorts) {
  /** A thread opens only for a group that is stored, so this asks until the server answers. */
  function whenStored(conversationId: string): Promise<string> {
    return new Promise((resolve, reject) => {
      async function load() {
        try {
          await hydrate(conversationId);
          resolve(conversationId);
        } catch (error) {
          // A refusal is a final answer, so it goes to the caller, as does a `StayOverError`, and
          // `load` ends normally. Any other error is thrown on to `untilDone`, which tries again
          // while the caller keeps waiting.
          if (!isRefusal(error) && !(error instanceof StayOverError)) throw error;
          reject(error);
        }
      }
      untilDone(load, "[group] мета не дотянута:");
    });
  }

  const changeMembers = (
    conversationId: string,
    call: () => Promise<void>,
    changed: readonly NamedMember[],
    action: ParticipantAction,
  ) =>
    showAnswer(conversationId, "members", call, () => {
      // Read inside the write and not before the request, so that changes which came in meanwhile
      // are kept. A chat that is not stored counts as having no members.
      const before = memory().conversations[conversationId]?.members ?? [];
      // The changes are applied one after another: with two added people, `membersAfter` runs
      // twice, the second time on the list that already has the first.
      const after = changed.reduce(
        (list, { userId, name }) => membersAfter(list, userId, action, name),
        before,
      );
      return memory().applyMembers(conversationId, after);
    });

  return {
    /** Gives the group's id. A retry passes the same `randomId`, and so makes no second group. */
    async create(randomId: string, title: string, userIds: readonly string[]): Promise<string> {
      const { conversationId } = await api.createGroup(randomId, title.trim(), userIds);
      return whenStored(conversationId);
    },

    async joinByInvite(token: string): Promise<string> {
      const { conversationId } = await api.importInvite(token);
      return whenStored(conversationId);
    },

    rename: (conversationId: string, title: string) =>
      showAnswer(
        conversationId,
        "title",
        () => api.updateTitle(conversationId, title.trim()),
        () => memory().setTitle(conversationId, title.trim()),
      ),

    async addMembers(conversationId: string, members: readonly NamedMember[]): Promise<void> {
      // An empty selection asks the server nothing.
      if (members.length === 0) return;
      const userIds = members.map(({ userId }) => userId);
      await changeMembers(
        conversationId,
        () => api.addParticipants(conversationId, userIds),
        members,
        "added",
      );
    },

    /** Fails when the session could not be reset, though the member is gone by then. */
    async removeMember(conversationId: string, member: NamedMember): Promise<void> {
      // Awaited before the reset, so a removal that fails throws here and leaves the session as it
      // was.
      await changeMembers(
        conversationId,
        () => api.deleteParticipants(conversationId, [member.userId]),
        [member],
        "deleted",
      );
      await resetGroupSession(conversationId);
    },

    // The role is sent as it is, while the local list is changed by an action: "admin" becomes
    // "promoted" and "member" becomes "demoted".
    setMemberRole: (conversationId: string, member: NamedMember, role: "admin" | "member") =>
      changeMembers(
        conversationId,
        () => api.updateParticipantRole(conversationId, member.userId, role),
        [member],
        role === "admin" ? "promoted" : "demoted",
      ),

    /** The picture has been uploaded already. */
    setAvatar: (conversationId: string, avatarId: string) =>
      showAnswer(
        conversationId,
        "avatarId",
        () => api.updateAvatar(conversationId, avatarId),
        () => memory().applyAvatar(conversationId, avatarId),
      ),

    async leave(conversationId: string): Promise<void> {
      // Taken before the request, so that a message arriving during it does not count as seen.
      const seenUpTo = memory().conversations[conversationId]?.lastMessageAt;
      // `leaveHere` wraps only the request, and so the chat is marked as left before the server is
      // asked. If the request fails, the mark is taken back and the chat stays stored.
      await showAnswer(
        conversationId,
        "members",
        () =>
          leaveHere(conversationId, () =>
            api.deleteParticipants(conversationId, [me().userId]).catch(unlessAlreadyOut),
          ),
        () => memory().removeSeen(conversationId, seenUpTo),
      );
      // Unlike in `removeMember`, a failed reset is only logged: the user is out of the group by
      // now, and the departure still counts as done.
      await resetGroupSession(conversationId).catch((error) =>
        console.warn("[group] сессия группы не сброшена:", error),
      );
    },
  };
}

export const groupActions = createGroupActions({
  api: chatApi,
  memory: useChatStore.getState,
  resetGroupSession: e2ee.resetGroupSession,
  hydrate: fetchConversation,
  me() {
    // Read at each call, so that it follows a change of the signed-in user.
    const { user } = useAuthStore.getState();
    return { userId: user?.id ?? "", name: user?.displayName ?? "" };
  },
});
