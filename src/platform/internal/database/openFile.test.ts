/*
 * Tries OpenFile on a real SQLite that runs in Node: that closing releases the file, which cipher
 * a new file gets, and that files of the earlier cipher still open. The tests share one library,
 * so each takes file names of its own.
 */
import type initSqlite from "@evolu/sqlite-wasm";
import { describe, expect, it } from "vitest";
import { nodeRequire } from "../node";
import { OpenFile } from "./openFile";

const library: { default: typeof initSqlite } = nodeRequire()("@evolu/sqlite-wasm");
const sqlite = await library.default();

const KEY = "a".repeat(64);
const addressOf = (name: string) => `file:/${name}?vfs=multipleciphers-unix-none`;

it("gives its files back when it is closed", () => {
  const MOST_OPEN_FILES = 4096;
  for (let n = 0; n <= MOST_OPEN_FILES; n++) {
    const file = new OpenFile(sqlite, addressOf("reopened"), KEY);
    // This statement is cached and still prepared at the close, which must finalize it or the file
    // stays open. The loop runs 4097 times, once more than the limit it names.
    file.execute("SELECT 1");
    file.close();
  }
});

describe("the cipher", () => {
  it("of a new file is ChaCha20-Poly1305 over pages of 4 KB", () => {
    const made = new OpenFile(sqlite, addressOf("new"), KEY);
    made.execute("CREATE TABLE notes (body)");
    made.close();
    const file = new OpenFile(sqlite, addressOf("new"), KEY);
    // Opening alone would not prove the cipher, as the constructor falls back to the earlier one.
    expect(file.execute("PRAGMA cipher").values).toEqual(["chacha20"]);
    expect(file.execute("PRAGMA page_size").values).toEqual([4096]);
  });

  // The first attempt, with the new cipher, meets the log of the killed app and must leave it unharmed.
  it.each([
    ["closed", "SELECT 1"],
    ["killed", "SELECT 1"],
    ["killed", "PRAGMA wal_checkpoint(TRUNCATE)"],
  ])("of an earlier build, which was %s after %s, goes on opening", (end, step) => {
    const address = addressOf(`${end}-${step.length}`);
    const earlier = new sqlite.oo1.DB(address, "c");
    earlier.exec(
      `PRAGMA cipher = 'sqlcipher'; PRAGMA legacy = 4; PRAGMA key = 'raw:${KEY}'; PRAGMA locking_mode = exclusive;
       PRAGMA journal_mode = WAL; CREATE TABLE notes (body); ${step}; INSERT INTO notes VALUES ('old')`,
    );
    // Left open, the connection leaves its log behind as a killed app does: after the checkpoint
    // only the row is in it, otherwise the table too.
    if (end === "closed") earlier.close();

    expect(() => new OpenFile(sqlite, address, "b".repeat(64))).toThrow("SQLITE_NOTADB");
    const file = new OpenFile(sqlite, address, KEY);
    file.execute("INSERT INTO notes VALUES ('new')");
    file.close();
    expect(new OpenFile(sqlite, address, KEY).execute("SELECT body FROM notes").values).toEqual([
      "old",
      "new",
    ]);
  });
});
