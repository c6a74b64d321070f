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
  /** This is called when a history has been deleted, and its rows wait for the eraser. */
  onRowsMarked?: () => void;
}

/** Everything that can be asked of the chat database. Chat state is changed only through the writer. */
export interface ChatDb extends Queries {
  /**
   * Completes with the result of `work` after the commit, and fails after the rollback. `work` must use only
   * the database that it is given: any other would wait for this very transaction.
   */
  inTransaction<T>(work: (db: ChatDb) => Promise<T>): Promise<T>;
}

type Groups = ReturnType<typeof queryGroups>;
type MakeGroup = Groups[number];

/** The members of all groups in one record. */
type Queries<Rest = Groups> = Rest extends readonly [(sql: Sql) => infer Group, ...infer Others]
  ? Group & Queries<Others>
  : object;

export function createChatDb(connection: SqlConnection | SqlRunner, options: ChatDbOptions = {}): ChatDb {
  const sql = createSql(connection);
  const db = { inTransaction: transactionOf(sql) };
  const makerOf = new Map<string | symbol, MakeGroup>();
  for (const make of queryGroups(options)) {
    const group = make(sql);
    Object.assign(db, group);
    for (const name of Object.keys(group)) makerOf.set(name, make);
  }

  function transactionOf(outer: Sql): ChatDb["inTransaction"] {
    return (work) => outer.atomically((tx) => work(over(tx)));
  }

  // A transaction uses only a few of the hundred queries, so each group is made when it is first used.
  // Transactions cannot share their groups, because a late statement of one would then run in the next.
  function over(tx: Sql): ChatDb {
    const groups = new Map<MakeGroup, object>();
    return new Proxy({ inTransaction: transactionOf(tx) } as ChatDb, {
      get(own, name) {
        const make = makerOf.get(name);
        if (!make) return Reflect.get(own, name);
        const group = groups.get(make) ?? make(tx);
        groups.set(make, group);
        return Reflect.get(group, name);
      },
    });
  }

  return db as ChatDb;
}

function queryGroups({ isSearchReady = () => true, onRowsMarked }: ChatDbOptions) {
  return [
    conversationQueries,
    (sql: Sql) => historyDeletionQueries(sql, onRowsMarked),
    messageReads,
    messageWrites,
    mediaQueries,
    linkQueries,
    (sql: Sql) => searchQueries(sql, isSearchReady),
    reactionQueries,
    undecryptableQueries,
    heldChangeQueries,
    repeatQueries,
    seenQueries,
    healRequestQueries,
    suspiciousWindowQueries,
    outgoingMediaQueries,
    keyValueQueries,
    wholeTableQueries,
  ] as const;
}
