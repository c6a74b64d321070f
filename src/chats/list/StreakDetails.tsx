import type { ConversationMeta } from "../../chatdata/model/conversation";
import { chatsPorts } from "../ports";
import { ConversationAvatar } from "./ConversationAvatar";

interface StreakDetailsProps {
  meta: ConversationMeta;
  title: string;
  onClose(): void;
}

export function StreakDetails({ meta, title, onClose }: StreakDetailsProps) {
  const { StreakSheet } = chatsPorts;
  if (!StreakSheet) return null;
  return (
    <StreakSheet
      conversation={meta}
      renderAvatar={(size) => <ConversationAvatar meta={meta} name={title} size={size} showMood={false} />}
      onClose={onClose}
    />
  );
}
