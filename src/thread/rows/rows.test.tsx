/*
 * Draws rows through `useRenderMessage` as a thread would, with real stores for the account and
 * the reactions and with mocks for the actions and author names. `Rows` builds the items from
 * plain messages, `reactOn` adds reactions to the store, and the tests then read the screen or the
 * calls that reached the mocks. The calls to `authorName` also serve as a record of which rows
 * were drawn. The last test leaves the rows aside and runs `useAuthorName` alone.
 */
import { act, fireEvent, renderHook, screen } from "@testing-library/react";
import { beforeEach, describe, expect, it, vi } from "vitest";
import { aMessage, asMedia } from "../../../tests/support/messages";
import { renderThemed } from "../../../tests/support/renderThemed";
import { useChatStore, useReactionsStore } from "../../chatdata/chatData";
import { useUserDirectoryStore } from "../../chatdata/directory/userDirectoryStore";
import type { ConversationMeta } from "../../chatdata/model/conversation";
import { addrKey, type ChatMessage } from "../../chatdata/model/message";
import { buildThreadItems } from "../../chatdata/thread/threadItems";
import { isMessageItem, threadItemKey } from "../../chatdata/thread/threadLookup";
import { useAuthorName } from "../../chats/contacts/useAuthorName";
import { View } from "../../foundation/trackedToolkit";
import { useAuthStore } from "../../session/account/authStore";
import type { AuthUser } from "../../session/account/authUser";
import type { ThreadRows } from "./threadRows";
import { useRenderMessage } from "./useRenderMessage";

const GROUP: ConversationMeta = {
  id: "chat",
  type: "group",
  lastMessageAt: 0,
  lastMessagePreview: "",
  unreadCount: 0,
};
const MINE = { senderId: "me", status: "sent" } as const;
const TIME = /\d\d:\d\d/;

/** Called for every row that is drawn. */
const authorName = vi.fn((userId: string) => `Имя ${userId}`);
const actions = {
  openMessageMenu: vi.fn(),
  react: vi.fn(),
  showReactors: vi.fn(),
  jumpToAddress: vi.fn(),
  openUser: vi.fn(),
  retrySend: vi.fn(),
  cancelSend: vi.fn(),
  openMedia: vi.fn(),
  toggleForwardSelection: vi.fn(),
};

/**
 * Props given by a test come last and override the defaults. The actions are copied at every
 * render, so the test that counts drawn rows also shows that a new record of actions draws none of
 * them.
 */
function Rows({ messages, ...rows }: Partial<ThreadRows> & Pick<ThreadRows, "messages">) {
  const renderMessage = useRenderMessage({
    meta: GROUP,
    messages,
    authorName,
    readOnly: false,
    actions: { ...actions },
    ...rows,
  });
  const items = buildThreadItems(messages).filter(isMessageItem).reverse();
  return items.map((item) => <View key={threadItemKey(item)}>{renderMessage(item)}</View>);
}

/**
 * Adds one row per reactor to those the message already has. Both spreads matter, because
 * `setState` replaces `byConv` whole: without them a second call would wipe the reactions of the
 * first.
 */
function reactOn(message: ChatMessage, emoji: string, ...reactors: string[]) {
  const row = {
    conversationId: "chat",
    targetSenderId: message.senderId,
    targetMsgId: message.msgId,
    reactedAt: 1,
  };
  const { chat = {} } = useReactionsStore.getState().byConv;
  const rows = [
    ...(chat[addrKey(message)] ?? []),
    ...reactors.map((reactorId) => ({ ...row, reactorId, emoji: [emoji] })),
  ];
  act(() => useReactionsStore.setState({ byConv: { chat: { ...chat, [addrKey(message)]: rows } } }));
}

const press = (name: string | RegExp) => fireEvent.click(screen.getByRole("button", { name }));
/**
 * The shared `groupId` makes the three photos one item, and so one row. `fields` go to all three.
 */
const album = (fields?: Partial<ChatMessage>) =>
  ["a", "b", "c"].map((msgId) => aMessage(msgId, { ...asMedia("photo"), groupId: "album", ...fields }));

// Clearing forgets the calls but keeps the implementation of `authorName`. The id "me" set here is
// what makes the messages of `MINE` own ones.
beforeEach(() => {
  vi.clearAllMocks();
  useAuthStore.setState({ user: { id: "me", displayName: "Мария" } as AuthUser });
  useReactionsStore.setState({ byConv: {} });
});

