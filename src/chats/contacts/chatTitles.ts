import { useChatStore } from "../../chatdata/chatData";
import { selectDirectoryEntry } from "../../chatdata/directory/directoryEntry";
import { useUserDirectoryStore } from "../../chatdata/directory/userDirectoryStore";
import { currentContactNames } from "./contactNames";
import { resolveChatTitle } from "./displayNames";

/** For code without a screen. Undefined for a conversation that this device does not know. */
export function chatTitleFor(conversationId: string): string | undefined {
  const conversation = useChatStore.getState().conversations[conversationId];
  if (!conversation) return undefined;
  const { peerUserId = "" } = conversation;
  return resolveChatTitle(conversation, {
    card: selectDirectoryEntry(useUserDirectoryStore.getState().byId, peerUserId),
    bookName: currentContactNames()[peerUserId],
  });
}
