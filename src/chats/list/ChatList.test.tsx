/*
 * Draws the list and the Chats screen over the app's stores and checks which rows and texts
 * appear. A test seeds the stores, renders through `showList` or `showScreen`, then changes a
 * store or moves the fake clock and reads the rows again in screen order. The stores live outside
 * the components and so outlast a test: the shared teardown empties the conversations and the
 * pending counts, and several tests undo their other changes when they finish.
 */
import { act, fireEvent, screen } from "@testing-library/react";
import { afterEach, describe, expect, it, onTestFinished, vi } from "vitest";
import { aMessage } from "../../../tests/support/messages";
import { renderScreen } from "../../../tests/support/renderScreen";
import { useChatStore } from "../../chatdata/chatData";
import type { ConversationMeta } from "../../chatdata/model/conversation";
import type { E2eeState } from "../../chatdata/store/chatState";
import { usePlaceholderGraceStore } from "../../engine/protocol/heal/placeholderGraceStore";
import { testPlatform } from "../../platform/testing";
import * as streakLook from "../../profile/streaks/streakLook";
import { useBackupStore } from "../../security/backup/backupStore";
import { useLateHistoryStore } from "../../security/transfer/untilTaken";
import { beginStay, currentStay, endStay } from "../../session/account/stay";
import { useAppConfigStore } from "../../session/config/appConfigStore";
import { useTabBarStore } from "../../uikit/tabBarStore";
import { PERIOD_MS } from "../../wire/streakTime";
import { useServiceChatStore } from "../service/serviceChatStore";
import { ChatList, type ChatListProps } from "./ChatList";
import { CHAT_LIST_TABS } from "./listRules";
import { ChatsScreen } from "./screen/ChatsScreen";

// The module keeps its real exports apart from `syncE2eeStatus`. As a stub that does nothing, it
// cannot replace the `e2eeState` that a test has put in the store.
vi.mock("../../engine/chatEngine", async (original) => ({ ...(await original()), syncE2eeStatus: vi.fn() }));

/**
 * The texts come in document order, so comparing them with an array checks the order of the rows
 * as well as their content. Without rows the result is an empty array, not an error.
 */
const rows = () => screen.queryAllByTestId(/^(chat|service)Row$/).map((row) => row.textContent);
/**
 * The array that comes out has one matcher per row, so `toEqual` also fails on a row too many or
 * too few.
 */
const matching = (...patterns: RegExp[]) => patterns.map((pattern) => expect.stringMatching(pattern));
/**
 * `getByRole` throws unless exactly one button fits, so a press also asserts that the button is
 * there.
 */
const press = (name: string | RegExp) => fireEvent.click(screen.getByRole("button", { name }));

/**
 * The id doubles as the title. A second call for the same id builds the chat anew from the
 * defaults, so fields given earlier are gone unless they are passed again. `fields` comes last and
 * can override even the type.
 */
function putGroup(id: string, lastMessageAt: number, fields: Partial<ConversationMeta> = {}) {
  const meta = {
    id,
    type: "group",
    title: id,
    lastMessageAt,
    lastMessagePreview: "",
    unreadCount: 0,
  } as const;
  const { conversations } = useChatStore.getState();
  // The map and this one chat become new objects while the other chats keep theirs. The redraw
  // test depends on that, because a memoised row compares its `meta` by identity.
  act(() => useChatStore.setState({ conversations: { ...conversations, [id]: { ...meta, ...fields } } }));
}

/**
 * `props` is spread last, so a test can put its own `onPressChat` in place of the silent one.
 */
function showList(props: Partial<ChatListProps> = {}) {
  return renderScreen(() => <ChatList tabs={CHAT_LIST_TABS} onPressChat={vi.fn()} {...props} />);
}

/**
 * Both flags start as true because the list gives no "no chats" text until the two are set. The
 * store is filled before the first render, so the screen never draws with an earlier state.
 */
function showScreen(e2eeState: E2eeState, { hydrated = true, everListed = true } = {}) {
  useChatStore.setState({ e2eeState, hydrated, everListed });
  return renderScreen(ChatsScreen, { routes: { PrimarySwitch: null, Backup: null } });
}

// This runs after a failed test too, so fake timers and spies do not leak into the next one. The
// store is emptied inside `act` because a mounted list would redraw.
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
  testPlatform.reset();
  act(() => useChatStore.setState({ conversations: {}, pendingIncoming: {} }));
});

