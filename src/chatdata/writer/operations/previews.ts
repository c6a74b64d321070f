import type { ConversationPatch } from "../../model/conversation";
import { protocolOf } from "../conversationRules";
import type { WriteContext } from "./context";
import { writeProtocol } from "./lastMessage";

const LANGUAGE_KEY = "previewLanguage";

/** Previews are stored as texts, so in a new language those of photos, deleted messages and the like are made anew. */
export async function translatePreviews({ db, preview }: WriteContext, language: string) {
  if ((await db.getKv(LANGUAGE_KEY)) === language) return [];
  const patches: (ConversationPatch | undefined)[] = [];
  for (const conversation of await db.getConversations()) {
    const last = await db.latestPreviewMessage(conversation.id);
    const lastMessagePreview = last ? preview(last, last.status !== "received") : "";
    patches.push(await writeProtocol(db, conversation, { ...protocolOf(conversation), lastMessagePreview }));
  }
  await db.setKv(LANGUAGE_KEY, language);
  return patches.filter((patch) => patch !== undefined);
}
