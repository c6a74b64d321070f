import { chatDbLazy } from "../../chatdata/db/handle";
import { chatApi } from "../../engine/chatApi";
import { createDebts } from "../../session/account/debts";

/** The server's list lacks the chats that the user had deleted, and whoever next read it anew would delete them again. */
export const owedListEntries = createDebts("owedListEntries", async () => {
  const chats = await chatDbLazy.getConversations();
  const { conversations } = (await chatApi.getConversations()).data;
  const listed = new Set(conversations.map(({ id }) => id));
  const lacking = chats.filter(({ id }) => !listed.has(id));
  await Promise.all(lacking.map(({ peerUserId }) => peerUserId && chatApi.resolveDirect(peerUserId)));
});
