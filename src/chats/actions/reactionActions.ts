/*
 * Toggles the user's emoji on a message. A tap reads the reactions held for the conversation,
 * works out the user's next set from them and sends that set to the chat engine. Nothing is
 * written to the reactions store here. The store, the user's id and the sending come in through
 * ports, and the instance at the end binds them to the app.
 */
import { useReactionsStore } from "../../chatdata/chatData";
import type { ChatMessage, MessageRef } from "../../chatdata/model/message";
import {
  canReact,
  myReactionSet,
  nextReactionSet,
  reactionKey,
} from "../../chatdata/reactions/reactionRules";
import type { ConversationReactions } from "../../chatdata/reactions/reactionsStore";
import { sendReaction } from "../../engine/chatEngine";
import { bestEffort } from "../../foundation/async/bestEffort";
import { myUserId } from "../../session/account/myUserId";

export interface ReactionActionsPorts {
  /** Undefined until the conversation's reactions are loaded. */
  rowsOf(conversationId: string): ConversationReactions | undefined;
  /**
   * A function and not a value, so the id is asked for at each tap.
   */
  myUserId(): string;
  send(
    conversationId: string,
    peerUserId: string | undefined,
    target: MessageRef,
    emoji: string[],
  ): Promise<void>;
}

export function createReactionActions(ports: ReactionActionsPorts) {
  return {
    /** Withdraws the emoji if the user has set it, else sets it. A group has no peer. */
    react(
      conversationId: string,
      peerUserId: string | null | undefined,
      message: ChatMessage,
      emoji: string,
    ): void {
      if (!canReact(message)) return;
      const target = { senderId: message.senderId, msgId: message.msgId };
      // Undefined rows, before loading or for a message without reactions, go into `myReactionSet`
      // as they are.
      const mine = myReactionSet(ports.rowsOf(conversationId)?.[reactionKey(target)], ports.myUserId());
      // What goes out is the next set as a whole, not the tapped emoji alone. The caller gets no
      // promise to wait for.
      bestEffort(
        ports.send(conversationId, peerUserId ?? undefined, target, nextReactionSet(mine, emoji)),
        "[reactions] не отправлена:",
      );
    },
  };
}

export const reactionActions = createReactionActions({
  // Reads the store at the time of the tap, outside of React.
  rowsOf: (conversationId) => useReactionsStore.getState().byConv[conversationId],
  myUserId,
  send: (conversationId, peerUserId, target, emoji) =>
    sendReaction(conversationId, peerUserId, target, emoji),
});
