import type { ChatUpdateContext } from "./context";

/** What had arrived by then may still be being opened, and its write would bring the chat back. So that goes too. */
export async function removeChat(
  { chat, finishArrived }: ChatUpdateContext,
  conversationId: string,
  asOf: number | undefined,
): Promise<void> {
  const remove = () => chat().removeConversation(conversationId, asOf);
  await remove();
  // Without a time, a second removal could not spare the messages that were written after the deletion.
  if (asOf !== undefined && (await finishArrived())) await remove();
}
