import { useChatStore } from "../../../chatdata/chatData";
import { emitCardChanged } from "../../../chatdata/directory/cardChanges";
import type { Member } from "../../../chatdata/model/conversation";
import { useAuthStore } from "../../../session/account/authStore";
import type { UserCard } from "../../../wire/records";
import { fetchOrForget } from "../../chatEngine";
import { warnOnFailure } from "../warnOnFailure";

export function applyUser(card: UserCard): void {
  useAuthStore.getState().applyUserCard(card);
  emitCardChanged(card);
  if (!card.isDeleted) refetchGroupsWithOldName(card);
}

/** A group's list of members has names of its own. Editing it here could undo a removal that is being written. */
function refetchGroupsWithOldName({ id, displayName }: UserCard): void {
  const hasOldName = (member: Member) => member.userId === id && member.displayName !== displayName;
  for (const group of Object.values(useChatStore.getState().conversations)) {
    if (group.members?.some(hasOldName))
      void warnOnFailure("состав группы не дотянут", () => fetchOrForget(group.id));
  }
}
