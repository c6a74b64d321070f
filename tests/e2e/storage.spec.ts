/*
 * Runs the app's storage layer in a real browser page and checks what is left after reloads,
 * killed workers, a full disk and refused files. Each test launches a harness page for a profile
 * and works inside it through handles, so databases and keys stay in the page and just plain
 * results come back. Launching again in the same page reloads it, which is how most tests get from
 * writing to checking. Later tests cover tabs, plain files, encrypted transfers and the encryption
 * library in the same harness.
 */
import { once } from "node:events";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { buffer } from "node:stream/consumers";
import type { JSHandle, Page } from "@playwright/test";
import { expect, openHarness, test } from "./fixture";
import type * as Harness from "./harness/storage.harness";

type App = JSHandle<typeof Harness>;

const launch = (page: Page, profile = "main") =>
  openHarness<typeof Harness>(page, "storage", `profile=${profile}`);

/** Opens the database the way the app does. */
function openNotes(app: App, name = "notes.db") {
  // A handle is returned because a database is a live object that cannot be copied out of the
  // page. It becomes invalid when the page loads anew, so each launch needs a fresh call.
  return app.evaluateHandle(async ({ openDatabase }, name) => {
    const db = await openDatabase({ name, key: "a".repeat(64) });
    await db.execute("PRAGMA journal_mode = WAL");
    // In WAL mode, FULL syncs the log at each commit, while NORMAL would leave that to the
    // checkpoints and could lose recent commits in a power failure.
    await db.execute("PRAGMA synchronous = FULL");
    // IF NOT EXISTS lets the same helper serve a new database, a reopened one and one that was
    // deleted before.
    await db.execute("CREATE TABLE IF NOT EXISTS secret_notes (body TEXT)");
    return db;
  }, name);
}

type Notes = Awaited<ReturnType<typeof openNotes>>;

/**
 * The statement runs in the page, and just its rows are copied back to the test.
 */
const query = (notes: Notes, sql: string) =>
  notes.evaluate(async (db, sql) => (await db.execute(sql)).rows, sql);

