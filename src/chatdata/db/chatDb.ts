// biome-ignore-all lint/nursery/noMisusedPromises: the linter takes a record of async functions for a promise
import type { SqlConnection, SqlRunner } from "../../platform/database";
import { conversationQueries } from "./queries/conversations";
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
import { suspiciousWindowQueries } from "./queries/suspiciousWindows";
import { undecryptableQueries } from "./queries/undecryptable";
import { wholeTableQueries } from "./queries/wholeTables";
import { createSql, type Sql } from "./sql";

export interface ChatDbOptions {
  isSearchReady?: () => boolean;
  /** A history has been deleted, and its rows wait for the eraser. */
  onRowsMarked?: () => void;
}

/** Everything that can be asked of the chat database. Chat state is changed only through the writer. */
export interface ChatDb extends ReturnType<typeof queries> {
  /**
   * Completes with the result of `work` after the commit, and fails after the rollback. `work` must use only
   * the database that it is given: any other would wait for this very transaction.
   */
  inTransaction<T>(work: (db: ChatDb) => Promise<T>): Promise<T>;
}

export function createChatDb(connection: SqlConnection | SqlRunner, options: ChatDbOptions = {}): ChatDb {
  const over = (sql: Sql): ChatDb => ({
    ...queries(sql, options),
    inTransaction: (work) => sql.atomically((tx) => work(over(tx))),
  });
  return over(createSql(connection));
}

function queries(sql: Sql, { isSearchReady = () => true, onRowsMarked }: ChatDbOptions) {
  return {
    ...conversationQueries(sql),
    ...historyDeletionQueries(sql, onRowsMarked),
    ...messageReads(sql),
    ...messageWrites(sql),
    ...mediaQueries(sql),
    ...linkQueries(sql),
    ...searchQueries(sql, isSearchReady),
    ...reactionQueries(sql),
    ...undecryptableQueries(sql),
    ...heldChangeQueries(sql),
    ...repeatQueries(sql),
    ...seenQueries(sql),
    ...healRequestQueries(sql),
    ...suspiciousWindowQueries(sql),
    ...outgoingMediaQueries(sql),
    ...keyValueQueries(sql),
    ...wholeTableQueries(sql),
  };
}
