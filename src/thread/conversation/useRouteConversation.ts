import { useEffect, useMemo, useState } from "react";
import { useChatStore } from "../../chatdata/chatData";
import { draftMeta, draftPeerOf } from "../../chatdata/conversations/draftConversation";
import { findDirectConversation } from "../../chatdata/conversations/findDirectConversation";
import type { ConversationMeta } from "../../chatdata/model/conversation";
import { useIsFocused } from "../../platform/navigation";
import { useMainNavigation, useRouteParams } from "../../routes/routes";

/** The conversation that the route names. The route follows a draft that becomes real, and leaves a chat that is gone. */
export function useRouteConversation(): ConversationMeta | undefined {
  const navigation = useMainNavigation();
  const focused = useIsFocused();
  const { conversationId } = useRouteParams<"ChatThread">();
  const draftPeer = draftPeerOf(conversationId);
  const hydrated = useChatStore((state) => state.hydrated);
  const stored = useChatStore((state) => state.conversations[conversationId]);
  const realId = useChatStore((state) => draftPeer && findDirectConversation(state.conversations, draftPeer));
  const meta = useMemo(
    () => (draftPeer ? draftMeta(conversationId, draftPeer) : stored),
    [conversationId, draftPeer, stored],
  );

  useEffect(() => {
    if (realId) navigation.setParams({ conversationId: realId });
  }, [navigation, realId]);

  // Going back removes the screen on top, so this one waits until it is that screen.
  const mustLeave = !meta && hydrated && focused;
  useEffect(() => {
    if (mustLeave) navigation.goBack();
  }, [navigation, mustLeave]);

  return meta;
}

/** Changes with the conversation, except when a draft gets its real id: that is still the same visit. */
export function useVisitKey(meta: ConversationMeta | undefined): string | undefined {
  const [visit, setVisit] = useState({ id: meta?.id, key: meta?.id });
  if (visit.id === meta?.id) return visit.key;

  const becameReal = draftPeerOf(visit.id ?? "") === meta?.peerUserId;
  const next = { id: meta?.id, key: becameReal ? visit.key : meta?.id };
  setVisit(next);
  return next.key;
}