test.describe("the database", () => {
  test("survives a reload, refuses a wrong key, and is unreadable on disk", async ({ page }) => {
    const before = await launch(page);
    const notes = await openNotes(before);
    await query(notes, "INSERT INTO secret_notes VALUES ('meet at noon')");
    // Moves the first note into the main file. The second is written afterwards and stays in the
    // log, so the search below covers both places.
    await query(notes, "PRAGMA wal_checkpoint");
    await query(notes, "INSERT INTO secret_notes VALUES ('still in the log')");
    await before.evaluate(({ files }) => files.writeText(`${files.cacheDir}/plain`, "plain for comparison"));

    const app = await launch(page);
    // The wrong key is tried first, so the successful opening after it also shows that a failed
    // attempt does no harm to the file.
    const wrongKey = app.evaluate(({ openDatabase, outcomeOf }) =>
      outcomeOf(openDatabase({ name: "notes.db", key: "b".repeat(64) })),
    );
    expect(await wrongKey).toBe("SQLITE_NOTADB");
    expect(await query(await openNotes(app), "SELECT body FROM secret_notes")).toEqual([
      { body: "meet at noon" },
      { body: "still in the log" },
    ]);

    // The pool writes a file's name in front of it, which shows that the search reads the right bytes.
    const readable = ["plain for comparison", "/notes.db-wal"];
    // The last entry is the text with which an unencrypted SQLite file begins.
    const secret = ["meet at noon", "still in the log", "secret_notes", "SQLite format 3"];
    // The search returns the texts it found. Equality therefore demands that both readable ones
    // are there, which proves that the search works, and that none of the four secret ones is.
    expect(await app.evaluate((app, texts) => app.findOnDisk(texts), [...readable, ...secret])).toEqual(
      readable,
    );
  });

  test("outlasts a start at which the browser refuses its files", async ({ page, problems }) => {
    await query(await openNotes(await launch(page)), "INSERT INTO secret_notes VALUES ('kept')");
    // Goes in front of the worker's own code, with braces to keep its names apart from that code.
    // The first file of the pool still opens and sets the flag, and every later call throws, so
    // the start fails half-way and not at once.
    const refuseFiles = `{
      const { prototype } = FileSystemFileHandle;
      const { createSyncAccessHandle } = prototype;
      let isPoolStarting = false;
      prototype.createSyncAccessHandle = async function () {
        if (isPoolStarting) throw new DOMException("refused", "InvalidStateError");
        isPoolStarting = this.name.startsWith(".opfs-sahpool");
        return createSyncAccessHandle.call(this);
      };
    }`;
    await page.route("**/worker-*.js", async (route) => {
      const response = await route.fetch();
      await route.fulfill({ response, body: refuseFiles + (await response.text()) });
    });
    const refused = await launch(page);
    const opening = refused.evaluate(({ openDatabase, outcomeOf }) =>
      outcomeOf(openDatabase({ name: "notes.db", key: "a".repeat(64) })),
    );
    expect(await opening).not.toBe("ok");

    // The next launch has to load the worker without the refusal, on the files that the failed
    // start left behind.
    await page.unroute("**/worker-*.js");
    const notes = await openNotes(await launch(page));
    expect(await query(notes, "SELECT body FROM secret_notes")).toEqual([{ body: "kept" }]);
    // The refused page may still have reported its last try when the next one was opened.
    problems.length = 0;
  });

  test("keeps nothing of a write whose worker was closed half-way, and all of the one before", async ({
    page,
  }) => {
    const app = await launch(page);
    const notes = await openNotes(app);
    await query(notes, "INSERT INTO secret_notes VALUES ('committed')");
    // With room for about ten pages in memory, a large transaction has to write pages to disk
    // before it commits. Otherwise a kill would find nothing half-written.
    await query(notes, "PRAGMA cache_size = 10");
    const bytesBefore = await app.evaluate((app) => app.bytesOnDisk());

    // The transaction is not awaited, since its recursive query has no end: it adds a row of 1000
    // characters for every 1000 numbers counted. The call returns at once and leaves the worker
    // writing.
    await notes.evaluate((db) => {
      void db.transaction(async (tx) => {
        await tx.execute("UPDATE secret_notes SET body = 'overwritten'");
        await tx.execute(`
          WITH RECURSIVE endless(n) AS (SELECT 1 UNION ALL SELECT n + 1 FROM endless)
          INSERT INTO secret_notes SELECT hex(randomblob(500)) FROM endless WHERE n % 1000 = 0`);
      });
    });
    // Growth by half a million bytes, about 500 such rows, shows that uncommitted data has reached
    // the disk before the worker is killed.
    await expect.poll(() => app.evaluate((app) => app.bytesOnDisk())).toBeGreaterThan(bytesBefore + 500_000);
    await app.evaluate(({ testPlatform }) => testPlatform.kill());

    // At once, while the dying worker still holds the files.
    const restarted = await openNotes(await launch(page));
    // The old text also shows that the UPDATE, which had finished inside the open transaction, was
    // undone.
    expect(await query(restarted, "SELECT body FROM secret_notes")).toEqual([{ body: "committed" }]);
    expect(await query(restarted, "PRAGMA integrity_check")).toEqual([{ integrity_check: "ok" }]);
  });

  test("holds only whole transactions, and every reported one, wherever a crash falls", async ({ page }) => {
    const ROWS = 200;
    let reported = 0;
    // Each round checks what the crash before it left, then writes and crashes in its turn. The
    // last entry has no delay and is there just to check the fourth crash.
    for (const crashAfterMs of [0, 7, 23, 61, undefined]) {
      const app = await launch(page);
      const notes = await openNotes(app);
      const [stored] = await query(notes, "SELECT count(*) AS count FROM secret_notes");
      // A transaction stored in part gives a fraction, which the next line refuses: 500 rows would
      // be 2.5 transactions.
      const transactions = Number(stored?.count) / ROWS;
      // A crash can fall after a commit but before its report, so one more than reported is
      // allowed. After 3 reported transactions, 600 or 800 rows are right, while 400 would mean a
      // loss.
      expect([reported, reported + 1]).toContain(transactions);
      if (crashAfterMs === undefined) break;

      const committed = await app.evaluate(
        async ({ testPlatform }, { notes, rows, crashAfterMs }) => {
          let committed = 0;
          const write = async () => {
            await notes.transaction(async (tx) => {
              const insert = () => tx.execute("INSERT INTO secret_notes VALUES (hex(randomblob(200)))");
              await Promise.all(Array.from({ length: rows }, insert));
            });
            // Counted once the transaction has resolved, so a write cut off by the crash is not
            // reported.
            committed += 1;
          };
          const writeForever = (): Promise<void> => write().then(writeForever);
          // The first write is awaited, so even a delay of 0 leaves at least one reported
          // transaction to look for.
          await write();
          void writeForever();
          await new Promise((resolve) => setTimeout(resolve, crashAfterMs));
          // Nothing is awaited between the kill and the return, so the count cannot grow in
          // between.
          testPlatform.kill();
          return committed;
        },
        { notes, rows: ROWS, crashAfterMs },
      );
      // Builds on the number found on disk, because that may include a transaction that was never
      // reported.
      reported = transactions + committed;
    }
  });

  test("keeps all that it has reported while the disk was full, and goes on afterwards", async ({
    page,
    backend,
    problems,
  }) => {
    const app = await launch(page);
    const notes = await openNotes(app);
    const devtools = await page.context().newCDPSession(page);
    const reported: string[] = [];
    for (let round = 0; round < 6; round++) {
      // Each round writes three notes with the normal quota and three with a quota of one byte, so
      // writing has to recover from a full disk again and again. Six rounds leave 18 notes stored
      // and 18 refused.
      for (const quotaSize of [undefined, 1]) {
        await devtools.send("Storage.overrideQuotaForOrigin", { origin: backend.origin, quotaSize });
        const bodies = Array.from({ length: 3 }, (_, index) => `${round} ${quotaSize} ${index}`);
        const outcomes = await app.evaluate(
          async ({ outcomeOf }, { notes, bodies }) => {
            const insert = "INSERT INTO secret_notes VALUES (?)";
            const outcomes: string[] = [];
            // One at a time, so that the notes are stored in the order in which they are later
            // compared.
            for (const body of bodies) outcomes.push(await outcomeOf(notes.execute(insert, [body])));
            return outcomes;
          },
          { notes, bodies },
        );
        // The set has one member just when all three writes ended alike, so a single success on
        // the full disk fails the test.
        expect(new Set(outcomes)).toEqual(new Set([quotaSize ? "SQLITE_IOERR" : "ok"]));
        if (!quotaSize) reported.push(...bodies);
      }
    }
    await devtools.send("Storage.overrideQuotaForOrigin", { origin: backend.origin });
    await app.evaluate(({ testPlatform }) => testPlatform.kill());

    const restarted = await openNotes(await launch(page));
    const stored = await query(restarted, "SELECT body FROM secret_notes");
    // An exact comparison: a lost note fails it, and so does a refused one that was stored after
    // all.
    expect(stored.map(({ body }) => body)).toEqual(reported);
    expect(await query(restarted, "PRAGMA integrity_check")).toEqual([{ integrity_check: "ok" }]);
    problems.length = 0;
  });

  test("has room for many accounts, and forgets one that is deleted", async ({ page }) => {
    const app = await launch(page);
    // The databases are not closed in between, so the page has to hold ten of them at once.
    for (let account = 0; account < 10; account++) {
      await query(await openNotes(app, `${account}.db`), "INSERT INTO secret_notes VALUES ('x')");
    }
    const restarted = await launch(page);
    await (await openNotes(restarted, "3.db")).evaluate((db) => db.delete());
    // Opening the deleted database creates it anew with an empty table. A deletion without effect
    // would show the old row here.
    expect(await query(await openNotes(restarted, "3.db"), "SELECT * FROM secret_notes")).toHaveLength(0);
    expect(await query(await openNotes(restarted, "9.db"), "SELECT * FROM secret_notes")).toHaveLength(1);
  });
});

