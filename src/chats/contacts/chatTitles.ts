import { useChatStore } from "../../chatdata/chatData";
import { resolveChatTitle } from "./displayNames";
import { lookUpPerson } from "./personLookup";

/** For code without a screen. Undefined for a conversation that this device does not know. */
export function chatTitleFor(conversationId: string): string | undefined {
  const conversation = useChatStore.getState().conversations[conversationId];
  return conversation && resolveChatTitle(conversation, lookUpPerson(conversation.peerUserId));
}
