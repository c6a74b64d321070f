/*
 * Runs whole searches over received messages, from the query to the hits and the terms that mark
 * them. A search has to find a word across scripts and keyboard layouts without catching unrelated
 * words, and marking must agree with what was found. The last test follows the paging from one
 * result to the next.
 */
import { describe, expect, it } from "vitest";
import { incoming, range, receive, withFreshHistory } from "../../../tests/support/chatHistory";
import { highlightSegments } from "./highlight";
import { searchMessages } from "./searchMessages";

// The expected hits leave no room for messages from another test, and the tests reuse ids such as
// "m1".
withFreshHistory();

/** For each letter, the English messages have a word that begins with it. */
const HISTORY = `
Видели баобаб
Бабушка уже едет
Бабушке привет
Ёжик в тумане
Жена Петра звонила
Пётр, ты где?
Люблю июнь
Если утром дождь, щас не поедем
Гена и Уля тоже тут
ghbdtn
T;br cgbn
Mom says yes
All quiet, any news? Ask Ben before breakfast
Can you call? Dinner's done, don't be late
Every evening else is fine, for the folding bed fits
Give her half an hour, his jacket is in the jeep
Keep the key, just like last night
My new neighbour opened our old piano
Quick question: red or rosé?
See the train, try the blue one, then turn up
Very well, we use x-rays, your zebra too
ねこがいる`
  .trim()
  .split("\n");

describe("searching the history", () => {
  it("finds a word in another script or layout, in all chats or in one", async () => {
    await receive(
      incoming(1, { body: "Привет, Ёжик" }),
      incoming(2, { body: "privet vsem", conversationId: "other" }),
      incoming(3, { body: "пока" }),
    );
    const found = async (query: string, conversationId?: string) =>
      (await searchMessages(query, { conversationId })).hits.map(({ msgId }) => msgId);

    // Hits come newest first, so m2 precedes m1.
    expect(await found("привет")).toEqual(["m2", "m1"]);
    expect(await found("привет", "chat")).toEqual(["m1"]);
    // All terms must be met, each in any of its forms: only m1 has both words.
    expect(await found("ghbdtn ezhik")).toEqual(["m1"]);
    // The typed quotes and OR do not widen the search: "or" is one more term to be met, and no
    // message has it.
    expect(await found('пока" OR "привет')).toEqual([]);
  });

  // Expected messages stand in the order of the history. In the other layout "баобаб" leaves "fj"
  // and a lone "f", which counts only as a whole word; otherwise "for", "folding" and "fits" would
  // be found.
  it.each([
    ["баобаб", "Видели баобаб"],
    ["бабушк", "Бабушка уже едет", "Бабушке привет"],
    ["ежик", "Ёжик в тумане", "T;br cgbn"],
    ["люблю", "Люблю июнь"],
    ["июнь", "Люблю июнь"],
    ["петр", "Жена Петра звонила", "Пётр, ты где?"],
    ["Пётр", "Жена Петра звонила", "Пётр, ты где?"],
    ["gtnh", "Жена Петра звонила", "Пётр, ты где?"],
    ["привет", "Бабушке привет", "ghbdtn"],
    ["ghbdtn", "Бабушке привет", "ghbdtn"],
    ["mom", "Mom says yes"],
    ["yes", "Mom says yes"],
    ["neko", "ねこがいる"],
  ])("finds and marks nothing but what %s may mean", async (query, ...expected) => {
    await receive(...HISTORY.map((body, n) => incoming(n, { body })));
    const { hits, terms } = await searchMessages(query);

    // Reversed, since the hits come newest first.
    expect(hits.map(({ body }) => body).reverse()).toEqual(expected);
    const isMarked = (body: string) => highlightSegments(body, terms).some(({ hit }) => hit);
    // Marks are tried on the whole history, not just on the hits, so a term that marks an
    // unrelated message fails here.
    expect(HISTORY.filter(isMarked)).toEqual(expected);
  });

  it("neither loses nor repeats a hit when a page ends among messages of one millisecond", async () => {
    // With equal times, the time alone cannot tell where a page ended.
    await receive(...range(1, 31).map((n) => incoming(n, { sentAt: 5 })));
    const first = await searchMessages("text");
    // The last hit of the first page is where the second goes on.
    const second = await searchMessages("text", { after: first.hits.at(-1) });

    expect([first, second]).toMatchObject([
      { hasMore: true, unavailable: false },
      { hasMore: false, hits: { length: 1 } },
    ]);
    // The second page has one hit, so 31 different ids mean that none was lost or came twice.
    expect(new Set([...first.hits, ...second.hits].map(({ msgId }) => msgId)).size).toBe(31);
  });
});
