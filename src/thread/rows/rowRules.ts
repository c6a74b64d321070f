import type { ChatMessage } from "../../chatdata/model/message";
import type { ReactionRow } from "../../chatdata/model/reaction";
import { myReactionSet, reactionKey } from "../../chatdata/reactions/reactionRules";
import type { ConversationReactions } from "../../chatdata/reactions/reactionsStore";

/** An album's chips sum up the reactions on all its messages. */
export function reactionRowsOf(
  reactions: ConversationReactions | undefined,
  messages: readonly ChatMessage[],
): ReactionRow[] {
  return messages.flatMap((message) => reactions?.[reactionKey(message)] ?? []);
}

/** Pressing an own chip withdraws it, so the press must reach the very message that holds it. */
export function reactionTarget(
  messages: readonly ChatMessage[],
  rows: readonly ReactionRow[],
  myUserId: string,
  emoji: string,
): ChatMessage | undefined {
  const holdsMine = (message: ChatMessage) => {
    const own = rows.filter(
      (row) => row.targetSenderId === message.senderId && row.targetMsgId === message.msgId,
    );
    return myReactionSet(own, myUserId).includes(emoji);
  };
  return messages.findLast(holdsMine) ?? messages.at(-1);
}
