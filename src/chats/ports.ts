import type { ComponentType } from "react";
import type { ChatMessage } from "../chatdata/model/message";

/** The names in the device's phone book, by the digits of the number. */
export type BookByPhone = Readonly<Record<string, string>>;

export type ReportTarget =
  | { kind: "user"; userId: string }
  | { kind: "group"; conversationId: string }
  | { kind: "message"; conversationId: string; message: ChatMessage; thread: readonly ChatMessage[] };

/** What chats and contacts need of other features. While an optional member is absent, no screen offers it. */
export interface ChatsPorts {
  phoneBook: {
    /** The same object for as long as nothing changes. */
    bookByPhone(): BookByPhone;
    subscribe(onChange: () => void): () => void;
    loadPhoneBookNames(): Promise<void>;
    shouldSync(): boolean;
    syncPhoneBook(options: { interactive: boolean }): Promise<unknown>;
  };
  /** Drops a message from the queue of outgoing media, if it is there. */
  cancelMediaItem(msgId: string): Promise<void>;
  startOutgoingCall?(userId: string, name: string, video: boolean): void;
  ReportDialog?: ComponentType<{ target: ReportTarget; onClose(): void }>;
  SharedMediaSection?: ComponentType<{ conversationId: string; title: string }>;
  StreakVisibilityRow?: ComponentType<{ hidden: boolean; onChange(hidden: boolean): void }>;
}

const EMPTY_BOOK: BookByPhone = {};
const nothing = () => undefined;
const nothingLater = async () => undefined;

export const chatsPorts: ChatsPorts = {
  phoneBook: {
    bookByPhone: () => EMPTY_BOOK,
    subscribe: () => nothing,
    loadPhoneBookNames: nothingLater,
    shouldSync: () => false,
    syncPhoneBook: nothingLater,
  },
  cancelMediaItem: nothingLater,
};

export function bindChatsPorts(ports: Partial<ChatsPorts>): void {
  Object.assign(chatsPorts, ports);
}
