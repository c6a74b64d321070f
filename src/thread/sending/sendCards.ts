/*
 * Sends stickers and contact cards, and opens the location picker for a thread. Each stops early
 * when the conversation has no recipients. Failed sends are caught here and passed to
 * `unsentAfter`, which decides whether the user is told and what returns to the draft.
 */
import type { ContactCard, StickerRef } from "../../content/envelope/payloads";
import { sendContactMessage, sendStickerMessage } from "../../engine/chatEngine";
import type { MainNavigation } from "../../routes/routes";
import {
  ensureThreadConversation,
  hasRecipients,
  type Outbox,
  replyRefFor,
  sendIfFirst,
  unsentAfter,
} from "./outbox";

export async function sendSticker({ draft, meta }: Outbox, sticker: StickerRef): Promise<void> {
  if (!hasRecipients(meta)) return;
  // Taken before `cancelReply` clears it, for the quote and for giving it back after a failure.
  const { replyTarget, cancelReply, giveBack } = draft.getState();
  cancelReply();
  await sendStickerMessage(meta.id, meta.peerUserId, sticker, replyRefFor(replyTarget)).catch((error) => {
    console.warn("[chat] отправка стикера не удалась:", error);
    giveBack(unsentAfter(error, { replyTarget }) ?? {});
  });
  // Runs after a failure as well, because the `catch` above has handled it.
  sendIfFirst(meta);
}

/** A card cannot answer a message, so the reply target waits for what is sent next. */
export async function sendContactCard({ meta }: Outbox, contact: ContactCard): Promise<void> {
  if (!hasRecipients(meta)) return;
  await sendContactMessage(meta.id, meta.peerUserId, contact).catch((error) => {
    console.warn("[chat] отправка контакта не удалась:", error);
    // Called for its alert alone; the draft gave up nothing, so the result is dropped.
    unsentAfter(error, {});
  });
  sendIfFirst(meta);
}

/** The reply target stays: the user may come back without a place. */
export async function openLocationPicker({ draft, meta }: Outbox, navigation: MainNavigation): Promise<void> {
  const conversationId = await ensureThreadConversation(meta);
  if (!conversationId) return;
  // Read after the wait, so a reply begun or cancelled meanwhile counts.
  const replyTo = replyRefFor(draft.getState().replyTarget);
  navigation.navigate("LocationPicker", { conversationId, peerUserId: meta.peerUserId ?? null, replyTo });
}