test("settings, credentials, files and the session key survive a reload, in their profile alone", async ({
  page,
}) => {
  // Used for both profiles, so what the first must find is just what the second must lack.
  const read = (app: App) =>
    app.evaluate(async ({ keyValues, credentials, files, SessionKey }) => ({
      setting: await keyValues.getItem("theme"),
      credential: await credentials.getCredential("session"),
      hasFile: await files.exists(`${files.documentDir}/notes/a.txt`),
      publicKey: await SessionKey.get()?.publicKey(),
      canSign: Boolean(await SessionKey.get()?.sign("text")),
    }));

  const first = await launch(page);
  const publicKey = await first.evaluate(async ({ keyValues, credentials, files, SessionKey }) => {
    await keyValues.setItem("theme", "midnight");
    await credentials.setCredential("session", "anna", "refresh-token");
    await files.writeText(`${files.documentDir}/notes/a.txt`, "привет");
    await SessionKey.get()?.create();
    return SessionKey.get()?.publicKey();
  });

  const app = await launch(page);
  const credential = { username: "anna", password: "refresh-token" };
  expect(await read(app)).toEqual({
    setting: "midnight",
    credential,
    hasFile: true,
    publicKey,
    canSign: true,
  });
  // The theme is found as plain text, which proves that the search works; the token was stored too
  // but must not be readable.
  expect(await app.evaluate((app) => app.findInIndexedDb(["midnight", "refresh-token"]))).toEqual([
    "midnight",
  ]);
  expect(await read(await launch(page, "boris"))).toEqual({
    setting: null,
    credential: null,
    hasFile: false,
    publicKey: null,
    canSign: false,
  });
});

