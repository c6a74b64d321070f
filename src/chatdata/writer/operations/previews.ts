import type { ConversationPatch } from "../../model/conversation";
import type { WriteContext } from "./context";
import { followNewest } from "./lastMessage";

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
