/*
 * Opens encrypted chat databases for tests and makes the messages to put into them. `openTestDb`
 * prepares an empty file and wraps the same connection that it returns, so a test can check
 * through raw SQL what `db` has written. The message builders share a sender and a time by
 * default, and `fields` override both.
 */
import { onTestFinished } from "vitest";
import { createChatDb } from "../../src/chatdata/db/chatDb";
import { installDeletionTriggers } from "../../src/chatdata/db/queries/deletedRows";
import { migrateChatSchema } from "../../src/chatdata/db/schema";
import { installMessageSearch } from "../../src/chatdata/db/search/searchIndex";
import { installSpeedIndexes } from "../../src/chatdata/db/speedIndexes";
import { createSql } from "../../src/chatdata/db/sql";
import type { ChatMessage } from "../../src/chatdata/model/message";
import type { IncomingMessage } from "../../src/chatdata/writer/inputs";
import type { MediaDescriptor } from "../../src/content/envelope/payloads";
import { openDatabase } from "../../src/platform/database";
import { uuid } from "../../src/platform/random";
import { aDescriptor, aMessage } from "./messages";

/** An encrypted file without any table, deleted when the test ends. */
export async function openEmptyFile() {
  const connection = await openDatabase({ name: `${uuid()}.db`, key: "ab".repeat(32) });
  // Needs a running test, so no file can be opened at the top level of a module.
  onTestFinished(() => connection.delete());
  return connection;
}

export async function openTestDb() {
  const connection = await openEmptyFile();
  // The schema comes first, because the indexes, the search and the triggers build on its tables.
  await migrateChatSchema(connection);
  await installSpeedIndexes(connection);
  await installMessageSearch(connection);
  await installDeletionTriggers(createSql(connection));
  const db = createChatDb(connection);
  const insert = async (...messages: ChatMessage[]) => {
    for (const message of messages) await db.insertMessageWithId(message);
  };
  return { connection, db, insert };
}

/** A text from "peer" in the conversation "chat", unless `fields` say otherwise. */
export function message(msgId: string, fields: Partial<ChatMessage> = {}): ChatMessage {
  // Every message gets the time 100 by default, so a test of order must set `sentAt` itself.
  return aMessage(msgId, { senderId: "peer", body: msgId, sentAt: 100, ...fields });
}

export function incoming(msgId: string, fields: Partial<IncomingMessage> = {}): IncomingMessage {
  // `incoming("a")` gets the server id "server-a" and the body "a". Another `msgId` in `fields`
  // changes neither, as they derive from the argument.
  const delivery = { serverId: `server-${msgId}`, conversationType: "direct", sentAt: 100 } as const;
  return { msgId, conversationId: "chat", senderId: "peer", body: msgId, ...delivery, ...fields };
}

export function photo(fields: Partial<MediaDescriptor> = {}): MediaDescriptor {
  return aDescriptor("photo", fields);
}

export function msgIds(messages: readonly { msgId: string }[]): string[] {
  return messages.map(({ msgId }) => msgId);
}
