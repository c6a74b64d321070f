/*
 * Defines the tables of the chat database and brings a file up to the current version. The
 * migration compares the version stored in the file with the constant here, then creates missing
 * tables, adds missing columns and creates the side tables. It looks at what the file actually
 * contains instead of replaying one step per version, so a new file and an old one take the same
 * path.
 */
import type { SqlRunner } from "../../platform/database";
import { columnNames, createSql, type Sql } from "./sql";

// Backup archives carry rows by column name, so names, types and encodings are a stored format.
// Times are milliseconds; structured values are compact JSON, in which queries look for fragments.

export const SCHEMA_VERSION = 28;

/**
 * `as const` keeps the literal names, from which `ChatTable` is derived. This list creates
 * nothing: a new table also needs its `CREATE` statement below.
 */
export const CHAT_TABLES = [
  "conversations",
  "messages",
  "kv",
  "undecryptable",
  "reactions",
  "outgoing_media",
  "ingested",
  "heal_requests",
  "megolm_indexes",
  "suspicious_windows",
] as const;

export type ChatTable = (typeof CHAT_TABLES)[number];

/**
 * `IF NOT EXISTS` leaves an existing table as it is, even when it lacks columns given here, which
 * is why the missing ones are added in a separate step. The indexes run before that step, so they
 * may use only columns that the oldest file already has. `msg_address` makes a message unique by
 * conversation, sender and `msg_id` together, so two senders may use the same `msg_id`.
 * `msg_server_id` covers only rows that have a server id.
 */
const HISTORY_TABLES = [
  `CREATE TABLE IF NOT EXISTS conversations (
    id TEXT PRIMARY KEY,
    type TEXT NOT NULL,
    peer_user_id TEXT,
    title TEXT,
    last_message_at INTEGER NOT NULL,
    last_message_preview TEXT NOT NULL DEFAULT '',
    unread_count INTEGER NOT NULL DEFAULT 0,
    peer_delivered_up_to INTEGER,
    peer_read_up_to INTEGER,
    avatar_id TEXT,
    members TEXT
  )`,
  `CREATE TABLE IF NOT EXISTS messages (
    id INTEGER PRIMARY KEY,
    msg_id TEXT NOT NULL,
    server_id TEXT,
    conversation_id TEXT NOT NULL,
    sender_id TEXT NOT NULL,
    kind TEXT NOT NULL,
    body TEXT NOT NULL,
    sent_at INTEGER NOT NULL,
    edited_at INTEGER,
    deleted INTEGER NOT NULL DEFAULT 0,
    status TEXT NOT NULL,
    media_path TEXT,
    reply_meta TEXT
  )`,
  "CREATE UNIQUE INDEX IF NOT EXISTS msg_server_id ON messages (server_id) WHERE server_id IS NOT NULL",
  "CREATE UNIQUE INDEX IF NOT EXISTS msg_address ON messages (conversation_id, sender_id, msg_id)",
  "CREATE INDEX IF NOT EXISTS msg_conv_time ON messages (conversation_id, sent_at, id)",
  "CREATE INDEX IF NOT EXISTS msg_msg_id ON messages (msg_id)",
  "CREATE TABLE IF NOT EXISTS kv (key TEXT PRIMARY KEY, value TEXT NOT NULL)",
];

/** Columns that the files of some earlier build lack. */
const LATER_CONVERSATION_COLUMNS = {
  peer_delivered_up_to: "INTEGER",
  peer_read_up_to: "INTEGER",
  avatar_id: "TEXT",
  members: "TEXT",
  mute_until: "INTEGER",
  pinned_at: "INTEGER",
  last_message_msg_id: "TEXT",
  last_message_status: "TEXT",
  streak: "TEXT",
  streak_hidden: "INTEGER",
  read_only: "INTEGER",
  closed: "INTEGER",
};

/**
 * SQLite can add a NOT NULL column only with a default other than NULL, hence the 0 for
 * `suspicious`. The other columns are nullable, and rows that already exist read NULL there.
 */
const LATER_MESSAGE_COLUMNS = {
  media_meta: "TEXT",
  media_state: "TEXT",
  media_thumb_path: "TEXT",
  reply_meta: "TEXT",
  pending_media_kind: "TEXT",
  forward_meta: "TEXT",
  group_id: "TEXT",
  suspicious: "INTEGER NOT NULL DEFAULT 0",
  entities: "TEXT",
  franking: "TEXT",
  deleted_notice: "TEXT",
  reported_at: "INTEGER",
  unparsed_payload: "TEXT",
};

/**
 * These tables get no later columns: changing a statement here does not alter a table that a file
 * already has, so a new column would need its own `addMissingColumns` step. The composite keys
 * decide what counts as a duplicate. A reactor, for instance, has one row per target message
 * whatever the emoji, so a second emoji has to replace the first.
 */
