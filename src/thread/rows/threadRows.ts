import type { ConversationMeta } from "../../chatdata/model/conversation";
import type { ChatMessage, MessageRef } from "../../chatdata/model/message";
import type { PersonLookup } from "../../chats/contacts/personLookup";
import type { AuthorName } from "../../chats/contacts/useAuthorName";
import type { Person } from "../../rendering/chrome/row";

/** Where the gestures on a row lead. The record may be a new one at every render. */
export interface RowActions {
  /** `pageY` is the height at which the finger or the pointer came down on the row. */
  openMessageMenu(message: ChatMessage, pageY: number): void;
  react(message: ChatMessage, emoji: string): void;
  showReactors(reactors: { emoji: string; userId: string }[]): void;
  jumpToAddress(address: MessageRef): void;
  openUser(userId: string): void;
  retrySend(message: ChatMessage): void;
  cancelSend(message: ChatMessage): void;
  openMedia(message: ChatMessage): void;
  toggleForwardSelection(messages: readonly ChatMessage[]): void;
}

/** What `useRenderMessage` needs of the screen. Reactions, the account and the names it reads by itself. */
export interface ThreadRows {
  meta: ConversationMeta;
  /** The messages shown, among which the targets of replies are looked up. */
  messages: readonly ChatMessage[];
  authorName: AuthorName;
  readOnly: boolean;
  /** Only while the search is open. The same list for as long as the terms are the same. */
  searchTerms?: readonly string[];
  /** The `addrKey`s of the selected messages, only in selection mode. */
  selectedKeys?: Pick<ReadonlySet<string>, "has">;
  actions: RowActions;
}

/** What all rows of a thread share. A new one draws every row again. */
export interface RowSetting extends Pick<ThreadRows, "authorName" | "readOnly" | "searchTerms"> {
  self: Person;
  inGroup: boolean;
  personOf: PersonLookup;
  actions: { readonly current: RowActions };
  reveal(messages: readonly ChatMessage[]): void;
}
