import { describe, expect, it } from "vitest";
import { incoming, range, receive, withFreshHistory } from "../../../tests/support/chatHistory";
import { searchMessages } from "./searchMessages";

withFreshHistory();

describe("searching the history", () => {
  it("finds a word in another script or layout, in all chats or in one", async () => {
    await receive(
      incoming(1, { body: "Привет, Ёжик" }),
      incoming(2, { body: "privet vsem", conversationId: "other" }),
      incoming(3, { body: "пока" }),
    );
    const found = async (query: string, conversationId?: string) =>
      (await searchMessages(query, { conversationId })).hits.map(({ msgId }) => msgId);

    expect(await found("привет")).toEqual(["m2", "m1"]);
    expect(await found("привет", "chat")).toEqual(["m1"]);
    expect(await found("ghbdtn ezhik")).toEqual(["m1"]);
    expect(await found('пока" OR "привет')).toEqual([]);
  });

  it("neither loses nor repeats a hit when a page ends among messages of one millisecond", async () => {
    await receive(...range(1, 31).map((n) => incoming(n, { sentAt: 5 })));
    const first = await searchMessages("text");
    const second = await searchMessages("text", { after: first.hits.at(-1) });

    expect([first, second]).toMatchObject([
      { hasMore: true, unavailable: false },
      { hasMore: false, hits: { length: 1 } },
    ]);
    expect(new Set([...first.hits, ...second.hits].map(({ msgId }) => msgId)).size).toBe(31);
  });
});
