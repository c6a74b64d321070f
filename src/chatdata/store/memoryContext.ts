import type { Retries } from "../../foundation/async/retries";
import type { ChatDb } from "../db/chatDb";
import type { ChatMessage, MessageRef } from "../model/message";
import type { ChatWriter } from "../writer/chatWriter";
import type { KnownMediaFiles } from "../writer/inputs";
import type { ChatMemoryState } from "./chatState";
import { withMediaPatch } from "./mediaPatch";
import type { WindowLedger } from "./windowLedger";

/** These reads go to the database directly, without waiting in the writer's queue. */
export type WindowReads = Pick<
  ChatDb,
  | "getRecentMessages"
  | "getMessagesBefore"
  | "getMessagesAfter"
  | "getMessageByAddress"
  | "getNthIncomingFromEnd"
>;

export interface ChatMemoryHooks {
  /** Wraps every read of a window, so that a slow one can be shown. */
  track?<T>(work: () => Promise<T>): Promise<T>;
  cleared?(): void;
  /** Best effort, like the next two: none of them may throw. */
  unlinkFile?(path: string): void;
  conversationMediaGone?(conversationId: string): void;
  /** Without a message, all or many of the conversation's are gone. */
  messagesGone?(conversationId: string, message?: MessageRef): void;
  conversationForgotten?(conversationId: string): void;
  afterHydrate?(): void;
}

/** What the pieces of one chat memory share. */
export interface MemoryContext {
  get(): ChatMemoryState;
  /** Notifies subscribers once, and not at all when no field has changed. */
  set(change: Partial<ChatMemoryState>): void;
  reads: WindowReads;
  writer: ChatWriter;
  ledger: WindowLedger;
  /** These repeat what has failed, for as long as the same history is held. */
  retries: Retries;
  pageSize: number;
  hooks: ChatMemoryHooks;
  track<T>(work: () => Promise<T>): Promise<T>;
}

/**
 * A media state shows before it is written, so a page may have been read without it. Every page passes through here on
 * its way into a window.
 */
export function upToDate({ get }: MemoryContext, page: readonly ChatMessage[]): ChatMessage[] {
  const { mediaPatches } = get();
  return page.map((message) => withMediaPatch(message, mediaPatches));
}

export function unlinkMediaFiles(
  hooks: ChatMemoryHooks,
  owners: readonly (KnownMediaFiles | undefined)[],
): void {
  const paths = new Set(owners.flatMap((owner) => [owner?.mediaPath, owner?.mediaThumbPath]));
  for (const path of paths) if (path) hooks.unlinkFile?.(path);
}
