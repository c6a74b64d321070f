/*
 * Shows the streak card of a conversation, where its style can be chosen and the streak hidden.
 * The card's content comes from useStreakCard and the offered styles from the app config, while
 * changes go out through the chat commands. It is visible for as long as it is mounted, so the
 * parent hides it by unmounting.
 */
import { setChatStreakHidden, setChatStreakStyle } from "../../chats/actions/chatCommands";
import { ConversationAvatar } from "../../chats/list/ConversationAvatar";
import { useIsFocused } from "../../platform/navigation";
import { StreakStyleSheet } from "../../profile/streaks/card/StreakStyleSheet";
import { STREAK_CARD_ART, useStreakCard } from "../../profile/streaks/card/useStreakCard";
import { useMyUserId } from "../../session/account/myUserId";
import { useAppConfigStore } from "../../session/config/appConfigStore";
import { canEditStreakStyle, selectableStyles } from "../../uikit/streaks/styles";
import type { Thread } from "../conversation/useThread";

export function ThreadStreakSheet({ thread: { meta, title }, onClose }: { thread: Thread; onClose(): void }) {
  const card = useStreakCard(meta);
  const offered = useAppConfigStore((state) => state.config.streakStyles);
  const myUserId = useMyUserId();
  // Joined with card.animate below, so the card is told to animate only while the screen has the
  // focus.
  const isFocused = useIsFocused();

  function select(code: string): void {
    // Closes without waiting for the command, so a slow request does not hold the sheet open.
    onClose();
    void setChatStreakStyle(meta.id, code);
  }

  return (
    <StreakStyleSheet
      {...card}
      visible
      animate={card.animate && isFocused}
      avatar={<ConversationAvatar meta={meta} name={title} size={STREAK_CARD_ART} showMood={false} />}
      styles={selectableStyles(offered)}
      current={meta.streak?.style}
      canEdit={canEditStreakStyle(meta, myUserId)}
      hidden={meta.streakHidden ?? false}
      onToggleHidden={(hidden) => void setChatStreakHidden(meta.id, hidden)}
      onSelect={select}
      onClose={onClose}
    />
  );
}
