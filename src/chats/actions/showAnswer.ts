import { useChatStore } from "../../chatdata/chatData";
import type { ConversationMeta } from "../../chatdata/model/conversation";
import { catchUp } from "../../engine/updates/updatesService";

/**
 * Changes a field of a chat on the server. The update log brings the change with its line, to this device too; the answer
 * only shows it sooner. Once the field has changed here meanwhile, the answer may be the older news, and is left to the log.
 */
export async function showAnswer<Answer>(
  conversationId: string,
  field: keyof ConversationMeta,
  call: () => Promise<Answer>,
  show: (answer: Answer) => Promise<void> | undefined,
): Promise<Answer> {
  let isOvertaken = false;
  const stopWatching = useChatStore.subscribe(({ conversations: now }, { conversations: before }) => {
    isOvertaken ||= now[conversationId]?.[field] !== before[conversationId]?.[field];
  });
  try {
    const answer = await call();
    if (isOvertaken) void catchUp("mutation");
    else await show(answer);
    return answer;
  } finally {
    stopWatching();
  }
}