test("a second tab of one profile is refused until the first is closed", async ({ page, context }) => {
  await openNotes(await launch(page));
  // Another profile opens beside the first, so the refusal below concerns the profile and not the
  // number of tabs.
  await openNotes(await launch(await context.newPage(), "boris"));

  const second = await context.newPage();
  await second.goto(page.url());
  // The notice speaks the language in which the phone last ran.
  await expect(second.getByRole("alert")).toContainText("уже открыта в другой вкладке");
  expect(await second.evaluate(() => "harness" in window)).toBe(false);

  await page.close();
  // The refused tab is not reloaded: the harness has to appear in it by itself once the first tab
  // is gone. The database is then opened to show that its files are free.
  await openNotes(await second.waitForFunction((): typeof Harness => Reflect.get(window, "harness")));
  await expect(second.getByRole("alert")).toHaveCount(0);
});

test("an idle page looks for its files within the ten minutes after which a private window forgets them", async ({
  page,
}) => {
  // The clock is replaced before the app starts, so that the timers it sets obey the test.
  await page.clock.install();
  const app = await launch(page);
  const lookedFor = app.evaluate(
    () =>
      new Promise<string>((resolve) => {
        // Reports the name of the first directory asked for. Returning the parent handle gives the
        // caller a real directory to go on with.
        FileSystemDirectoryHandle.prototype.getDirectoryHandle = async function (name) {
          resolve(name);
          return this;
        };
      }),
  );
  // Nine minutes pass at once, which leaves a minute to spare before the limit.
  await page.clock.runFor("09:00");
  expect(await lookedFor).toBe("main");
});

test("files behave in the browser as they do in Node", async ({ page }) => {
  const app = await launch(page);
  const seen = await app.evaluate(async ({ files, DiagLog, outcomeOf }) => {
    const dir = `${files.cacheDir}/work`;
    const atFirst = await files.list(files.documentDir);
    await files.writeText(`${dir}/a`, "a much longer text");
    // The shorter text must replace the longer one whole: a size of 5 below shows that no old end
    // remains.
    await files.writeText(`${dir}/a`, "short");
    await files.writeText(`${dir}/deep/b`, "replaced");
    await files.copy(`${dir}/a`, `${dir}/c`);
    // Moves onto a file that exists, which has to be replaced and not reported as an error.
    await files.move(`${dir}/c`, `${dir}/deep/b`);
    const { url } = await files.fileUrl(`file://${dir}/deep/b`);
    const moved = await (await fetch(url)).text();
    const listed = (await files.list(dir)).map(({ name, size, isDir }) => [name, size, isDir]);
    await files.unlink(dir);
    // The first three fail because the directory has just been removed, the last because its path
    // lies outside the app's directories.
    const failures = [files.list(dir), files.unlink(dir), files.readText(`${dir}/a`), files.mkdir("/boris")];
    DiagLog.get()?.append?.(["one"]);
    DiagLog.get()?.append?.(["two"]);
    const codes = await Promise.all(failures.map(outcomeOf));
    // Each appended word counts four bytes, one more than its letters, which makes 8.
    return { atFirst, moved, listed, codes, logBytes: (await DiagLog.get()?.getStatus?.())?.todayBytes };
  });
  expect(seen).toEqual({
    atFirst: [],
    moved: "short",
    listed: [
      ["a", 5, false],
      ["deep", 0, true],
    ],
    codes: ["ENOENT", "ENOENT", "ENOENT", "EINVAL"],
    logBytes: 8,
  });
});