describe("the chat list", () => {
  // The spy is set after the first render, so the three initial drawings are not counted.
  it("redraws only the row that a new message belongs to", () => {
    for (const [index, id] of ["Поход", "Семья", "Работа"].entries()) putGroup(id, index);
    showList();
    // Every drawing of a row asks for its streak.
    const drawn = vi.spyOn(streakLook, "useStreakLook");

    act(() => useChatStore.setState({ pendingIncoming: { Поход: 1 } }));
    // Time 9 lifts this chat from the last place to the first, above 2 and 1. The other two rows
    // change their places, yet their props stay equal and they must not be drawn.
    putGroup("Поход", 9, { lastMessagePreview: "Выходим" });

    expect(rows()).toEqual(matching(/Поход.*Выходим/, /Работа/, /Семья/));
    // The changed row may be drawn once for the pending count and again for the new preview, so
    // the ids are compared as a set.
    expect(new Set(drawn.mock.calls.map(([{ id }]) => id))).toEqual(new Set(["Поход"]));
  });

  it("at the end of a period redraws only the row whose streak looks different", () => {
    // The fake clock has to be in place before `Date.now()` is read below, or the anchor and the
    // timers would follow different clocks.
    vi.useFakeTimers();
    useAppConfigStore.setState({ known: true });
    onTestFinished(() => useAppConfigStore.setState({ known: false }));
    // The anchor lies 5 seconds short of ten periods back, so a period ends 5 seconds after the
    // start and the 6 seconds below carry the clock past it.
    const anchorAt = new Date(Date.now() - 10 * PERIOD_MS + 5000).toISOString();
    const streak = { style: "fire", length: 5, best: 5, anchorAt };
    putGroup("Поход", 1, { streak: { ...streak, lastPeriod: 8 } });
    putGroup("Семья", 2, { streak: { ...streak, lastPeriod: 9 } });
    showList();
    const drawn = vi.spyOn(streakLook, "useStreakLook");

    act(() => vi.advanceTimersByTime(6000));
    // The whole list of calls is compared: one drawing of the chat whose last period is 8, now
    // gray, and none of the chat whose last period is 9.
    expect(drawn.mock.calls.map(([{ id }, kind]) => [id, kind])).toEqual([["Поход", "gray"]]);
  });

  // The row adds 3 stored unread messages and 2 pending ones to get 5. While the chat is held in
  // the grace store its preview is "…", and clearing the store brings the stored preview back with
  // the count unchanged.
  it("counts messages that are not stored yet, and hides a placeholder whose key may still come", () => {
    putGroup("Поход", 1, { unreadCount: 3, lastMessagePreview: "Не удалось расшифровать" });
    useChatStore.setState({ pendingIncoming: { Поход: 2 } });
    usePlaceholderGraceStore.getState().hold("Поход", "s1", true);
    showList();
    expect(rows()).toEqual(matching(/…5$/));
    act(usePlaceholderGraceStore.getState().clear);
    expect(rows()).toEqual(matching(/расшифровать5$/));
  });

  // Such a chat has no entry in `conversations`, just messages under its draft id. The draft with
  // an empty message array gives no row in either case.
  it.each([
    ["by what waits in it", {}, [/Привет/, /Поход/]],
    ["not in a picker", { picker: true }, [/Поход/]],
  ])("has a chat that the server has not made yet %s", (_, props, expected) => {
    putGroup("Поход", 1);
    const waiting = aMessage("hi", { conversationId: "draft:anna", body: "Привет", status: "queued" });
    useChatStore.setState({ messages: { "draft:anna": [waiting], "draft:boris": [] } });
    onTestFinished(() => useChatStore.setState({ messages: {} }));
    showList(props);
    expect(rows()).toEqual(matching(...expected));
  });

  // The two chats that must be missing are newer than the one that stays, so without the filter
  // they would stand above it.
  it("offers in a picker only chats that take messages", () => {
    putGroup("Поход", 1);
    putGroup("Закрытая", 2, { closed: true });
    putGroup("Удалённый", 3, { type: "direct", readOnly: true });
    showList({ picker: true });
    expect(rows()).toEqual(matching(/Поход/));
  });

  // No store changes here, so the redraw has to come from the list's own clock. The clock stops
  // exactly at `muteUntil`, and at that moment the mute already counts as over.
  it("takes the bell away when a mute runs out", () => {
    vi.useFakeTimers();
    putGroup("Поход", 1, { muteUntil: Date.now() + 5000 });
    showList();
    expect(screen.queryByLabelText("Без звука")).not.toBeNull();
    act(() => vi.advanceTimersByTime(5000));
    expect(screen.queryByLabelText("Без звука")).toBeNull();
  });

  // The newest notice has time 2, which puts the service row between the chats at 3 and 1, and the
  // final 2 in its text counts both notices. In the last case "all" is among the tabs, but "group"
  // comes first and is therefore the selected one.
  it.each([
    ["among the chats by its time", {}, [/Семья/, /Zuna.*Новый вход2$/, /Поход/]],
    ["not in a picker", { picker: true }, [/Семья/, /Поход/]],
    ["not on another tab", { tabs: ["group", "all"] }, [/Семья/, /Поход/]],
  ] as const)("has the service chat %s", (_, props, expected) => {
    const notice = { userId: "me", kind: "event", summary: "Новый вход", signature: "" };
    // `seq` also serves as the time in milliseconds.
    const messages = [1, 2].map((seq) => ({
      ...notice,
      id: `n${seq}`,
      seq,
      createdAt: new Date(seq).toISOString(),
    }));
    useServiceChatStore.setState({ messages });
    onTestFinished(() => useServiceChatStore.setState({ messages: [] }));
    putGroup("Поход", 1);
    putGroup("Семья", 3);
    showList(props);
    expect(rows()).toEqual(matching(...expected));
  });

  // The query in Latin letters has to find the Cyrillic title. `getByTestId` throws if two rows
  // are left, so the click also proves that the other chat was filtered out. A disabled row is
  // still found and clicked, but reports nothing.
  it.each([
    [false, 1],
    [true, 0],
  ])("filters a picker by title; disabled: %s, it reports %i presses", (disabled, presses) => {
    const onPressChat = vi.fn();
    putGroup("Поход", 1);
    putGroup("Семья", 2);
    showList({ picker: true, disabled, onPressChat });
    fireEvent.change(screen.getByLabelText("Поиск по чатам"), { target: { value: "pohod" } });
    fireEvent.click(screen.getByTestId("chatRow"));
    expect(onPressChat.mock.calls.map(([, title]) => title)).toEqual(Array(presses).fill("Поход"));
  });
});

