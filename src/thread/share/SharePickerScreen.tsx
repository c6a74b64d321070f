/*
 * Shows direct and group chats, and replaces itself with the chosen thread, which is told to claim
 * the share. The handedOver ref tells the two effects whether the share now belongs to that
 * thread.
 */
import { useEffect, useRef } from "react";
import type { ConversationMeta } from "../../chatdata/model/conversation";
import { ChatList } from "../../chats/list/ChatList";
import { useMainNavigation } from "../../routes/routes";
import { useShareDraftStore } from "../composer/shareDraftStore";

const TABS = ["direct", "group"] as const;

/** Chooses the chat for what another app has shared. A share that is left here is dropped. */
export function SharePickerScreen() {
  const navigation = useMainNavigation();
  const shareGone = useShareDraftStore((state) => state.draft === null);
  const handedOver = useRef(false);

  useEffect(() => {
    // A share that vanishes after the choice was claimed by the thread, so it must not cause a
    // step back.
    if (shareGone && !handedOver.current && navigation.isFocused() && navigation.canGoBack())
      navigation.goBack();
  }, [navigation, shareGone]);

  useEffect(
    () => () => {
      if (!handedOver.current) useShareDraftStore.getState().clear();
    },
    [],
  );

  function handOver({ id: conversationId }: ConversationMeta, title: string) {
    // Set before navigating, or the cleanup on unmount would drop the share before the thread has
    // claimed it.
    handedOver.current = true;
    navigation.replace("ChatThread", { conversationId, title, claimShareDraft: true });
  }

  return <ChatList picker tabs={TABS} onPressChat={handOver} />;
}