test("a file is read to its end although garbage is collected meanwhile", async ({ page }) => {
  const app = await launch(page);
  const lengths = await app.evaluateHandle(async ({ files, blobAt, piecesOf }) => {
    const path = `${files.cacheDir}/read.txt`;
    await files.writeText(path, "x".repeat(9000));
    const file = await blobAt(path);
    const lengths: number[] = [];
    // Nothing here refers to the reading, as nothing does in the worker.
    void (async () => {
      // 9000 characters in pieces of at most 5000 give 5000 and 4000. If the reading were
      // collected, the list would stay short and the poll would run out.
      for await (const piece of piecesOf(file, 5000)) lengths.push(piece.length);
    })();
    // A timer lets this call return first, so the collection falls while the file is still being
    // read.
    setTimeout(() => gc!());
    return lengths;
  });
  await expect.poll(() => lengths.jsonValue()).toEqual([5000, 4000]);
});

/** Safari before its version 26 neither fills a reader's memory nor lets a page write files. */
function becomeOlderSafari(): void {
  // Has to stand on its own, because its source text is also put in front of the worker's code,
  // where nothing else from here exists.
  const { getReader } = ReadableStream.prototype;
  ReadableStream.prototype.getReader = function (
    this: ReadableStream,
    options?: ReadableStreamGetReaderOptions,
  ) {
    if (options?.mode === "byob") throw new TypeError("not a byte stream");
    return getReader.call(this, options);
  } as typeof getReader;
  Reflect.deleteProperty(FileSystemFileHandle.prototype, "createWritable");
}

test("a file is encrypted, uploaded, downloaded and opened again, in an older Safari too", async ({
  page,
}) => {
  await page.addInitScript(becomeOlderSafari);
  // An init script does not reach into workers.
  await page.route("**/assets/worker-*.js", async (route) => {
    const response = await route.fetch();
    await route.fulfill({ response, body: `(${becomeOlderSafari})();${await response.text()}` });
  });
  let blob: Buffer | undefined;
  const server = createServer(async (request, response) => {
    // The upload is read whole before the answer goes out, so a finished PUT means that the
    // following GET gets all of it.
    if (request.method === "PUT") blob = await buffer(request);
    // The page comes from another origin, so the browser demands these headers, also in its answer
    // to a preflight request.
    response.writeHead(200, {
      "Access-Control-Allow-Origin": "*",
      "Access-Control-Allow-Headers": "*",
      "Access-Control-Allow-Methods": "PUT",
    });
    response.end(request.method === "GET" ? blob : undefined);
  }).listen(0, "127.0.0.1");
  // Port 0 lets the system choose a port, which is known once the server listens.
  await once(server, "listening");
  const url = `http://127.0.0.1:${(server.address() as AddressInfo).port}/blob`;
  // The page's policy knows nothing of this server.
  await (await page.context().newCDPSession(page)).send("Page.setBypassCSP", { enabled: true });

  const app = await launch(page);
  const result = await app.evaluate(async ({ files, MediaCrypto, transfer }, url) => {
    const at = (name: string) => `${files.cacheDir}/${name}`;
    const media = MediaCrypto.get()!;
    const text = "0123456789".repeat(300_000);
    await files.writeText(at("plain"), text);
    const { key, iv, sha256, size } = await media.encryptFile(at("plain"), at("sent"));
    await transfer({ method: "PUT", url, fromPath: at("sent") }).done;
    await transfer({ method: "GET", url, toPath: at("received") }).done;
    await media.decryptFile(at("received"), key, iv, sha256, at("opened"));
    // The hash stands in for the key, so the data is intact but the key is wrong. The error is
    // swallowed because the check is that no output file remains.
    await media.decryptFile(at("received"), sha256, iv, sha256, at("forged")).catch(() => {});
    const isSame = (await files.readText(at("opened"))) === text;
    return { size, isSame, hasForged: await files.exists(at("forged")) };
  }, url);
  server.close();
  expect(result).toEqual({ size: blob?.length, isSame: true, hasForged: false });
});

test("olm runs in the bundled page", async ({ page }) => {
  const plaintext = await (await launch(page)).evaluate(async ({ olmBuild }) => {
    await olmBuild.init();
    const [sender, receiver] = [new olmBuild.OutboundGroupSession(), new olmBuild.InboundGroupSession()];
    sender.create();
    // The key is exported before anything is encrypted, because a receiver can read messages only
    // from the point at which it was exported.
    receiver.create(sender.session_key());
    return receiver.decrypt(sender.encrypt("привет")).plaintext;
  });
  expect(plaintext).toBe("привет");
});
