/*
 * Takes a history through the whole round trip: written from one test database as JSON Lines,
 * verified, and read into another through a receiver. Other cases feed hand-made records to the
 * parser to see malformed archives refused, database failures passed on and unknown data skipped.
 * Row cleaning is also tested without a database. Archive text reaches the parser in chunks cut
 * without regard to line ends.
 */
import { describe, expect, it, vi } from "vitest";
import { message, openTestDb } from "../../../../tests/support/chatDatabase";
import type { ChatDb } from "../../../chatdata/db/chatDb";
import { now } from "../../../platform/clock";
import { ArchiveFormatError } from "./format";
import { readArchive, splitLines, verifyArchive } from "./readArchive";
import { normalizeArchiveMs, sanitizeMessageRow } from "./sanitizeRows";
import { writeArchive } from "./writeArchive";

const HEADER = { t: "header", v: 1, userId: "anna" };
const CHAT = { t: "conversations", row: { id: "chat", type: "direct", last_message_at: 1 } };
/**
 * A table that is missing here counts as 0, so this record closes an archive of one conversation
 * and nothing else.
 */
const END = { t: "end", conversations: 1 };

const into = ({ importRows }: Pick<ChatDb, "importRows">) => ({
  importRows,
  takeChange: vi.fn(),
  takeUnopened: vi.fn(),
});

/** The chunks cut through the lines, as a file's do. */
function linesOf(text: string) {
  return splitLines(
    (async function* () {
      for (let start = 0; start < text.length; start += 97) yield text.slice(start, start + 97);
    })(),
  );
}

/**
 * The separator leaves a carriage return on the line and a blank line after it; the parser trims
 * the one and skips the other. Without records there are no chunks at all.
 */
const archiveOf = (...records: unknown[]) =>
  linesOf(records.map((record) => JSON.stringify(record)).join("\r\n\n"));

it("carries a history over several batches, once however often it is read", async () => {
  const [from, to] = [await openTestDb(), await openTestDb()];
  await from.db.importRows("conversations", [CHAT.row]);
  const sent = Array.from({ length: 1100 }, (_, n) => message(`m${n}`, { serverId: `s${n}` }));
  const upload = message("not uploaded", { kind: "media", status: "sending" });
  await from.db.insertMessagesWithIds([...sent, upload]);
  // This row has the local key of the archive's first message.
  await to.insert(message("already here"));

  const parts: string[] = [];
  const written = await writeArchive(from.db, async (part) => void parts.push(part), {
    userId: "anna",
    createdAt: 5,
  });
  const text = parts.join("");
  // The writer and `verifyArchive` count the unfinished upload too. Cleaning drops it on reading,
  // hence the 1100 messages below.
  expect(written).toEqual({ conversations: 1, messages: 1101, reactions: 0 });
  expect(await verifyArchive(linesOf(text), "anna")).toEqual({ counts: written, createdAt: 5 });

  const progress = vi.fn();
  await readArchive(linesOf(text), into(to.db), "anna");
  expect(await readArchive(linesOf(text), into(to.db), "anna", progress)).toEqual({
    ...written,
    messages: 1100,
  });
  // Progress counts records, the dropped upload among them: 1 conversation and 1101 messages make
  // 1102. It is reported at each multiple of 500 and once more at the end.
  expect(progress.mock.calls.flat()).toEqual([500, 1000, 1102]);
  const stored = await to.db.getRecentMessages("chat", 5000);
  expect(stored.map(({ msgId }) => msgId).sort()).toEqual(
    ["already here", ...sent.map(({ msgId }) => msgId)].sort(),
  );
});

it("puts a message in the place of its placeholder, which no late key can then fill again", async () => {
  const { db, insert } = await openTestDb();
  const kept = { conversationId: "chat", senderId: "peer", senderKey: "k", sessionId: "s", payload: "p" };
  for (const serverId of ["s1", "s2"]) {
    await insert(message(serverId, { serverId }));
    await db.insertUndecryptable({ ...kept, serverId, sentAt: now() });
  }
  const from = await openTestDb();
  await from.insert(message("m1", { serverId: "s1" }));
  await from.insert(message("s2", { serverId: "s2" }));
  // `m1` shares its serverId with the local row `s1`, so it replaces that row and the waiting
  // ciphertext goes. `s2` arrives as the same placeholder, so its ciphertext must stay.
  await db.importRows(
    "messages",
    (await from.db.exportPage("messages", 0, 9)).map((row) => sanitizeMessageRow(row)!),
  );

  expect((await db.getRecentMessages("chat", 9)).map(({ msgId }) => msgId).sort()).toEqual(["m1", "s2"]);
  expect((await db.getUndecryptable("chat", "k", "s")).map(({ serverId }) => serverId)).toEqual(["s2"]);
});

