/*
 * Holds the folding in SQL and the folding in TypeScript to each other: a word folded here must
 * find the text that SQL folded on its way into the index. The first block checks the folded text
 * and its map of offsets alone. The second goes through a test database, where messages are
 * inserted, edited, deleted and then searched, so the triggers are tested along with the queries.
 * Its last test makes the build of the index fail through a wrapped connection.
 */
import { describe, expect, it, onTestFinished, vi } from "vitest";
import { message, msgIds, openEmptyFile, openTestDb, photo } from "../../../../tests/support/chatDatabase";
import type { SqlConnection } from "../../../platform/database";
import type { StoredMessage } from "../../model/message";
import { type ChatDb, createChatDb } from "../chatDb";
import type { MessageSearch } from "../queries/search";
import { migrateChatSchema } from "../schema";
import { FOLD_PAIRS, foldText, foldWithMap } from "./fold";
import { installMessageSearch } from "./searchIndex";

/**
 * Searches for the folded word as a quoted prefix, so "ёл" becomes "ел"* and finds "ёлка". The
 * quotes keep FTS5 from reading the word as query syntax. The options come last, so that a test
 * can override the limit.
 */
async function search(db: ChatDb, word: string, options: Partial<MessageSearch> = {}) {
  return msgIds(await db.searchMessages({ match: `"${foldText(word)}"*`, limit: 30, ...options }));
}

describe("folding", () => {
  // Each number is the UTF-16 offset of the source character. The ß at offset 4 gives two letters,
  // hence 4 twice, while the dropped apostrophe leaves a gap between 2 and 4. The emoji takes two
  // units, so it gives 0 twice and the next letter starts at 2.
  it.each([
    ["Ёжик", "ежик", [0, 1, 2, 3]],
    ["Straße", "strasse", [0, 1, 2, 3, 4, 4, 5]],
    ["İst", "ist", [0, 1, 2]],
    ["Łódź", "lodz", [0, 1, 2, 3]],
    ["Œuvre", "oeuvre", [0, 0, 1, 2, 3, 4]],
    ["don't", "dont", [0, 1, 2, 4]],
    ["Съезд", "сезд", [0, 2, 3, 4]],
    ["ҚАЛА", "кала", [0, 1, 2, 3]],
    ["e\u0301cole", "ecole", [0, 2, 3, 4, 5]],
    ["😀a", "😀a", [0, 0, 2]],
  ])("maps %s back onto itself", (text, folded, origin) => {
    expect(foldWithMap(text)).toEqual({ folded, origin });
    expect(foldText(text)).toBe(folded);
  });
});

