import { useCallHistoryStore } from "../../../calls/state/callHistoryStore";
import { countUnseenMissed } from "../../../calls/state/historyEntries";
import { useChatStore } from "../../../chatdata/chatData";
import type { ChatMemoryState } from "../../../chatdata/store/chatState";
import { useContactsStore } from "../../../chats/contacts/contactsStore";
import type { TabRoutes } from "../../../routes/routes";

/** How much waits for the user under each tab. */
export function useTabBadges(): Record<keyof TabRoutes, number> {
  return {
    Chats: useChatStore(countUnread),
    Contacts: useContactsStore((state) => state.incoming.length),
    Calls: useCallHistoryStore(({ entries, seenAt }) => countUnseenMissed(entries, seenAt)),
    Settings: 0,
  };
}

/** A message that is still being processed counts too, once its conversation is in the list. */
function countUnread({ conversations, pendingIncoming }: ChatMemoryState): number {
  return Object.values(conversations).reduce(
    (sum, { id, unreadCount }) => sum + unreadCount + (pendingIncoming[id] ?? 0),
    0,
  );
}
