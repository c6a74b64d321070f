import type { DirectoryEntry } from "../../../chatdata/directory/directoryEntry";
import type { Member } from "../../../chatdata/model/conversation";
import type { ChatUpdateWrites } from "../../../chatdata/store/chatMemory";
import type { UserCard } from "../../../wire/records";

/** All that the updates about chats need of the rest of the app. */
export interface ChatUpdateContext {
  /** A write that fails makes its update fail, so that it is tried again. */
  chat(): ChatUpdateWrites;
  myUserId(): string | undefined;
  membersOf(conversationId: string): readonly Member[];
  directoryCard(userId: string): DirectoryEntry | undefined;
  hasUser(userId: string): boolean;
  directConversationIdOf(userId: string): string | undefined;
  streakLineAllowed(conversationId: string): boolean;

  getUsers(userIds: readonly string[]): Promise<UserCard[]>;
  rememberUsers(cards: readonly UserCard[]): void;
  /** Fetches the conversation with its members from the server, and writes it; or removes it, if it is not the user's. */
  fetchOrForget(conversationId: string): Promise<unknown>;
  /** Never fails, and repeats by itself what could not be read. */
  mergeServerList(): Promise<unknown>;
  /** Makes a fetch that is under way ask again. */
  outdateAnswers(conversationId: string): void;
  resetGroupSession(conversationId: string): Promise<void>;
  /** Calls `announce` before it drops sessions with changed devices, and not when there are none. */
  resetDevicesOf(userId: string, announce: () => Promise<unknown>): Promise<unknown>;
  flushQueuedMessages(): Promise<unknown>;
  /** Waits for the envelopes that have arrived. True when the session is still the same. */
  finishArrived(): Promise<boolean>;

  beforeChatDeleted(conversationId: string): void;
  readOnlyChanged(conversationId: string): void;
}
