import type { ComponentType, ReactNode } from "react";
import type { ConversationMeta } from "../chatdata/model/conversation";
import type { StreakView } from "../uikit/streaks/streakView";

/** A streak that is to be shown: as a ring around the avatar, or as a glyph after the name. */
export interface StreakLook {
  view: StreakView;
  ring: boolean;
  glyph: boolean;
  celebrate: boolean;
}

/** What chats and contacts need of other features. While an optional member is absent, no screen offers it. */
export interface ChatsPorts {
  StreakVisibilityRow?: ComponentType<{ hidden: boolean; onChange(hidden: boolean): void }>;
  /** Follows the clock. Undefined when streaks are off, or this one is hidden or has not begun. */
  useStreakLook(conversation: ConversationMeta): StreakLook | undefined;
  /** Makes its child pop once, when the streak reaches a stage that the user has not seen. */
  StreakStageBump?: ComponentType<{
    conversationId: string;
    view: StreakView;
    enabled: boolean;
    scale?: number;
    children: ReactNode;
  }>;
  StreakSheet?: ComponentType<{
    conversation: ConversationMeta;
    renderAvatar(size: number): ReactNode;
    onClose(): void;
  }>;
}

const nothing = () => undefined;

export const chatsPorts: ChatsPorts = {
  useStreakLook: nothing,
};

export function bindChatsPorts(ports: Partial<ChatsPorts>): void {
  Object.assign(chatsPorts, ports);
}
