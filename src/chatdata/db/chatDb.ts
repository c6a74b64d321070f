import type { SqlConnection, SqlRunner } from "../../platform/database";
import { conversationQueries } from "./queries/conversations";
import { firstMessageQueries } from "./queries/firstMessages";
import { healRequestQueries } from "./queries/healRequests";
import { heldChangeQueries } from "./queries/heldChanges";
import { historyDeletionQueries } from "./queries/historyDeletion";
import { keyValueQueries } from "./queries/keyValue";
import { linkQueries } from "./queries/links";
import { mediaQueries } from "./queries/media";
import { messageReads } from "./queries/messageReads";
import { messageWrites } from "./queries/messageWrites";
import { outgoingMediaQueries } from "./queries/outgoingMedia";
import { reactionQueries } from "./queries/reactions";
import { repeatQueries } from "./queries/repeats";
import { searchQueries } from "./queries/search";
import { seenQueries } from "./queries/seen";
import { sentCommandQueries } from "./queries/sentCommands";
import { suspiciousWindowQueries } from "./queries/suspiciousWindows";
import { undecryptableQueries } from "./queries/undecryptable";
import { wholeTableQueries } from "./queries/wholeTables";
import { createSql, type Sql } from "./sql";

export interface ChatDbOptions {
  isSearchReady?: () => boolean;
  /** This is called when a history has been deleted, and its rows wait for the eraser. */
  onRowsMarked?: () => void;
}

/** Everything that can be asked of the chat database. Chat state is changed only through the writer. */
export type ChatDb = ReturnType<typeof queriesOver> & {
  /**
   * Completes with the result of `work` after the commit, and fails after the rollback. `work` must use only
   * the database that it is given: any other would wait for this very transaction.
   */
  inTransaction<T>(work: (db: ChatDb) => Promise<T>): Promise<T>;
};

export function createChatDb(connection: SqlConnection | SqlRunner, options: ChatDbOptions = {}): ChatDb {
  return chatDbOver(createSql(connection), options);
}

/** Every transaction has queries of its own, because a late statement must never run in the next transaction. */
function chatDbOver(sql: Sql, options: ChatDbOptions): ChatDb {
  return Object.assign(queriesOver(sql, options), {
    inTransaction: <T>(work: (db: ChatDb) => Promise<T>) =>
      sql.atomically((tx) => work(chatDbOver(tx, options))),
  });
}

/** `Object.assign` can name the type of four objects at most. */
type Joined<Groups> = Groups extends [infer First, ...infer Others] ? First & Joined<Others> : unknown;

/** All at once: step by step takes V8 four times as long, and spreading them into a literal two milliseconds. */
const joined = <Groups extends object[]>(...groups: Groups): Joined<Groups> => Object.assign({}, ...groups);

const queriesOver = (sql: Sql, { isSearchReady = () => true, onRowsMarked }: ChatDbOptions) =>
  joined(
    conversationQueries(sql),
    historyDeletionQueries(sql, onRowsMarked),
    messageReads(sql),
    messageWrites(sql),
    mediaQueries(sql),
    linkQueries(sql),
    reactionQueries(sql),
    searchQueries(sql, isSearchReady),
    seenQueries(sql),
    repeatQueries(sql),
    suspiciousWindowQueries(sql),
    undecryptableQueries(sql),
    heldChangeQueries(sql),
    healRequestQueries(sql),
    firstMessageQueries(sql),
    outgoingMediaQueries(sql),
    sentCommandQueries(sql),
    keyValueQueries(sql),
    wholeTableQueries(sql),
  );
