import { chunks } from "../../src/foundation/lists";
import { type Messenger, write } from "../../tests/e2e/steps/messaging";
import { MESSAGES_IN_A_ROW } from "./figures";

/** Completes when the reader has stored so many unread messages in these chats. */
export function untilUnread(reader: Messenger, chats: readonly string[], count: number): Promise<void> {
  return reader.evaluate(
    async (app, [chats, count]) => {
      const unread = () => chats.reduce((sum, chat) => sum + (app.conversation(chat)?.unreadCount ?? 0), 0);
      while (unread() < count) await new Promise((resolve) => setTimeout(resolve, 2));
    },
    [chats, count] as const,
  );
}

/** The two take turns, and each answers when the other's messages are stored. */
export async function converse(both: [Messenger, Messenger], chat: string, bodies: readonly string[]) {
  let [from, to] = both;
  for (const row of chunks(bodies, MESSAGES_IN_A_ROW)) {
    const unread = await to.evaluate((app, chat) => app.conversation(chat)?.unreadCount ?? 0, chat);
    await write(from, chat, row);
    await untilUnread(to, [chat], unread + row.length);
    [from, to] = [to, from];
  }
}
