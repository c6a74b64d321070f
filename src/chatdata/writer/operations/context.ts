import type { ChatDb } from "../../db/chatDb";
import type { ChatMessage } from "../../model/message";

/** What an operation works with. Its database is bound to the operation's own transaction. */
export interface WriteContext {
  db: ChatDb;
  now(): number;
  preview(message: ChatMessage, own: boolean): string;
}
