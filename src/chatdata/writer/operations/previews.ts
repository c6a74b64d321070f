import type { ReadMark } from "../../model/bookkeeping";
import type { ConversationPatch } from "../../model/conversation";
import type { WriteContext } from "./context";
import { followNewest, showNewest } from "./lastMessage";

const LANGUAGE_KEY = "previewLanguage";

/** Previews are stored as texts, so in a new language those of photos, deleted messages and the like are made anew. */
export async function translatePreviews(context: WriteContext, language: string) {
  const { db } = context;
  if ((await db.getKv(LANGUAGE_KEY)) === language) return [];
  const patches: (ConversationPatch | undefined)[] = [];
  for (const { id } of await db.getConversations()) patches.push(await followNewest(context, id));
  await db.setKv(LANGUAGE_KEY, language);
  return patches.filter((patch) => patch !== undefined);
}

/**
 * After an import, makes the chat list agree with the messages again. The marks tell what had been read before, on this
 * device or on the other, and how many messages were unread here: with none now, the user has read on meanwhile.
 */
export async function followImport(context: WriteContext, marks: readonly ReadMark[]) {
  const { db } = context;
  const patches = await Promise.all(
    marks.map(async ({ conversationId: id, readUpTo, unreadCount }) => {
      const [conversation, last, unread] = await Promise.all([
        db.getConversation(id),
        db.latestPreviewMessage(id),
        db.countIncomingAfter(id, readUpTo),
        db.dropReactionsToDeleted(id),
      ]);
      if (!conversation) return undefined;
      const hasReadOn = unreadCount > 0 && conversation.unreadCount === 0;
      return showNewest(context, conversation, last, hasReadOn ? 0 : conversation.unreadCount - unread);
    }),
  );
  return patches.filter((patch) => patch !== undefined);
}
