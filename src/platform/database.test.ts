/*
 * Checks what openDatabase and its connections promise by running SQL and looking at the rows,
 * counts and error codes that come back. Nearly every test opens the same file through openNotes
 * and leaves it open, so the next one depends on the reset in between to free the file and empty
 * it. Tests about ordering start work without awaiting it, then read the rows back to see whose
 * writes survived and in which order. The last group loads the modules afresh to act as several
 * phones.
 */
import { afterEach, describe, expect, it, vi } from "vitest";
import { openDatabase, type SqlRunner } from "./database";
import { testPlatform } from "./testing";

const file = { name: "chats.db", key: "a".repeat(64) };

/**
 * The opener is a parameter because a freshly loaded copy of the module brings its own. IF NOT
 * EXISTS lets a restarted app find its old rows, and UNIQUE gives the tests an easy way to make a
 * statement fail.
 */
async function openNotes(open = openDatabase) {
  const db = await open(file);
  await db.execute("PRAGMA journal_mode = WAL");
  await db.execute("CREATE TABLE IF NOT EXISTS notes (body UNIQUE)");
  return db;
}

const add = (db: SqlRunner, body: string) => db.execute("INSERT INTO notes VALUES (?)", [body]);
const bodies = async (db: SqlRunner) =>
  (await db.execute("SELECT body FROM notes ORDER BY rowid")).rows.map((row) => row.body);

afterEach(() => {
  testPlatform.reset();
  vi.unstubAllEnvs();
});

describe("statements", () => {
  // The time needs more than 32 bits, a zero would end a C string, and a text decoder drops a
  // leading byte order mark unless told otherwise.
  it.each([
    ["a time in milliseconds", 1798282288123, "integer"],
    ["a fraction", -0.25, "real"],
    ["an empty text", "", "text"],
    ["a text with a zero, a byte order mark and emoji", "\uFEFFя\0🇷🇺", "text"],
    ["a text that outgrows SQLite's memory", "ю".repeat(12_000_000), "text"],
    ["null", null, "null"],
  ])("give back %s as it was", async (_, value, type) => {
    const db = await openNotes();
    const { rows } = await db.execute("SELECT ?1 AS value, typeof(?1) AS type", [value]);
    // Comparing first keeps a failure from printing millions of characters.
    expect(rows[0]?.value === value).toBe(true);
    expect(rows[0]?.type).toBe(type);
  });

  it("count only the rows that they changed themselves", async () => {
    const db = await openNotes();
    expect((await db.execute("INSERT INTO notes VALUES ('a'), ('b')")).rowsAffected).toBe(2);
    // SQLite's own change counter still says 2 here, since a SELECT does not reset it.
    expect((await db.execute("SELECT * FROM notes")).rowsAffected).toBe(0);
    expect(await db.execute("DELETE FROM notes WHERE body = 'a' RETURNING body")).toEqual({
      rows: [{ body: "a" }],
      rowsAffected: 1,
    });
  });

  it("carry nothing over from an earlier run: no parameter, failure or list of columns", async () => {
    const db = await openNotes();
    await add(db, "a");
    await expect(add(db, "a")).rejects.toMatchObject({ code: "SQLITE_CONSTRAINT" });
    // Same SQL text as in add, but without a parameter: a leftover "a" would break UNIQUE again,
    // whereas an unbound one is null, which UNIQUE lets through.
    await db.execute("INSERT INTO notes VALUES (?)");
    // Run once before the ALTER, so that the same text has already been used with one column.
    await db.execute("SELECT * FROM notes");
    await db.execute("ALTER TABLE notes ADD COLUMN pinned DEFAULT 1");
    expect((await db.execute("SELECT * FROM notes")).rows).toEqual([
      { body: "a", pinned: 1 },
      { body: null, pinned: 1 },
    ]);
  });

  it("still run after others have pushed them out of the cache", async () => {
    const db = await openNotes();
    await add(db, "a");
    for (let n = 0; n < 600; n++) await db.execute(`SELECT ${n}`);
    await add(db, "b");
    expect(await bodies(db)).toEqual(["a", "b"]);
  });
});

