import type { ComponentType, ReactNode } from "react";
import type { ConversationMeta } from "../chatdata/model/conversation";
import type { ChatMessage } from "../chatdata/model/message";
import type { StreakView } from "../uikit/streaks/streakView";

/** The names in the device's phone book, by the digits of the number. */
export type BookByPhone = Readonly<Record<string, string>>;

export type ReportTarget =
  | { kind: "user"; userId: string }
  | { kind: "group"; conversationId: string }
  | { kind: "message"; conversationId: string; message: ChatMessage; thread: readonly ChatMessage[] };

/** The service chat as the chat list shows it: the time and text of its newest notice. */
export interface ServiceChatSummary {
  lastMessageAt: number;
  preview: string;
  unreadCount: number;
}

/** A streak that is to be shown: as a ring around the avatar, or as a glyph after the name. */
export interface StreakLook {
  view: StreakView;
  ring: boolean;
  glyph: boolean;
  celebrate: boolean;
}

/** What chats and contacts need of other features. While an optional member is absent, no screen offers it. */
export interface ChatsPorts {
  phoneBook: {
    isAvailable: boolean;
    /** The same object for as long as nothing changes. */
    bookByPhone(): BookByPhone;
    subscribe(onChange: () => void): () => void;
    loadPhoneBookNames(): Promise<void>;
    shouldSync(): boolean;
    syncPhoneBook(options: { interactive: boolean }): Promise<unknown>;
  };
  ReportDialog?: ComponentType<{ target: ReportTarget; onClose(): void }>;
  StreakVisibilityRow?: ComponentType<{ hidden: boolean; onChange(hidden: boolean): void }>;
  /** Undefined while there are no notices; the same object for as long as nothing changes. */
  useServiceChat(): ServiceChatSummary | undefined;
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

const EMPTY_BOOK: BookByPhone = {};
const nothing = () => undefined;
const nothingLater = async () => undefined;

export const chatsPorts: ChatsPorts = {
  phoneBook: {
    isAvailable: false,
    bookByPhone: () => EMPTY_BOOK,
    subscribe: () => nothing,
    loadPhoneBookNames: nothingLater,
    shouldSync: () => false,
    syncPhoneBook: nothingLater,
  },
  useServiceChat: nothing,
  useStreakLook: nothing,
};

export function bindChatsPorts(ports: Partial<ChatsPorts>): void {
  Object.assign(chatsPorts, ports);
}
