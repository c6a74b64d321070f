/*
 * Fills the streak sheet for one conversation with the card data and an avatar without a mood.
 */
import type { ConversationMeta } from "../../chatdata/model/conversation";
import { StreakSheet } from "../../profile/streaks/card/StreakSheet";
import { STREAK_CARD_ART, useStreakCard } from "../../profile/streaks/card/useStreakCard";
import { ConversationAvatar } from "./ConversationAvatar";

interface StreakDetailsProps {
  meta: ConversationMeta;
  title: string;
  onClose(): void;
}

/**
 * `visible` is constant, so the parent opens and closes the sheet by mounting and unmounting it;
 * `onClose` has to lead to that.
 */
export function StreakDetails({ meta, title, onClose }: StreakDetailsProps) {
  return (
    <StreakSheet
      {...useStreakCard(meta)}
      visible
      style={meta.streak?.style}
      avatar={<ConversationAvatar meta={meta} name={title} size={STREAK_CARD_ART} showMood={false} />}
      onClose={onClose}
    />
  );
}