const SIDE_TABLES = [
  `CREATE TABLE IF NOT EXISTS undecryptable (
    server_id TEXT PRIMARY KEY,
    conversation_id TEXT NOT NULL,
    sender_id TEXT NOT NULL,
    sender_key TEXT NOT NULL,
    session_id TEXT NOT NULL,
    payload TEXT NOT NULL,
    sent_at INTEGER NOT NULL
  )`,
  "CREATE INDEX IF NOT EXISTS undecryptable_session ON undecryptable (conversation_id, sender_key, session_id)",
  `CREATE TABLE IF NOT EXISTS reactions (
    conversation_id TEXT NOT NULL,
    target_sender_id TEXT NOT NULL,
    target_msg_id TEXT NOT NULL,
    reactor_id TEXT NOT NULL,
    emoji TEXT NOT NULL,
    reacted_at INTEGER NOT NULL,
    PRIMARY KEY (conversation_id, target_sender_id, target_msg_id, reactor_id)
  )`,
  `CREATE TABLE IF NOT EXISTS outgoing_media (
    msg_id TEXT PRIMARY KEY,
    conversation_id TEXT NOT NULL,
    group_id TEXT,
    position INTEGER NOT NULL,
    enqueued_at INTEGER NOT NULL,
    media_kind TEXT NOT NULL,
    src_path TEXT NOT NULL,
    pick TEXT NOT NULL,
    prepared TEXT,
    stage TEXT NOT NULL,
    resume_stage TEXT,
    paused INTEGER NOT NULL DEFAULT 0,
    random_id TEXT NOT NULL,
    thumb_random_id TEXT,
    attempts INTEGER NOT NULL DEFAULT 0,
    next_attempt_at INTEGER,
    last_progress_at INTEGER NOT NULL,
    last_error TEXT
  )`,
  "CREATE TABLE IF NOT EXISTS ingested (server_id TEXT PRIMARY KEY, at INTEGER NOT NULL)",
  `CREATE TABLE IF NOT EXISTS heal_requests (
    id TEXT PRIMARY KEY,
    kind TEXT NOT NULL,
    conversation_id TEXT NOT NULL,
    owner_id TEXT NOT NULL,
    sender_key TEXT,
    session_id TEXT,
    from_index INTEGER,
    stage INTEGER NOT NULL DEFAULT 0,
    round INTEGER NOT NULL DEFAULT 0,
    next_at INTEGER NOT NULL,
    created_at INTEGER NOT NULL,
    state TEXT NOT NULL DEFAULT 'waiting'
  )`,
  `CREATE TABLE IF NOT EXISTS megolm_indexes (
    conversation_id TEXT NOT NULL,
    sender_key TEXT NOT NULL,
    session_id TEXT NOT NULL,
    msg_index INTEGER NOT NULL,
    sent_at INTEGER NOT NULL,
    PRIMARY KEY (conversation_id, sender_key, session_id, msg_index)
  )`,
  `CREATE TABLE IF NOT EXISTS suspicious_windows (
    sender_id TEXT NOT NULL,
    from_at INTEGER NOT NULL,
    to_at INTEGER NOT NULL,
    PRIMARY KEY (sender_id, from_at, to_at)
  )`,
];

/**
 * Brings a file of any earlier version up to date; one of a later version is left as it is.
 * Every step can be repeated and the version is written last, so an interrupted run is simply run again.
 */
export async function migrateChatSchema(connection: SqlRunner): Promise<void> {
  const sql = createSql(connection);
  // A new SQLite file has version 0 and so runs every step. At 28 the file is current, and at 29
  // it belongs to a later build; both return here after a single query.
  if (((await sql.number("PRAGMA user_version")) ?? 0) >= SCHEMA_VERSION) return;

  // The tables must exist before columns can be added to them. In a new file this step creates
  // `conversations` with 4 of the 12 later columns, and the next one adds the other 8.
  await sql.runAll(HISTORY_TABLES);
  await addMissingColumns(sql, "conversations", LATER_CONVERSATION_COLUMNS);
  await addMissingColumns(sql, "messages", LATER_MESSAGE_COLUMNS);
  await sql.runAll(SIDE_TABLES);
  await sql.run(`PRAGMA user_version = ${SCHEMA_VERSION}`);
}

async function addMissingColumns(sql: Sql, table: ChatTable, columns: Record<string, string>) {
  // The columns are read from the file on every run, so a repeated run sees those that an
  // interrupted one has already added.
  const existing = await columnNames(sql, table);
  // SQLite has no `IF NOT EXISTS` for added columns and reports an error for a duplicate name, so
  // columns that are present must be filtered out. In a new file `reply_meta` is skipped this way,
  // because its table was created with it.
  const missing = Object.entries(columns).filter(([name]) => !existing.includes(name));
  await sql.runAll(missing.map(([name, type]) => `ALTER TABLE ${table} ADD COLUMN ${name} ${type}`));
}