describe("what a row shows", () => {
  const replyTo = { senderId: "boris", msgId: "far", excerpt: "давнее" };
  const forwardedFrom = { senderId: "far", senderName: "Далёкий" };

  // Each case gives a title, the fields laid over a plain message, the texts that must be there
  // and those that must not. Where no sender is given, the author is "anna".
  it.each<[string, Partial<ChatMessage>, (string | RegExp)[], (string | RegExp)[]]>([
    [
      "another's text",
      { body: "привет", suspicious: true },
      ["Имя anna", "привет", TIME, /не владельцем/],
      [],
    ],
    [
      "an own text",
      { ...MINE, body: "да", editedAt: 2, suspicious: true },
      [/^изм\. \d/],
      ["Имя me", /владельцем/],
    ],
    ["a text on its way", { ...MINE, body: "да", status: "sending" }, [TIME, "🕓"], []],
    ["a reply outside the window", { replyTo }, ["Имя boris", "давнее"], []],
    ["a forward", { forwardedFrom }, ["Переслано от Далёкий"], []],
    ["a forward of an own message", { forwardedFrom: { senderId: "me" } }, ["Переслано от Вы"], []],
    ["a forward from nobody known", { forwardedFrom: { senderName: "Далёкий" } }, ["Переслано"], []],
    [
      "ids that are members of every object",
      {
        msgId: "__proto__",
        groupId: "__proto__",
        replyTo: { senderId: "__proto__", msgId: "constructor" },
        forwardedFrom: { senderId: "constructor" },
      },
      ["Сообщение", "Переслано от Участник"],
      [],
    ],
    ["a photo", { ...asMedia("photo"), body: "подпись" }, ["подпись", /^1 B/], []],
    ["media of no kind", { kind: "media", body: "подпись" }, ["подпись"], [/Фото/]],
    ["a system line", { kind: "system", body: "создана" }, ["создана"], [TIME]],
    [
      "a deleted message",
      { deleted: true, suspicious: true, reportedAt: 1, replyTo, forwardedFrom },
      ["Сообщение удалено"],
      ["Имя anna", TIME, "давнее", /Переслано/, /владельцем/],
    ],
  ])("for %s", (_, fields, shown, absent) => {
    renderThemed(<Rows messages={[aMessage("m", fields)]} />);
    // `getByText` throws for no match and for several, so each text must be on the screen exactly
    // once.
    for (const text of shown) expect(screen.getByText(text)).toBeTruthy();
    for (const text of absent) expect(screen.queryByText(text)).toBeNull();
  });

  // One emoji is drawn largest and three still enlarged, but a fourth brings the text down to
  // 16px.
  it.each([
    ["🔥", "56px"],
    ["🔥🔥🔥", "36px"],
    ["🔥🔥🔥🔥", "16px"],
  ])("draws %s at %s", (body, size) => {
    renderThemed(<Rows messages={[aMessage("m", { body })]} />);
    expect(getComputedStyle(screen.getByText(body)).fontSize).toBe(size);
  });

  // The numbers are how often the time and the read ticks appear, and how often the author's
  // heading does. In the first look both parts share one time and have no heading; in the second
  // each part has its own time under one common heading.
  it.each([
    ["zuna", 1, 0],
    ["console", 2, 1],
  ] as const)("in the %s look, of a text in two parts", (palette, times, heads) => {
    const parts = ["a", "b"].map((msgId) => aMessage(msgId, { ...MINE, body: msgId, groupId: "long" }));
    renderThemed(<Rows messages={parts} meta={{ ...GROUP, peerReadUpTo: 1000 }} />, palette);
    expect(screen.getAllByText(TIME)).toHaveLength(times);
    expect(screen.getAllByTestId("ticks-read")).toHaveLength(times);
    expect(screen.queryAllByText("Вы")).toHaveLength(heads);
  });

  // The reply stores the excerpt "давнее", but its target is loaded and deleted by now. The quote
  // must follow the loaded message, while the jump still uses the address stored in the reply.
  it("quotes a loaded target as it is now, and jumps to it", () => {
    const target = aMessage("far", { senderId: "boris", deleted: true });
    renderThemed(<Rows messages={[target, aMessage("m", { replyTo })]} />);
    press(/Имя boris.*Сообщение удалено/);
    expect(actions.jumpToAddress).toHaveBeenCalledWith({ senderId: "boris", msgId: "far" });
  });

  it("veils a whole album for one reported photo, until it is revealed", () => {
    const photos = album({ body: "подпись" });
    // Only the first photo is reported, yet the caption must vanish and one press must bring back
    // all three tiles.
    renderThemed(<Rows messages={photos.with(0, { ...photos[0]!, reportedAt: 1 })} />);
    expect(screen.queryByText("подпись")).toBeNull();
    fireEvent.click(screen.getByText("Показать"));
    expect(screen.getAllByTestId("album-tile")).toHaveLength(3);
  });
});

