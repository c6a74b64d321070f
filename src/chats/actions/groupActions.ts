import { useChatStore } from "../../chatdata/chatData";
import type { ChatWrites } from "../../chatdata/store/chatWrites";
import { type ChatApi, chatApi } from "../../engine/chatApi";
import { hydrateConversation } from "../../engine/chatEngine";
import { resetGroupSession } from "../../engine/e2ee/e2ee";
import { useAuthStore } from "../../session/account/authStore";
import type { ParticipantAction } from "../../wire/updates";

export interface NamedMember {
  userId: string;
  /** For the line in the chat that tells of the change. */
  name: string;
}

export interface GroupActionsPorts {
  api: ChatApi;
  memory(): ChatWrites;
  /** Makes the next message start a new session, whose key only the present members get. */
  resetGroupSession(conversationId: string): Promise<void>;
  hydrate(conversationId: string): Promise<void>;
  me(): NamedMember;
}

export function canCreateGroup(title: string, memberIds: readonly string[]): boolean {
  return title.trim() !== "" && memberIds.length > 0;
}

export function createGroupActions({ api, memory, resetGroupSession, hydrate, me }: GroupActionsPorts) {
  async function loadSoftly(conversationId: string): Promise<string> {
    await hydrate(conversationId).catch((error) =>
      console.warn("[group] мета не дотянута, догонит апдейт:", error),
    );
    return conversationId;
  }

  function recordChange(conversationId: string, member: NamedMember, change: ParticipantAction) {
    const actor = me();
    const names = { by: actor.name, who: member.name };
    return memory().applyParticipantChange(conversationId, member.userId, actor.userId, change, names);
  }

  return {
    /** Gives the group's id. A retry passes the same `randomId`, and so makes no second group. */
    async create(randomId: string, title: string, userIds: readonly string[]): Promise<string> {
      const { conversationId } = await api.createGroup(randomId, title.trim(), userIds);
      return loadSoftly(conversationId);
    },

    async joinByInvite(token: string): Promise<string> {
      const { conversationId } = await api.importInvite(token);
      return loadSoftly(conversationId);
    },

    async rename(conversationId: string, title: string): Promise<void> {
      await api.updateTitle(conversationId, title.trim());
      await memory().applyTitle(conversationId, title.trim());
    },

    async addMembers(conversationId: string, members: readonly NamedMember[]): Promise<void> {
      if (members.length === 0) return;
      const userIds = members.map(({ userId }) => userId);
      await api.addParticipants(conversationId, userIds);
      for (const member of members) await recordChange(conversationId, member, "added");
    },

    /** Fails when the session could not be reset, though the member is gone by then. */
    async removeMember(conversationId: string, member: NamedMember): Promise<void> {
      await api.deleteParticipants(conversationId, [member.userId]);
      try {
        await resetGroupSession(conversationId);
      } finally {
        await recordChange(conversationId, member, "deleted");
      }
    },

    async setMemberRole(
      conversationId: string,
      member: NamedMember,
      role: "admin" | "member",
    ): Promise<void> {
      await api.updateParticipantRole(conversationId, member.userId, role);
      await recordChange(conversationId, member, role === "admin" ? "promoted" : "demoted");
    },

    /** The picture has been uploaded already. */
    async setAvatar(conversationId: string, avatarId: string): Promise<void> {
      await api.updateAvatar(conversationId, avatarId);
      await memory().applyAvatar(conversationId, avatarId);
    },

    async leave(conversationId: string): Promise<void> {
      await api.deleteParticipants(conversationId, [me().userId]);
      await resetGroupSession(conversationId).catch((error) =>
        console.warn("[group] сессия группы не сброшена:", error),
      );
      await memory().removeConversation(conversationId);
    },
  };
}

export const groupActions = createGroupActions({
  api: chatApi,
  memory: useChatStore.getState,
  resetGroupSession,
  hydrate: hydrateConversation,
  me() {
    const { user } = useAuthStore.getState();
    return { userId: user?.id ?? "", name: user?.displayName ?? "" };
  },
});
