/*
 * Pins down which source wins when a person, chat or caller can be named in several ways, and how
 * contact cards are built and filtered. The naming table holds functions that run inside the test,
 * each beside the text it must give.
 */
import { describe, expect, it } from "vitest";
import { indexContactNames, resolveAuthorName, resolveChatTitle, resolveHistoryName } from "./displayNames";
import { buildContactCards, matchesCard } from "./personCards";

const card = { avatarId: null, displayName: "Анна", userName: "Anna_K" };
const deleted = { ...card, isDeleted: true };
/**
 * This title must not appear in any result, since a direct chat is named after its peer.
 */
const direct = { type: "direct", title: "не это" } as const;
const peer = { isMe: false, isGroup: false, card };
const call = { peerDisplayName: "Как записано" };

describe("naming people and chats", () => {
  it.each([
    ["a chat by the phone book", () => resolveChatTitle(direct, { card, bookName: "Мама" }), "Мама"],
    ["a chat past an empty name", () => resolveChatTitle(direct, { card, bookName: "" }), "Анна"],
    ["a chat with a stranger", () => resolveChatTitle(direct, {}), "Без имени"],
    [
      "a deleted peer",
      () => resolveChatTitle(direct, { card: deleted, bookName: "Мама" }),
      "Пользователь удалён",
    ],
    ["an untitled group", () => resolveChatTitle({ type: "group", title: "" }, { card }), "Группа"],
    ["the user", () => resolveAuthorName({ ...peer, isMe: true, isGroup: true }), "Вы"],
    ["a peer as the chat", () => resolveAuthorName({ ...peer, chatTitle: "Мама" }), "Мама"],
    ["a peer in an untitled chat", () => resolveAuthorName({ ...peer, chatTitle: "" }), "Анна"],
    [
      "a member",
      () => resolveAuthorName({ ...peer, isGroup: true, chatTitle: "Дача", memberName: "Аня" }),
      "Аня",
    ],
    ["a caller by the directory", () => resolveHistoryName(call, card), "Анна"],
    ["a caller as recorded", () => resolveHistoryName(call, {}), "Как записано"],
  ])("names %s", (_, name, expected) => {
    expect(name()).toBe(expected);
  });

  // The first number strips to 79001112233 and matches. The second gives 79004445566, which
  // differs from the book's 89004445566 in its first digit, and vera has no number at all.
  it("finds a contact in the phone book only by the very same digits", () => {
    const contacts = [
      { userId: "anna", date: "", phoneNumber: "+7 (900) 111-22-33" },
      { userId: "boris", date: "", phoneNumber: "+79004445566" },
      { userId: "vera", date: "" },
    ];
    expect(indexContactNames(contacts, { "79001112233": "Мама", "89004445566": "Борис" })).toEqual({
      anna: "Мама",
    });
  });
});

describe("the cards of a list", () => {
  const entries = [{ userId: "anna" }, { userId: "stranger" }];
  // Built once and shared by the tests below, which only read it. The stranger gets no directory
  // entry and no phone book name.
  const cards = buildContactCards(entries, (id) => (id === "anna" ? card : undefined), { anna: "Тётя" });

  it("stand also for people whom the directory lacks", () => {
    expect(cards).toEqual([
      { userId: "anna", displayName: "Тётя", userName: "Anna_K", avatarId: null, isDeleted: false },
      { userId: "stranger", displayName: "Без имени", userName: null, avatarId: null, isDeleted: false },
    ]);
  });

  // Case is ignored and ё counts as е, so both тет and ЁТЯ find Тётя. A lone @ finds everybody, as
  // the handle is searched with its sign even when the user name is missing. The query null finds
  // nobody, because a null name is searched as an empty one.
  it.each([
    ["", ["anna", "stranger"]],
    ["@", ["anna", "stranger"]],
    ["тет", ["anna"]],
    ["ЁТЯ", ["anna"]],
    ["@Anna_k", ["anna"]],
    ["null", []],
  ])("are filtered by %j", (query, found) => {
    expect(cards.filter((one) => matchesCard(one, query)).map(({ userId }) => userId)).toEqual(found);
  });
});
