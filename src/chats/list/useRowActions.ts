/*
 * Gives the rows one stable set of actions. Those that depend on the screen go through a ref to
 * the latest handlers, and the others navigate directly, so rows need not redraw because a handler
 * was created anew.
 */
import { useMemo } from "react";
import type { ConversationMeta } from "../../chatdata/model/conversation";
import { useLatest } from "../../foundation/useLatest";
import { useMainNavigation } from "../../routes/routes";
import type { PersonCard } from "../contacts/personCards";
import type { RowActions } from "./listItems";

interface RowHandlers {
  onPressChat(meta: ConversationMeta, title: string): void;
  onLongPressChat?(meta: ConversationMeta): void;
  onPressContact?(card: PersonCard, title: string): void;
  onPressStreak(conversationId: string): void;
}

/** Always the same object, which calls the handlers of the latest redraw. */
export function useRowActions(handlers: RowHandlers): RowActions {
  const navigation = useMainNavigation();
  const latest = useLatest(handlers);

  return useMemo(
    () => ({
      // `latest.current` must be read at the press. Taking the handler out while the object is
      // built would keep the one from that render.
      openChat: (meta, title) => latest.current.onPressChat(meta, title),
      // This handler is optional, and without it a long press does nothing.
      holdChat: (meta) => latest.current.onLongPressChat?.(meta),
      openContact: (card) => latest.current.onPressContact?.(card, card.displayName),
      openHit: ({ conversationId, senderId, msgId, sentAt }, title) =>
        navigation.navigate("ChatThread", {
          conversationId,
          title,
          focusMessage: { senderId, msgId, sentAt },
        }),
      openUserCard: (userId) => navigation.navigate("UserCard", { userId }),
      openServiceChat: () => navigation.navigate("ServiceChat"),
      openStreak: (conversationId) => latest.current.onPressStreak(conversationId),
    }),
    [navigation, latest],
  );
}
