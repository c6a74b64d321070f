import { useChatStore } from "../../chatdata/chatData";
import type { ConversationMeta } from "../../chatdata/model/conversation";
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

export interface NamedMember {
  userId: string;
  name: string;
}

export interface GroupActionsPorts {
  api: ChatApi;
  memory(): ChatWrites & Pick<ChatMemoryState, "conversations">;
  /** Makes the next message start a new session, whose key only the present members get. */
  resetGroupSession(conversationId: string): Promise<void>;
  hydrate(conversationId: string): Promise<void>;
  me(): NamedMember;
}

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
          if (!isRefusal(error) && !(error instanceof StayOverError)) throw error;
          reject(error);
        }
      }
      untilDone(load, "[group] мета не дотянута:");
    });
  }

  /**
   * The update log brings every change with its line, to this device too; the answer only shows it sooner.
   * Once the log has touched the group, the answer may be the older news, and is left to it.
   */
  async function change(
    conversationId: string,
    call: () => Promise<void>,
    show: (group: ConversationMeta) => Promise<void>,
  ): Promise<void> {
    const before = memory().conversations[conversationId];
    await call();
    const group = memory().conversations[conversationId];
    if (group && group.title === before?.title && group.members === before?.members) await show(group);
  }

  const showMembers =
    (changed: readonly NamedMember[], action: ParticipantAction) =>
    ({ id, members = [] }: ConversationMeta) =>
      memory().applyMembers(
        id,
        changed.reduce((list, { userId, name }) => membersAfter(list, userId, action, name), members),
      );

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
      change(
        conversationId,
        () => api.updateTitle(conversationId, title.trim()),
        () => memory().setTitle(conversationId, title.trim()),
      ),

    async addMembers(conversationId: string, members: readonly NamedMember[]): Promise<void> {
      if (members.length === 0) return;
      const userIds = members.map(({ userId }) => userId);
      await change(
        conversationId,
        () => api.addParticipants(conversationId, userIds),
        showMembers(members, "added"),
      );
    },

    /** Fails when the session could not be reset, though the member is gone by then. */
    async removeMember(conversationId: string, member: NamedMember): Promise<void> {
      await change(
        conversationId,
        () => api.deleteParticipants(conversationId, [member.userId]),
        showMembers([member], "deleted"),
      );
      await resetGroupSession(conversationId);
    },

    setMemberRole: (conversationId: string, member: NamedMember, role: "admin" | "member") =>
      change(
        conversationId,
        () => api.updateParticipantRole(conversationId, member.userId, role),
        showMembers([member], role === "admin" ? "promoted" : "demoted"),
      ),

    /** The picture has been uploaded already. */
    async setAvatar(conversationId: string, avatarId: string): Promise<void> {
      await api.updateAvatar(conversationId, avatarId);
      await memory().applyAvatar(conversationId, avatarId);
    },

    async leave(conversationId: string): Promise<void> {
      const seenUpTo = memory().conversations[conversationId]?.lastMessageAt;
      await change(
        conversationId,
        () =>
          leaveHere(conversationId, () =>
            api.deleteParticipants(conversationId, [me().userId]).catch(unlessAlreadyOut),
          ),
        () => memory().removeSeen(conversationId, seenUpTo),
      );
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
    const { user } = useAuthStore.getState();
    return { userId: user?.id ?? "", name: user?.displayName ?? "" };
  },
});
