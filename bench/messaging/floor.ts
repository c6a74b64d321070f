/*
 * Carries direct messages between two phones in one process with bare Olm and SQLite calls, as a
 * yardstick for the real app. floorPhones sets up the session pair and gives each phone a database
 * file and a small in-memory map for its pickled session and journal. An envelope from one phone's
 * send or encrypt goes to the other's receive, which decrypts, seals and commits it in batches.
 * Both steps move the ratchet on, so the session is pickled again after each use. The caller
 * carries the envelopes, and their order decides the order of the rows.
 */
import { createHash, createHmac, randomBytes, randomUUID } from "node:crypto";
import type initSqlite from "@evolu/sqlite-wasm";
import { newEnvelopeId } from "../../backend/messaging/envelopeId";
import { migrateChatSchema } from "../../src/chatdata/db/schema";
import { installMessageSearch } from "../../src/chatdata/db/search/searchIndex";
import { installSpeedIndexes } from "../../src/chatdata/db/speedIndexes";
import { INCOMING_BATCH_MAX } from "../../src/engine/protocol/receive/batch";
import { chunks } from "../../src/foundation/lists";
import type { SqlConnection, SqlValue } from "../../src/platform/database";
import { OpenFile } from "../../src/platform/internal/database/openFile";
import { nodeRequire } from "../../src/platform/internal/node";
import { olmBuild } from "../../src/platform/olm";

// What a direct message cannot cost less than: libolm, the franking, the sealed journal and the commits, called
// one after another with nothing around them. There is no server, no store and no check of what a peer sends.
// The file is opened and given its schema by the app's own code, so cipher, indexes and search are the same.

type Session = InstanceType<typeof olmBuild.Session>;

/**
 * The payload is the JSON of Olm's type and body. The commitment travels beside it, so the
 * receiver can check it against the decrypted text.
 */
interface Envelope {
  id: string;
  senderId: string;
  sentAt: number;
  commitment: string;
  payload: string;
}

export type FloorPhone = Awaited<ReturnType<typeof floorPhone>>;

/**
 * Both phones use this one id: it is part of the plaintext and of the commitment, which would not
 * match otherwise.
 */
const CHAT = randomUUID();
/**
 * Rows passed to insertion must list their nine values in this order.
 */
const COLUMNS = "msg_id, server_id, conversation_id, sender_id, kind, body, sent_at, status, franking";

/** Two phones that share a session. */
export async function floorPhones(): Promise<[FloorPhone, FloorPhone]> {
  await olmBuild.init();
  const [anna, boris] = [new olmBuild.Account(), new olmBuild.Account()];
  for (const account of [anna, boris]) account.create();
  boris.generate_one_time_keys(1);
  // Just one key was generated, so the first value is the one the outbound session uses up.
  const [oneTimeKey = ""] = Object.values<string>(JSON.parse(boris.one_time_keys()).curve25519);
  const [outbound, inbound] = [new olmBuild.Session(), new olmBuild.Session()];
  outbound.create_outbound(anna, JSON.parse(boris.identity_keys()).curve25519, oneTimeKey);
  const { type, body } = outbound.encrypt("");
  inbound.create_inbound(boris, body);
  // Creating the inbound session only takes the keys from the first message. Decrypting that same
  // message brings the two ratchets into step.
  inbound.decrypt(type, body);
  return [await floorPhone(outbound), await floorPhone(inbound)];
}

