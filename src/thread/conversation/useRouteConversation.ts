import { useEffect, useMemo, useState } from "react";
import { useChatStore } from "../../chatdata/chatData";
import { draftConversationId, draftMeta, draftPeerOf } from "../../chatdata/conversations/draftConversation";
import { findDirectConversation } from "../../chatdata/conversations/findDirectConversation";
import type { ConversationMeta } from "../../chatdata/model/conversation";
import { isLeftHere, noteChatOpened } from "../../chats/actions/leftHere";
import { t } from "../../foundation/i18n/translate";
import { Alert } from "../../foundation/trackedToolkit";
import { useIsFocused } from "../../platform/navigation";
import { useMainNavigation, useRouteParams } from "../../routes/routes";
import { useCloseWhen } from "../../routes/useCloseWhen";

/**
 * The conversation that the route names. The route follows a draft that becomes real, and leaves a chat that is gone.
 * A direct chat that the other person has deleted becomes a draft again, because the user may be writing in it. Either
 * way the user is told, unless they have left the chat themselves.
 */
export function useRouteConversation(): ConversationMeta | undefined {
  const navigation = useMainNavigation();
  const focused = useIsFocused();
  const { conversationId } = useRouteParams<"ChatThread">();
  const hydrated = useChatStore((state) => state.hydrated);
  const stored = useChatStore((state) => state.conversations[conversationId]);
  const lost = useLostChat(conversationId, stored);
  const lostPeer = lost?.peerUserId;
  const draftPeer = draftPeerOf(conversationId) ?? lostPeer;
  const realId = useChatStore((state) => draftPeer && findDirectConversation(state.conversations, draftPeer));
  // The chat is shown as soon as it exists, and not only when the route has followed. The draft's messages are in the
  // chat by then, and the list would be empty for a moment, and lose its position and the finger on it.
  const current = useChatStore((state) => state.conversations[realId ?? conversationId]);
  const meta = useMemo(
    () => current ?? (draftPeer ? draftMeta(draftConversationId(draftPeer), draftPeer) : undefined),
    [draftPeer, current],
  );

  useEffect(() => {
    if (realId) navigation.setParams({ conversationId: realId });
  }, [navigation, realId]);

  useEffect(() => {
    if (!lost || !focused) return;
    if (lostPeer) navigation.setParams({ conversationId: draftConversationId(lostPeer) });
    Alert.alert(t(lost.type === "group" ? "groupCall.removedToast" : "chats.deletedRemotely"));
  }, [navigation, lost, lostPeer, focused]);

  useCloseWhen(!meta && hydrated);
  return meta;
}

/** The chat that was open until somebody else, or another device, took it away. */
function useLostChat(conversationId: string, stored?: ConversationMeta): ConversationMeta | undefined {
  const hydrated = useChatStore((state) => state.hydrated);
  const [opened, setOpened] = useState<ConversationMeta>();
  if (stored && stored.id !== opened?.id) setOpened(stored);
  useEffect(() => noteChatOpened(conversationId), [conversationId]);
  const isLost = hydrated && !stored && opened?.id === conversationId && !isLeftHere(conversationId);
  return isLost ? opened : undefined;
}