describe("a transaction", () => {
  it("that fails takes back its own writes and nobody else's", async () => {
    const db = await openNotes();
    let stranger: Promise<unknown> | undefined;
    const failing = db.transaction(async (tx) => {
      await add(tx, "lost");
      // Not awaited, because it gets its turn after the transaction ends, and waiting here would
      // block both for good. By then "next" is already queued, hence its place before "stranger".
      stranger = add(db, "stranger");
      await add(tx, "lost too");
      throw new Error("no");
    });
    const next = db.transaction(async (tx) => void (await add(tx, "next")));
    await expect(failing).rejects.toThrow("no");
    await Promise.all([stranger, next]);
    expect(await bodies(db)).toEqual(["next", "stranger"]);
  });

  it("that SQLite has rolled back by itself commits nothing of its rest", async () => {
    const db = await openNotes();
    const outcome = db.transaction(async (tx) => {
      await add(tx, "a");
      // OR ROLLBACK ends the transaction inside SQLite. The callback swallows the error and goes
      // on, so "b" would otherwise be committed on its own.
      await expect(tx.execute("INSERT OR ROLLBACK INTO notes VALUES ('a')")).rejects.toThrow();
      await add(tx, "b");
    });
    await expect(outcome).rejects.toMatchObject({ code: "SQLITE_ABORT" });
    expect(await bodies(db)).toEqual([]);
  });

  // With nothing after the post, COMMIT is the statement that gets refused; otherwise it is the
  // insert of "b". Either way the caller sees the post's own error.
  it.each(["nothing", "another statement"])(
    "fails for a posted statement that is followed by %s",
    async (rest) => {
      const db = await openNotes();
      const failing = db.transaction(async (tx) => {
        await add(tx, "a");
        tx.post("INSERT INTO notes VALUES ('a')");
        if (rest !== "nothing") await add(tx, "b");
      });
      await expect(failing).rejects.toMatchObject({ code: "SQLITE_CONSTRAINT" });
      await db.transaction(async (tx) => tx.post("INSERT INTO notes VALUES ('c')"));
      expect(await bodies(db)).toEqual(["c"]);
    },
  );

  it("that is over lets no late statement into the next one", async () => {
    const db = await openNotes();
    let kept: SqlRunner = db;
    await db.transaction(async (tx) => {
      kept = tx;
    });
    // Both transactions share one handle, so the late insert would join this one if the old tx did
    // not refuse it.
    await db.transaction(() => expect(add(kept, "late")).rejects.toMatchObject({ code: "SQLITE_MISUSE" }));
  });
});

describe("a file", () => {
  it("opens a second time only after the close, and only with its key", async () => {
    const first = await openNotes();
    // The expectation is attached at once, so the rejection is handled whenever it comes. This
    // open must also give up the lock when it fails, or the other would wait forever.
    const wrong = expect(openDatabase({ ...file, key: "b".repeat(64) })).rejects.toMatchObject({
      code: "SQLITE_NOTADB",
    });
    const second = openDatabase(file);
    await add(first, "a");
    await add(first, "b");
    await first.close();
    await wrong;
    expect(await bodies(await second)).toEqual(["a", "b"]);
    await expect(bodies(first)).rejects.toMatchObject({ code: "SQLITE_MISUSE" });
  });

  it.each(["open", "closed"])("is gone after it was deleted while %s", async (state) => {
    const db = await openNotes();
    if (state === "closed") await db.close();
    await db.delete();
    // A different key proves the removal: on the old file it would fail with "SQLITE_NOTADB".
    const fresh = await openDatabase({ ...file, key: "b".repeat(64) });
    expect((await fresh.execute("SELECT * FROM sqlite_schema")).rows).toEqual([]);
  });

  it.each([{ name: "a.db?vfs=unix-none&" }, { name: "../a.db" }, { key: "'; --".padEnd(64) }, { key: "" }])(
    "is refused with %j",
    async (change) => {
      await expect(openDatabase({ ...file, ...change })).rejects.toMatchObject({ code: "EINVAL" });
    },
  );
});

describe("phones in one process", () => {
  async function start(name: string) {
    // Later imports now yield new copies with their own module state, as in a new process. The
    // profile is set before them, so code that runs on import sees it too.
    vi.resetModules();
    vi.stubEnv("PLATFORM_PROFILE", name);
    const [database, testing] = [await import("./database"), await import("./testing")];
    return { db: await openNotes(database.openDatabase), kill: testing.testPlatform.kill };
  }

  it.each(["killed", "abandoned"])("lose only the open transaction of an app that was %s", async (end) => {
    const [anna, boris] = [await start(`anna-${end}`), await start(`boris-${end}`)];
    await add(anna.db, "kept");
    await new Promise((written) => {
      // The callback's promise never settles, so no COMMIT is sent; the outer one resolves once
      // "lost" is written inside the open transaction.
      void anna.db.transaction((tx) => new Promise(() => void add(tx, "lost").then(written)));
    });
    if (end === "killed") anna.kill();
    expect(await bodies((await start(`anna-${end}`)).db)).toEqual(["kept"]);
    expect(await bodies(boris.db)).toEqual([]);
  });
});
