import type { ConversationMeta } from "../model/conversation";

type Membership = Pick<ConversationMeta, "members">;

/** A group that a moderator has closed can still be read, left and deleted. */
export function isClosedGroup(conversation: Pick<ConversationMeta, "closed"> | null | undefined): boolean {
  return conversation?.closed === true;
}

export function isGroupAdmin({ members = [] }: Membership, userId: string | null | undefined): boolean {
  return members.some((member) => member.userId === userId && member.role === "admin");
}

export function otherMemberIds({ members = [] }: Membership, myUserId: string): string[] {
  return members.map(({ userId }) => userId).filter((userId) => userId !== myUserId);
}