async function floorPhone(session: Session) {
  const userId = randomUUID();
  const pickleKey = randomBytes(32).toString("hex");
  // The key can encrypt but not decrypt: the journal is written here and never read back.
  const journalKey = await crypto.subtle.importKey("raw", randomBytes(32), "AES-GCM", false, ["encrypt"]);
  const items = new Map([["session", session.pickle(pickleKey)]]);
  const file = await openChatFile();
  // Sending and receiving only update this row, so it has to exist beforehand.
  file.execute("INSERT INTO conversations (id, type, last_message_at) VALUES (?, 'direct', 0)", [CHAT]);

  // Works on a fresh copy from the stored pickle and stores it again after the step, so the moved
  // ratchet is kept. If the step throws, the earlier pickle stays in place. free is needed because
  // the session lives in WebAssembly memory, which the garbage collector does not reclaim.
  function withSession<Result>(step: (session: Session) => Result): Result {
    const unpickled = new olmBuild.Session();
    unpickled.unpickle(pickleKey, items.get("session") ?? "");
    const result = step(unpickled);
    items.set("session", unpickled.pickle(pickleKey));
    unpickled.free();
    return result;
  }

  // Puts the statements into one transaction, so they share a single sync to disk. A send costs
  // two such commits, a received batch one.
  function commit(...statements: [sql: string, params: SqlValue[]][]): void {
    file.execute("BEGIN");
    for (const [sql, params] of statements) file.execute(sql, params);
    file.execute("COMMIT");
  }

  // Leaves no row behind, so a backlog can be made without the cost of sending. The fresh franking
  // key travels inside the encrypted text, and only the commitment made with it stays outside.
  function encrypt(body: string, clientMsgId: string = randomUUID()): Envelope {
    const fk = randomBytes(32).toString("base64");
    const plaintext = JSON.stringify({ v: 1, kind: "text", conversationId: CHAT, body, clientMsgId, fk });
    const { commitment } = frank(fk, clientMsgId, body);
    const payload = JSON.stringify(withSession((session) => session.encrypt(plaintext)));
    return { id: newEnvelopeId(Date.now()), senderId: userId, sentAt: Date.now(), commitment, payload };
  }

  function send(body: string): Envelope {
    const [msgId, at] = [randomUUID(), Date.now()];
    // The row is committed as sending, without a server id, before anything is encrypted. The
    // second commit fills in the envelope's id and marks it as sent.
    commit(insertion([[msgId, null, CHAT, userId, "text", body, at, "sending", null]]), [
      `UPDATE conversations SET last_message_at = ?, last_message_preview = ?, last_message_msg_id = ?,
         last_message_status = 'sending' WHERE id = ?`,
      [at, body, msgId, CHAT],
    ]);
    const envelope = encrypt(body, msgId);
    commit(
      [
        "UPDATE messages SET status = 'sent', server_id = ?, sent_at = ? WHERE msg_id = ?",
        [envelope.id, envelope.sentAt + 1, msgId],
      ],
      ["UPDATE conversations SET last_message_status = 'sent' WHERE id = ?", [CHAT]],
    );
    return envelope;
  }

  async function receiveBatch(envelopes: readonly Envelope[]): Promise<void> {
    // The ids travel as one JSON parameter, so the statements read the same for any batch size.
    const ids = JSON.stringify(envelopes.map(({ id }) => id));
    file.execute(
      `SELECT value FROM json_each(?) WHERE EXISTS (SELECT 1 FROM messages WHERE server_id = value)
       OR EXISTS (SELECT 1 FROM ingested WHERE server_id = value)`,
      [ids],
    );
    // The envelopes are decrypted strictly in turn, each from the pickle that the one before left
    // behind. A batch of 3 means three rounds of unpickling and pickling.
    const plaintexts = envelopes.map(({ payload }) => {
      const { type, body } = JSON.parse(payload);
      return withSession((session) => session.decrypt(type, body));
    });
    // AES-GCM must not see the same nonce twice under one key, so each batch draws a new one.
    const cipher = { name: "AES-GCM", iv: randomBytes(12) };
    const sealed = await crypto.subtle.encrypt(cipher, journalKey, Buffer.from(JSON.stringify(plaintexts)));
    // Olm cannot decrypt a message a second time, so the plaintexts are sealed before the rows are
    // committed. Each batch replaces the journal of the last.
    items.set("journal", Buffer.from(sealed).toString("base64"));

    let preview = "";
    const rows = envelopes.map(({ id, senderId, sentAt, commitment }, index) => {
      const { body, clientMsgId, fk: key } = JSON.parse(plaintexts[index] ?? "");
      // The commitment is computed again from the decrypted key, id and body. A mismatch throws
      // before any row of the batch is written.
      const opened = frank(key, clientMsgId, body);
      if (opened.commitment !== commitment) throw new Error("the franking does not open");
      // After the loop this holds the last body of the batch, which becomes the chat's preview.
      preview = body;
      const franking = JSON.stringify({ v: 2, key, tag: commitment, ...opened, attachment: "" });
      return [clientMsgId, id, CHAT, senderId, "text", body, sentAt, "received", franking];
    });
    // Rows, ingested ids and the unread count change in one transaction, so a reader of the file
    // does not see one without the others.
    commit(
      insertion(rows),
      ["INSERT INTO ingested (server_id, at) SELECT value, ? FROM json_each(?)", [Date.now(), ids]],
      [
        `UPDATE conversations SET last_message_at = ?, last_message_preview = ?, last_message_msg_id = NULL,
         last_message_status = NULL, unread_count = unread_count + ? WHERE id = ?`,
        [Date.now(), preview, rows.length, CHAT],
      ],
    );
  }

  return {
    encrypt,
    send,
    async receive(envelopes: readonly Envelope[]): Promise<void> {
      // Batches run one after another, since they share the session's pickle and the file.
      for (const batch of chunks(envelopes, INCOMING_BATCH_MAX)) await receiveBatch(batch);
    },
    // With a single column, the flat list of values is already the list of bodies.
    bodies: () => file.execute("SELECT body FROM messages ORDER BY id").values,
  };
}