describe("the Chats screen", () => {
  // The found marks keep the order of `marks`, so each expected array must follow that order too.
  // "Чатов пока нет" is expected in no case, which proves that it stays away from all four.
  it.each([
    ["unknown", []],
    ["this-device", ["Создать", "Пока нет переписки"]],
    ["disabled", ["пока не включены"]],
    ["pending-switch", ["ждёт подтверждения"]],
  ] as const)("with encryption %s shows %j", (state, expected) => {
    const { container } = showScreen(state);
    const marks = [
      "Создать",
      "Пока нет переписки",
      "пока не включены",
      "ждёт подтверждения",
      "Чатов пока нет",
    ];
    expect(marks.filter((mark) => container.innerHTML.includes(mark))).toEqual(expected);
  });

  it("leads from the banner to the confirmation of this phone", () => {
    const { route } = showScreen("pending-switch");
    press(/ждёт подтверждения/);
    expect(route().name).toBe("PrimarySwitch");
  });

  // The press proves that the prompt was there, so its absence after `autoEnabled` is turned off
  // is a real change. Just the presence of the backup route is checked, not the rest of the stack.
  it("leads to the backups while they wait for the PIN, unless the user wants none", () => {
    useBackupStore.getState().setPinNeeded("continue");
    onTestFinished(() => useBackupStore.setState(useBackupStore.getInitialState()));
    const { stack } = showScreen("this-device");
    press(/^Копия защищена PIN Zuna/);
    expect(stack()).toEqual(expect.arrayContaining(["Backup"]));
    act(() => useBackupStore.setState({ autoEnabled: false }));
    expect(screen.queryByText(/^Копия защищена PIN Zuna/)).toBeNull();
  });

  // The loss is recorded together with the current stay, so a stay has to begin before
  // `currentStay()` is read. The bare `getByText` is an assertion as well, since it throws when
  // the text is missing.
  it("says that the moved chats are lost until the user has closed that", () => {
    beginStay("anna");
    onTestFinished(endStay);
    useLateHistoryStore.setState({ stay: currentStay(), isLost: true });
    showScreen("this-device");
    screen.getByText(/перенести не удалось/);
    press("Закрыть");
    expect(screen.queryByText(/перенести не удалось/)).toBeNull();
  });

  // Each case turns off one flag and leaves the other at its default of true, so either one alone
  // must hold the text back.
  it.each([
    ["the device's", { hydrated: false }],
    ["the server's", { everListed: false }],
  ])("does not say that there are no chats before %s list has been read", (_, known) => {
    const { container } = showScreen("this-device", known);
    expect(container.innerHTML).not.toContain("Пока нет переписки");
  });

  // The "Личные" tab would hide a group, so seeing it proves that the search looks past the chosen
  // tab. Leaving the screen gives the tab bar back, and returning takes it again while the search
  // is still open. After the back key the empty text shows that the direct tab is still chosen,
  // because "all" would list the group.
  it("searches all chats in the tab bar's place, until the back key brings the chosen tab back", () => {
    putGroup("Поход", 1);
    const { navigation } = showScreen("this-device");
    const hiddenBy = () => useTabBarStore.getState().hiddenBy;
    press("Личные");
    press("Поиск");
    expect([rows(), hiddenBy()]).toEqual([matching(/Поход/), ["chatsSearch"]]);

    act(() => navigation.navigate("PrimarySwitch"));
    expect(hiddenBy()).toEqual([]);
    act(navigation.goBack);
    expect(hiddenBy()).toEqual(["chatsSearch"]);

    // `void` drops the result of `back()`, so `act` is not handed a promise to wait for.
    act(() => void testPlatform.back());
    expect(hiddenBy()).toEqual([]);
    expect(screen.queryByText("Чатов пока нет — начните переписку с контакта")).not.toBeNull();
  });
});