describe("searching messages", () => {
  it("folds every letter, in both cases, in the index as it does in the query", async () => {
    const { db, insert, connection } = await openTestDb();
    const latin = "àáâãäåāăąçčćďđèéêëēęěėğìíîïīįłñňńòóôõöōőřşșšśţțťùúûüūůűýÿžźżœæẞİй";
    const letters = [...FOLD_PAIRS.map(([source]) => source), ...latin];
    // The position in the list keeps the words apart: the first letter gives "a0xёz" and "b0xЁz".
    // A letter that folds differently on the two sides leaves its word out of the result.
    const words = letters.flatMap((letter, i) => [`a${i}x${letter}z`, `b${i}x${letter.toUpperCase()}z`]);
    await insert(...words.map((word) => message(word)));
    const findAll = async () => (await Promise.all(words.map((word) => search(db, word)))).flat();

    expect(await findAll()).toEqual(words);

    // Without the stored version the install takes the index for outdated, empties it and fills it
    // with one SELECT. The search above covered text folded by the insert trigger; the next one
    // covers text folded by the rebuild.
    await db.deleteKv("messages_fts_fold");
    await installMessageSearch(connection);
    expect(await findAll()).toEqual(words);
  });

  it("follows edits and deletions", async () => {
    const { db, insert, connection } = await openTestDb();
    await insert(message("edited", { body: "Łódź Ёлка" }), message("removed", { body: "Łódź ёлка" }));
    // The id is already taken, so this body must leave no trace among the terms read below.
    await insert(message("edited", { body: "duplicate" }));

    await db.updateMessageBody("chat", "peer", "edited", { body: "Œuvre" }, 200);
    await db.deleteMessageLocal("chat", "peer", "removed");

    expect(await search(db, "oeuvre")).toEqual(["edited"]);
    // The vocabulary shows the terms that the index really holds, even those that no longer lead
    // to a message. FTS5 removes the old terms only if the trigger hands it the same folded text
    // that was added.
    await connection.execute("CREATE VIRTUAL TABLE temp.terms USING fts5vocab(main, messages_fts, row)");
    expect((await connection.execute("SELECT term FROM terms")).rows).toEqual([{ term: "oeuvre" }]);
  });

  it.each([0, 2500])(
    "pages through texts and captions, newest first, before %i older hits",
    async (older) => {
      const { db, insert } = await openTestDb();
      await insert(
        message("newest", { body: "ёлка", sentAt: 300, conversationId: "other" }),
        message("first", { body: "Елка" }),
        message("caption", { body: "ЁЛКА", kind: "media", media: photo() }),
        message("line", { body: "ёлка", kind: "system" }),
        message("deleted", { body: "ёлка" }),
      );
      await db.markMessageDeleted("chat", "peer", "deleted");
      const old = Array.from({ length: older }, (_, i) =>
        message(`old ${i}`, { body: "ёлка", sentAt: 1, conversationId: "other" }),
      );
      // Five messages are stored already, so the row ids go on from 6.
      expect(await db.insertMessagesWithIds(old)).toEqual(old.map((_, i) => 6 + i));

      expect(await search(db, "ёл", { limit: 2 })).toEqual(["newest", "caption"]);
      // The caption was inserted third, so this cursor stands on it: the page must go on with
      // "first" and not repeat the caption.
      expect(await search(db, "ёл", { before: { sentAt: 100, dbId: 3 }, limit: 1 })).toEqual(["first"]);
      expect(await search(db, "ёл", { conversationId: "chat" })).toEqual(["caption", "first"]);
    },
  );

  it.each([
    ["a rare word", 400],
    ["a frequent word", 7],
  ])("pages through every hit of %s in time order, however the messages arrived", async (_, every) => {
    const { db } = await openTestDb();
    // 1237 and 1500 have no common factor, so the times are scattered (0, 1237, 974 and so on) and
    // come round again after 1500 messages. Two hits still never share a time, because neither
    // 1500 nor 3000 is a multiple of 7 or 400, and so the expected order is unambiguous.
    const history = Array.from({ length: 4500 }, (_, i) =>
      message(`m${i}`, { body: i % every === 0 ? "ёлка" : "пень", sentAt: (i * 1237) % 1500 }),
    );
    await db.insertMessagesWithIds(history);
    const expected = history.filter(({ body }) => body === "ёлка").sort((a, b) => a.sentAt - b.sentAt);

    for (const conversationId of [undefined, "chat"]) {
      const found: StoredMessage[] = [];
      // With 643 frequent hits this asks for seven pages, and with 12 rare ones for a single page.
      // The last message found serves as the cursor, which is undefined for the first page.
      for (let page = 0; page <= expected.length / 100; page++) {
        found.push(
          ...(await db.searchMessages({ match: "елка", conversationId, before: found.at(-1), limit: 100 })),
        );
      }
      expect(msgIds(found)).toEqual(msgIds(expected).reverse());
    }
  });

  it("leaves the database usable when the index cannot be built, and builds it the next time", async () => {
    const warn = vi.spyOn(console, "warn").mockImplementation(() => {});
    onTestFinished(() => warn.mockRestore());
    const connection = await openEmptyFile();
    await migrateChatSchema(connection);
    // Searching through this instance gives no hits, whatever the index holds. The one created at
    // the end, without the option, does search.
    const db = createChatDb(connection, { isSearchReady: () => false });
    await db.insertMessageWithId(message("gone"));
    await db.insertMessageWithId(message("kept"));
    const failingRebuild: SqlConnection = {
      ...connection,
      transaction: (run) =>
        connection.transaction((tx) =>
          run({
            ...tx,
            // Within the install only the statement that fills the index contains "SELECT id". The
            // table and the triggers have been created by then, so the failed transaction must
            // take them back for the deletion below to work.
            execute: (sql, params) =>
              sql.includes("SELECT id") ? Promise.reject(new Error("full")) : tx.execute(sql, params),
          }),
        ),
    };

    expect(await installMessageSearch(failingRebuild)).toBe(false);
    expect(warn).toHaveBeenCalledOnce();
    await db.deleteMessageLocal("chat", "peer", "gone");
    expect(await search(db, "kept")).toEqual([]);

    expect(await installMessageSearch(connection)).toBe(true);
    expect(await search(createChatDb(connection), "kept")).toEqual(["kept"]);
    // The install writes this last, from FOLD_VERSION, so the number here has to be raised along
    // with that constant.
    expect(await db.getKv("messages_fts_fold")).toBe("2");
  });
});