// A record that is not an object is read as an empty one, so a leading `null` fails as a missing
// header. In the case of the wrong count, the end record claims one conversation where none was
// read.
it.each([
  ["пустой архив", []],
  ["архив без заголовка", [CHAT, END]],
  ["архив без заголовка", [null]],
  ["архив формата v2 новее приложения", [{ ...HEADER, v: 2 }, CHAT, END]],
  ["архив другого аккаунта", [{ ...HEADER, userId: "boris" }, CHAT, END]],
  ["архив обрезан: нет записи о завершении", [HEADER, CHAT]],
  ["архив неполный: число строк не совпало с записью о завершении", [HEADER, END]],
  ["данные после конца архива", [HEADER, CHAT, END, CHAT]],
])("refuses with «%s»", async (text, records) => {
  await expect(verifyArchive(archiveOf(...records), "anna")).rejects.toEqual(new ArchiveFormatError(text));
});

it.each([
  ["first", 1],
  ["last", 3],
])("fails when the database refuses the %s batch, and writes none after it", async (_, refused) => {
  // 1100 chats make batches of 500, 500 and 100. A refusal of the first surfaces when the second
  // flush awaits the pending write, that of the last in the closing `finally`.
  const chats = Array.from({ length: 1100 }, () => CHAT);
  let batches = 0;
  async function importRows() {
    if (++batches === refused) throw new Error("disk full");
  }
  const lines = archiveOf(HEADER, ...chats, { ...END, conversations: chats.length });
  await expect(readArchive(lines, into({ importRows }), "anna")).rejects.toThrow("disk full");
  expect(batches).toBe(refused);
});

it("lets no unknown table, column or value reach the database", async () => {
  const { db } = await openTestDb();
  const row = { ...CHAT.row, "title) VALUES (1); --": 1, members: { nested: true } };
  // None of these yields a row: `kv` is not an archive table, the second has no row, and 7 is not
  // an object. They are not counted either, so the end record still matches.
  const foreign = [{ t: "kv", row: { key: "k", value: "v" } }, { t: "messages" }, 7];
  await readArchive(archiveOf(HEADER, ...foreign, { ...CHAT, row }, END), into(db), "anna");
  expect(await db.exportPage("conversations", 0, 9)).toMatchObject([
    { id: "chat", title: null, members: null },
  ]);
  expect(await db.getKv("k")).toBeNull();
});

describe("cleaning a row", () => {
  it.each([
    ["a text", { kind: "text" }, "failed"],
    ["an uploaded file", { kind: "media", media_meta: "{}" }, "failed"],
    ["a file that only the old phone has", { kind: "media", media_meta: null }, undefined],
  ])("leaves it to the author whether to send %s again", (_, row, status) => {
    for (const unsent of ["queued", "sending", "failed"])
      expect(sanitizeMessageRow({ ...row, status: unsent })?.status).toBe(status);
  });

  it("keeps what describes the media, and drops what names the old phone's files", () => {
    const row = {
      id: 1,
      __rowid: 1,
      media_meta: "{}",
      media_path: "/a",
      media_state: "downloaded",
      sent_at: 17e14,
    };
    expect(sanitizeMessageRow(row)).toEqual({
      media_meta: "{}",
      media_path: null,
      media_state: null,
      sent_at: 17e11,
    });
  });

  // 17e17 loses six zeros where 17e14 above loses three, and both give 17e11. 1e14 is kept as it
  // is.
  it.each([
    [1e14, 1e14],
    [17e17, 17e11],
    [Number.POSITIVE_INFINITY, Number.POSITIVE_INFINITY],
    [null, null],
  ])("reads the time %s as %s", (stored, ms) => expect(normalizeArchiveMs(stored)).toBe(ms));
});