/**
 * Two rows give two groups of placeholders and 18 parameters. There must be at least one row, as
 * VALUES cannot be empty. A row that breaks a uniqueness rule is skipped without an error.
 */
function insertion(rows: readonly SqlValue[][]): [string, SqlValue[]] {
  const values = rows.map(() => "(?, ?, ?, ?, ?, ?, ?, ?, ?)").join();
  return [`INSERT OR IGNORE INTO messages (${COLUMNS}) VALUES ${values}`, rows.flat()];
}

/**
 * The HMAC covers the body through its digest, together with chat and message id, so a change to
 * one of them gives another commitment.
 */
function frank(key: string, msgId: string, body: string) {
  const bodyDigest = createHash("sha256").update(body).digest("base64");
  const hmac = createHmac("sha256", Buffer.from(key, "base64"));
  return { bodyDigest, commitment: hmac.update(`${CHAT}:${msgId}:${bodyDigest}`).digest("base64") };
}

async function openChatFile(): Promise<OpenFile> {
  const library: { default: typeof initSqlite } = nodeRequire()("@evolu/sqlite-wasm");
  // A random name gives each phone a file of its own.
  const address = `file:/${randomUUID()}?vfs=multipleciphers-unix-none`;
  const file = new OpenFile(await library.default(), address, randomBytes(32).toString("hex"));
  const connection: SqlConnection = {
    async execute(sql, params) {
      const { columns, values, rowsAffected } = file.execute(sql, params);
      // Values arrive as one flat list: with two columns, four values become two rows. A statement
      // without columns would give a chunk size of 0, hence the 1.
      const rows = chunks(values, columns.length || 1).map((row) =>
        Object.fromEntries(columns.map((name, index) => [name, row[index] ?? null])),
      );
      return { rows, rowsAffected };
    },
    transaction: (run) =>
      run({ execute: connection.execute, post: (sql, params) => void file.execute(sql, params) }),
    close: async () => file.close(),
    delete: async () => file.close(),
  };
  file.execute("PRAGMA journal_mode = WAL");
  // With the write-ahead log, FULL syncs the log at each commit, so the number of commits weighs
  // on the cost.
  file.execute("PRAGMA synchronous = FULL");
  await migrateChatSchema(connection);
  await installSpeedIndexes(connection);
  // A file without the index would make inserts cheaper than in the app and the floor too low, so
  // this stops the run.
  if (!(await installMessageSearch(connection))) throw new Error("the floor has no search index");
  return file;
}