describe("reaction chips", () => {
  it("sum up the rest after the own chip and three more, and list who reacted", () => {
    const message = aMessage("m", { body: "привет" });
    renderThemed(<Rows messages={[message]} />);
    // Four emoji with two reactors each and an own 👍 make nine reactions. The own chip, ❤️, 😂 and
    // 😮 are drawn, which leaves 😢 with its two for "+2".
    for (const [index, emoji] of ["❤️", "😂", "😮", "😢"].entries())
      reactOn(message, emoji, `a${index}`, `b${index}`);
    reactOn(message, "👍", "me");
    fireEvent.contextMenu(screen.getByRole("button", { name: "😮 2" }));
    press("+2");
    // A long press on 😮 lists its two reactors, and "+2" lists all nine rather than just the
    // hidden two. Neither may also open the message's menu.
    expect(actions.showReactors.mock.calls.map(([reactors]) => reactors.length)).toEqual([2, 9]);
    expect(actions.openMessageMenu).not.toHaveBeenCalled();
  });

  it("of an album withdraw an own reaction from the photo that holds it, and add to the last", () => {
    const photos = album();
    const { rerender } = renderThemed(<Rows messages={photos} />);
    // The own 👍 is on the first two photos but counts as one, since it is the same person. The
    // press must reach the second photo, the last that holds it.
    for (const photo of photos.slice(0, 2)) reactOn(photo, "👍", "me");
    reactOn(photos[0]!, "❤️", "boris");
    press("👍 1");
    press("❤️ 1");
    // Read-only chips are still drawn as buttons, but this third press must add no call to the two
    // before it.
    rerender(<Rows messages={photos} readOnly />);
    press("❤️ 1");
    expect(actions.react.mock.calls).toEqual([
      [photos[1], "👍"],
      [photos[2], "❤️"],
    ]);
  });
});

it("in selection mode toggles what can be forwarded, an album as one", () => {
  const photos = album();
  const unsent = aMessage("u", { ...MINE, body: "да", status: "failed" });
  const keys = photos.map(addrKey);
  const { rerender } = renderThemed(
    <Rows messages={[...photos, unsent]} selectedKeys={new Set(keys.slice(1))} />,
  );
  // Two rows are unchecked: the album, as its first photo is not selected, and the failed message,
  // which cannot be forwarded. Both are clicked, but the second is disabled, so only the album
  // arrives, with all its photos.
  for (const row of screen.getAllByRole("checkbox", { checked: false })) fireEvent.click(row);
  expect(actions.toggleForwardSelection.mock.calls).toEqual([[photos]]);
  rerender(<Rows messages={[...photos, unsent]} selectedKeys={new Set(keys)} />);
  expect(screen.getAllByRole("checkbox", { checked: true })).toHaveLength(1);
});

it("draws only the rows that a message, a receipt or a reaction changes", () => {
  // All share the id "m" and differ by sender alone, so rows and reactions must be told apart by
  // the whole address.
  const messages = ["anna", "me", "boris"].map((senderId) =>
    aMessage("m", { senderId, body: "да", status: "sent" }),
  );
  // A row asks for its author's name whenever it is drawn, so the distinct ids asked for during a
  // change are the rows it drew.
  const drawnBy = (change: () => void) => {
    authorName.mockClear();
    change();
    return [...new Set(authorName.mock.calls.flat())];
  };
  const { rerender } = renderThemed(<Rows messages={messages} />);
  const longer = [...messages, aMessage("m", { senderId: "vera" })];
  expect(drawnBy(() => rerender(<Rows messages={longer} />))).toEqual(["vera"]);
  // A receipt replaces `meta` and with it the render function, but only the own row has a status
  // that changes.
  expect(drawnBy(() => rerender(<Rows messages={longer} meta={{ ...GROUP, peerReadUpTo: 1000 }} />))).toEqual(
    ["me"],
  );
  expect(drawnBy(() => reactOn(messages[0]!, "👍", "anna"))).toEqual(["anna"]);
});

it("names authors anew when their names change, and only then", () => {
  const members = [{ userId: "anna", displayName: "Анна", role: "member" as const }];
  useChatStore.setState({ conversations: { chat: { ...GROUP, members } } });
  const { result } = renderHook(() => useAuthorName("chat", "Поход"));
  const first = result.current;
  // "constructor" is a member of every object, so a plain lookup would find a function where a
  // name is expected.
  expect(["me", "anna", "constructor"].map(first)).toEqual(["Вы", "Анна", "Участник"]);
  // The conversation is a new object but its `members` are the same list, so the function must
  // stay the same too.
  act(() => useChatStore.setState({ conversations: { chat: { ...GROUP, members, unreadCount: 1 } } }));
  expect(result.current).toBe(first);
  // A deleted account outranks the name that the member list still holds.
  act(() => useUserDirectoryStore.setState({ byId: { anna: { avatarId: null, isDeleted: true } } }));
  expect(result.current("anna")).toBe("Пользователь удалён");
});
