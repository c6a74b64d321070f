/*
 * Carries out a moderator's decision on one conversation. The optional parts of the measures are
 * handled in turn: the closed state is stored and told to the members, then messages are hidden on
 * their devices, and the files are deleted last.
 */
import type { MessageTarget } from "../../src/wire/chat";
import type { UpdateOf } from "../../src/wire/updates";
import type { Backend } from "../backend";
import { tellMembers } from "../chats/conversations";
import { refuse } from "../core/refusal";
import { deleteMedia } from "../media/chatMedia";

export interface Measures {
  conversationId: string;
  /**
   * Left out, the state stays as it is, whereas false opens the conversation again.
   */
  closed?: boolean;
  /** The members' devices put the notice in the place of these. */
  messages?: MessageTarget[];
  /**
   * It goes out together with messages only, and is "rules" when left out.
   */
  notice?: UpdateOf<"updateMessagesHidden">["notice"];
  /** These files are deleted, on the server and on the devices. */
  blobIds?: string[];
}

export async function moderate(backend: Backend, measures: Measures): Promise<void> {
  const { conversationId, closed, messages, notice = "rules", blobIds = [] } = measures;
  const conversation = backend.state.conversations.get(conversationId) ?? refuse("CHAT_NOT_FOUND");
  if (closed !== undefined) {
    conversation.closed = closed;
    tellMembers(backend, conversation, { type: "updateChatClosed", conversationId, closed });
  }
  if (messages)
    tellMembers(backend, conversation, { type: "updateMessagesHidden", conversationId, messages, notice });
  await deleteMedia(backend, blobIds, "moderation");
}
