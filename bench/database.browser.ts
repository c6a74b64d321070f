/*
 * Times the basic operations of the encrypted database from inside a page, where the harness hands
 * over `openDatabase`. The steps build on each other: the file is made, then filled, then read, so
 * the readings depend on the rows that the inserts left. The figures are collected in the page and
 * reported by the test afterwards.
 */
import { openHarness } from "../tests/e2e/fixture";
import type * as Harness from "../tests/e2e/harness/storage.harness";
import { test } from "./fixture";
import { report } from "./report";

test("the encrypted database, through its worker", async ({ page }) => {
  const app = await openHarness<typeof Harness>(page, "storage");

  const figures = await app.evaluate(async ({ openDatabase }) => {
    const figures: Record<string, number> = {};
    // Gives the mean over all runs, not the median, so a single slow run shows in the figure. The
    // round number serves the readings as an id.
    async function measure(what: string, runs: number, run: (round: number) => Promise<unknown>) {
      const startedAt = performance.now();
      for (let round = 0; round < runs; round++) await run(round);
      figures[what] = (performance.now() - startedAt) / runs;
    }

    const open = () => openDatabase({ name: "bench.db", key: "a".repeat(64) });
    await measure("starting the worker and making a file", 1, async () => (await open()).close());
    const db = await open();
    await db.execute("PRAGMA journal_mode = WAL");
    // In WAL mode this makes SQLite sync the log at every commit, a cost that the transaction of
    // one insert bears in full.
    await db.execute("PRAGMA synchronous = FULL");
    await db.execute("CREATE TABLE messages (id INTEGER PRIMARY KEY, sent_at INTEGER, body TEXT)");
    const insert = "INSERT INTO messages (sent_at, body) VALUES (?, ?)";
    const message = [1_798_282_288_000, "Встречаемся в полдень у главного входа"];

    await measure("a transaction of 10,000 inserts, sent together", 3, () =>
      db.transaction(async (tx) => {
        // The inserts are sent without waiting for one another, but the transaction does not end
        // before the last is done.
        await Promise.all(Array.from({ length: 10_000 }, () => tx.execute(insert, message)));
      }),
    );
    await measure("a transaction of one insert", 500, () =>
      db.transaction(async (tx) => void (await tx.execute(insert, message))),
    );
    // Ids start at 1, so round 0 finds no row and the other 1999 find one.
    await measure("reading one row", 2000, (id) => db.execute("SELECT * FROM messages WHERE id = ?", [id]));
    // The last round asks for ids above 499 * 50 = 24,950. The 3 * 10,000 + 500 rows made above
    // still fill that page.
    await measure("reading a page of 50 rows", 500, (id) =>
      db.execute("SELECT * FROM messages WHERE id > ? LIMIT 50", [id * 50]),
    );
    return figures;
  });

  for (const [what, value] of Object.entries(figures)) report({ what, value, unit: "ms" });
});
