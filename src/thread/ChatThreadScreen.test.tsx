/*
 * Renders the real thread and share picker over a stored history, with the message list mocked and
 * some server calls refused. The mocked list draws an empty div by default. Tests read the props
 * of its latest draw through list(), and act for it by reporting visible items or by settling the
 * promise of scrollToMessage. advanceReadUpTo merely records its calls, so readMarks() shows what
 * the screen wanted to mark as read. Before each test two conversations are prepared, "chat" with
 * anna and "other" with boris, both read to their end.
 */
import { act, fireEvent, screen, waitFor } from "@testing-library/react";
import { useImperativeHandle } from "react";
import { beforeEach, describe, expect, it, vi } from "vitest";
import {
  annas,
  chats,
  incoming,
  receive,
  send,
  storeHistory,
  withFreshHistory,
} from "../../tests/support/chatHistory";
import { renderScreen } from "../../tests/support/renderScreen";
import { fullUser, later } from "../../tests/support/scriptedPhone";
import { chatWriter } from "../chatdata/chatData";
import { presenceApi } from "../chatdata/directory/presenceApi";
import { useUserDirectoryStore } from "../chatdata/directory/userDirectoryStore";
import { usersApi } from "../chatdata/directory/usersApi";
import { buildThreadItems } from "../chatdata/thread/threadItems";
import { isMessageItem } from "../chatdata/thread/threadLookup";
import { chatActions } from "../chats/actions/chatActions";
import { groupActions } from "../chats/actions/groupActions";
import { peerRelationApi } from "../chats/actions/relation/peerRelationApi";
import { chatApi } from "../engine/chatApi";
import { advanceReadUpTo, storeTextMessage } from "../engine/chatEngine";
import { conversationSubscription } from "../engine/realtime/subscriptions";
import { useTypingStore } from "../engine/typing/typingStore";
import { coverScreens } from "../foundation/inSight";
import { wait } from "../platform/clock";
import { StackActions } from "../platform/navigation";
import { testPlatform } from "../platform/testing";
import { MessageList } from "../rendering/list/MessageList";
import type { MessageListHandle } from "../rendering/list/messageListProps";
import type { ChatThreadParams } from "../routes/routes";
import { useAuthStore } from "../session/account/authStore";
import { authUserFromFull } from "../session/account/authUser";
import type { FullUser } from "../wire/records";
import { ChatThreadScreen } from "./ChatThreadScreen";
import type { PendingAttachment } from "./composer/pendingAttachment";
import { useShareDraftStore } from "./composer/shareDraftStore";
import { SharePickerScreen } from "./share/SharePickerScreen";

// With `spy` the module keeps its real functions and records their calls, so a test can replace
// one, such as storeTextMessage, while the rest go on working.
vi.mock("../engine/chatEngine", { spy: true });
// Nothing is laid out here, so the tests say in the list's place what is on screen and when a scroll ends.
vi.mock("../rendering/list/MessageList", () => ({ MessageList: vi.fn() }));

const scrollToMessage = vi.fn<MessageListHandle["scrollToMessage"]>();
const isAtEnd = vi.fn<MessageListHandle["isAtEnd"]>();
/**
 * The props of the latest draw. Call it again after an update, because an object kept from before
 * shows the old state. It throws if the list has not been drawn yet.
 */
const list = () => vi.mocked(MessageList).mock.lastCall![0];
/**
 * Reports the whole of the current messages as visible, as if the thread fitted on one screen.
 */
const seeAll = () => act(() => list().onVisibleChange?.(buildThreadItems(list().messages)));
/**
 * Each entry holds the arguments of one call, such as ["chat", 500] for the conversation and how
 * far it was read.
 */
const readMarks = () => vi.mocked(advanceReadUpTo).mock.calls;

const type = (text: string) => testPlatform.type("composer-input", text);
const typed = () => screen.getByTestId<HTMLTextAreaElement>("composer-input").value;
/**
 * The async act also lets updates that follow the click through a promise take effect before the
 * test goes on.
 */
const press = (name: string | RegExp) =>
  act(async () => fireEvent.click(screen.getByRole("button", { name })));

async function open(params: Partial<ChatThreadParams> = {}) {
  // "Main" lies beneath the thread, so a test can see from the stack where leaving the thread
  // ends.
  const view = renderScreen(ChatThreadScreen, {
    name: "ChatThread",
    params: { conversationId: "chat", title: "Anna", ...params },
    over: ["Main"],
    routes: { UserCard: null, ForwardPicker: null },
  });
  // An empty async act gives promises already under way a chance to settle, so the test does not
  // start on a half-opened thread.
  await act(async () => undefined);
  const switchTo = (conversationId: string) =>
    act(async () => view.navigation.navigate("ChatThread", { conversationId, title: "Other" }));
  return { ...view, switchTo };
}

// Hooks of this kind run in the order they are registered, so the reset has to stand before the
// hook that prepares the conversations.
beforeEach(testPlatform.reset);
withFreshHistory();

beforeEach(async () => {
  // Forgets the calls of the previous test, which readMarks() and `lastCall` would otherwise still
  // report.
  vi.clearAllMocks();
  useAuthStore.setState({ user: authUserFromFull(fullUser("me"), null) });
  // These three lookups fail unless a test says otherwise, so the screen has to manage with what
  // is stored. The test about a member who has left replaces getUsers with an answer.
  vi.spyOn(chatApi, "getPinnedMessages").mockRejectedValue(new Error("offline"));
  vi.spyOn(usersApi, "getUsers").mockRejectedValue(new Error("offline"));
  vi.spyOn(presenceApi, "getStatuses").mockRejectedValue(new Error("offline"));
  vi.mocked(advanceReadUpTo).mockImplementation(() => undefined);
  // Gives the screen the handle it scrolls through, made of the two mocks above. No message is
  // drawn, so a test that needs message texts in the list replaces this implementation.
  vi.mocked(MessageList).mockImplementation(({ ref }) => {
    useImperativeHandle(ref, () => ({ scrollToMessage, isAtEnd }));
    return <div />;
  });
  // By default a scroll ends at once and the reader is at the end. Tests about jumps return a
  // promise they settle themselves, and tests about a reader further up return false.
  scrollToMessage.mockResolvedValue();
  isAtEnd.mockReturnValue(true);

  // The conversations exist before their messages come. Marking both read up to 500 covers message
  // 500 in "chat" and 7 in "other", so nothing is unread when a test begins and 501 is the first
  // new message.
  await chats().ensureDirectConversation("chat", "anna");
  await chats().ensureDirectConversation("other", "boris");
  await receive(incoming(500), incoming(7, { conversationId: "other", senderId: "boris" }));
  await Promise.all(["chat", "other"].map((id) => chats().markReadUpTo(id, 500)));
  await Promise.all(["chat", "other"].map((id) => chats().hydrateConversation(id)));
});

describe("the conversation on screen", () => {
  it("starts another conversation with an empty composer", async () => {
    // Starts with both a quote and a text, since each of them must be gone after the switch.
    const { switchTo } = await open({ replyTo: annas(500) });
    await screen.findByText(/Ответ/);
    type("for Anna only");

    await switchTo("other");

    expect(typed()).toBe("");
    expect(screen.queryByText(/Ответ/)).toBeNull();
  });

  it("names whoever has left the group, and so is not among its members", async () => {
    // Replaces the offline default, so that the screen can look vera up by her id although she is
    // no member.
    vi.mocked(usersApi.getUsers).mockImplementation(async (ids) => ids.map((id) => fullUser(id).user));
    await receive(incoming(1, { conversationId: "team", senderId: "vera" }));
    await chats().hydrateConversation("team");
    await open({ conversationId: "team", replyTo: { senderId: "vera", msgId: "m1" } });
    await screen.findByText(/Ответ → vera/);
  });

  it("gives the composer back once a moderator has lifted a restriction before its time", async () => {
    const answer = later<FullUser>();
    vi.spyOn(usersApi, "getSelf").mockReturnValue(answer.promise);
    // The end lies far in the future, so the restriction cannot run out by the clock during the
    // test. Just the answer of getSelf, which the test holds back, can lift it.
    const calmDowns = [{ kind: "messageSend" as const, until: "2100-01-01T00:00:00Z" }];
    useAuthStore.setState({ user: authUserFromFull(fullUser("me", { calmDowns }), null) });
    await open();
    screen.getByText(/^Отправка сообщений ограничена модератором/);
    await act(async () => answer.resolve(fullUser("me")));
    // Typing serves as the check here, as it needs the composer's input to be back.
    type("back again");
  });

  it("neither shows nor quotes what a message said before it was deleted", async () => {
    vi.mocked(storeTextMessage).mockResolvedValue(async () => undefined);
    await open({ replyTo: annas(500) });
    // The mocked list draws no messages, so this text comes from the quote at the composer. That
    // is what must vanish after the deletion.
    await screen.findByText("text 500");
    await act(() =>
      chatWriter.applyDelete({
        conversationId: "chat",
        senderId: "anna",
        targetMsgId: "m500",
      }),
    );
    expect(screen.queryByText("text 500")).toBeNull();
    type("What was it?");
    await press("Отправить");
    // The fourth argument describes the quoted message. Its excerpt has to reflect the message at
    // the time of sending, not the text it had when the reply was begun.
    expect(vi.mocked(storeTextMessage).mock.lastCall?.[3]?.excerpt).toBe("Сообщение удалено");
  });

  it("forwards what was selected, also when the thread has jumped away from it", async () => {
    // This test needs real rows to open a message's menu, so the list draws each message but still
    // offers the same handle.
    vi.mocked(MessageList).mockImplementation(({ messages, renderMessage, ref }) => {
      useImperativeHandle(ref, () => ({ scrollToMessage, isAtEnd }));
      return <>{buildThreadItems(messages).filter(isMessageItem).map(renderMessage)}</>;
    });
    await storeHistory(80);
    await chats().markReadUpTo("chat", 500);
    const { navigation, route } = await open();
    fireEvent.contextMenu(await screen.findByText("text 80"));
    await press("Переслать");
    // The jump to message 1 loads another stretch of the history, which takes message 80 out of
    // the drawn list while it stays selected.
    act(() => navigation.setParams({ focusMessage: { ...annas(1), sentAt: 1 } }));
    await screen.findByText("text 1");
    expect(screen.queryByText("text 80")).toBeNull();

    // The first press, in the message's menu, selected it. This one forwards the selection, so the
    // address must be that of message 80 even though its row is gone.
    await press("Переслать");

    expect(route().params).toMatchObject({ addresses: [annas(80)] });
  });

  it("keeps what is typed when the messages cannot be drawn", async () => {
    // React logs an error thrown while drawing. The spy keeps the test output quiet and also
    // proves that the error was reported.
    const logged = vi.spyOn(console, "error").mockReturnValue();
    await open();
    type("unsent");
    // Kept so that the retry below finds a list that can be drawn again.
    const drawn = vi.mocked(MessageList).getMockImplementation()!;
    vi.mocked(MessageList).mockImplementation(() => {
      throw new Error("a strange message");
    });
    // The new message makes the list draw, which is when the error is thrown.
    await receive(incoming(501));
    await screen.findByText("Что-то пошло не так");
    expect(logged).toHaveBeenCalled();

    vi.mocked(MessageList).mockImplementation(drawn);
    await press("Повторить");
    expect(typed()).toBe("unsent");
    logged.mockRestore();
  });

  it("follows the peer's new name", async () => {
    await open();
    act(() => useUserDirectoryStore.getState().rememberUsers([{ id: "anna", displayName: "Anya" }]));
    screen.getByRole("heading", { name: "Anya" });
    // The store lives as long as the module, so the new name is taken out again for the tests that
    // follow.
    act(() => useUserDirectoryStore.setState({ byId: {} }));
  });

  it("keeps what is typed when a draft becomes a real conversation", async () => {
    // A draft has no conversation behind it yet: its id is "draft:" and the peer's id. Once a
    // direct conversation with vera exists, the route must take over the real id without losing
    // the text.
    const { route } = await open({ conversationId: "draft:vera" });
    expect(screen.queryByRole("button", { name: "Меню чата" })).toBeNull();
    type("hello");

    await act(() => chats().ensureDirectConversation("real", "vera"));

    expect(route().params).toMatchObject({ conversationId: "real" });
    expect(typed()).toBe("hello");
  });

  it("neither empties nor scrolls the list when a draft becomes a real conversation", async () => {
    await open({ conversationId: "draft:vera" });
    const first = { msgId: "first", conversationId: "draft:vera", senderId: "me", body: "hello", sentAt: 1 };
    await act(() => chats().appendOutgoing(first));
    const { scrollToLatestKey } = list();
    // Drops the earlier draws, so the loop below looks just at those made during the change of id.
    vi.mocked(MessageList).mockClear();

    await act(() => chats().ensureDirectConversation("real", "vera"));

    expect(list().messages).toMatchObject([{ conversationId: "real" }]);
    // Goes through each draw and not just the last, because a list that was empty for a moment
    // would look right again at the end. A changed scrollToLatestKey would likewise count as a
    // scroll.
    for (const [drawn] of vi.mocked(MessageList).mock.calls)
      expect(drawn).toMatchObject({ messages: [{ msgId: "first" }], scrollToLatestKey });
  });

  it("still knows whom a mention means after the search has taken the composer's place", async () => {
    vi.mocked(storeTextMessage).mockResolvedValue(async () => undefined);
    await open();
    type("[Vera](zuna://user/vera), look");
    await press("Меню чата");
    await press("Поиск");
    await press("Закрыть");
    expect(typed()).toBe("@Vera, look");

    await press("Отправить");

    // The visible text no longer contains the id, so the entity in the third argument is the proof
    // that it was kept.
    expect(vi.mocked(storeTextMessage).mock.lastCall?.[2].entities).toMatchObject([{ userId: "vera" }]);
  });

  it("leaves a chat that the user deletes, but closes no screen that lies over it", async () => {
    vi.spyOn(chatApi, "deleteConversation").mockResolvedValue();
    const { navigation, stack } = await open();
    act(() => navigation.navigate("UserCard", { userId: "anna" }));
    await act(() => chatActions.deleteChat("chat", "forMe"));
    expect(stack()).toEqual(["Main", "ChatThread", "UserCard"]);

    // The thread beneath the card belongs to a deleted chat, so going back must pass over it and
    // end at "Main".
    await act(async () => navigation.goBack());
    expect(stack()).toEqual(["Main"]);
  });

  it("says that the other person has deleted the chat, and keeps what is typed", async () => {
    const { route } = await open();
    type("in the middle of a");
    // Removes the conversation straight from the store and not through the user's own delete
    // action, which is why an alert is expected here.
    await act(() => chats().removeConversation("chat"));
    expect(testPlatform.alerts.shown).toMatchObject([{ title: "Чат удалён" }]);
    // This is the way from draft to real conversation in reverse: the peer is still known, so the
    // thread goes on as a draft for anna.
    expect(route().params).toMatchObject({ conversationId: "draft:anna" });
    expect(typed()).toBe("in the middle of a");
  });

  // Both cases lose the same group and must end at "Main". The number is how many alerts are due:
  // one when the group vanishes without the user's doing, none when the user left.
  it.each([
    ["tells who was removed from a group why it closes", () => chats().removeConversation("club"), 1],
    ["says nothing to who has left a group", () => groupActions.leave("club"), 0],
  ])("%s", async (_, lose, alerts) => {
    vi.spyOn(chatApi, "deleteParticipants").mockResolvedValue();
    await chats().upsertGroupConversation({ id: "club" });
    const { stack } = await open({ conversationId: "club" });
    await act(lose);
    expect([stack(), testPlatform.alerts.shown.length]).toEqual([["Main"], alerts]);
  });

  it("does not redraw the list for a keystroke, in the composer or in the search", async () => {
    await open();
    const draws = () => vi.mocked(MessageList).mock.calls.length;
    let before = draws();
    type("a");
    expect(draws()).toBe(before);

    await press("Меню чата");
    await press("Поиск");
    // Counted anew, because opening the menu and the search may redraw the list. Just the
    // keystroke after it must not.
    before = draws();
    fireEvent.change(screen.getByRole("textbox", { name: "Поиск в чате" }), { target: { value: "te" } });
    expect(draws()).toBe(before);
  });

  it("tells a screen reader once what has come and what was not sent, and nothing of the history", async () => {
    await storeHistory(80);
    await chats().markReadUpTo("chat", 500);
    const { navigation } = await open();
    // Older messages enter the list here, and none of them may be announced.
    await act(() => chats().loadOlderMessages("chat"));
    // What was sent before the thread was opened would move the list.
    let time = Date.now() + 60_000;
    // `time` grows with each message, so each is newer than the one before and later than the
    // opening of the thread.
    const next = (body: string, msgId = body) =>
      incoming(++time, { body, msgId, serverId: `server's ${body}` });

    // Two messages arrive in one batch, and just the last is spoken: "Anna: two".
    await act(() => receive(next("one"), next("two")));
    await act(() => send("mine", ++time));
    await act(() => receive(next("three", "server's three")));
    // Nothing was spoken when "mine" was sent. The failure is what makes it worth an announcement.
    await act(() => chatWriter.setStatus({ msgId: "mine", status: "failed" }));
    const opened = { conversationId: "chat", serverId: "server's three", msgId: "three" };
    // The message arrived with the msgId "server's three" and is now named "three" under the same
    // serverId. It is the same message, so it must not be spoken a second time.
    await act(() => chatWriter.applyRetroDecrypt({ ...opened, kind: "text", body: "three" }));
    act(() => navigation.setParams({ focusMessage: { ...annas(1), sentAt: 1 } }));
    // The list is now away from the newest messages, yet "four" still has to be announced.
    await waitFor(() => expect(list().detached).toBe(true));
    await act(() => receive(next("four")));
    // From here on the app is in the background, so "five" is missing from the expected list.
    testPlatform.appState.set("background");
    await act(() => receive(next("five")));

    const spoken = ["Anna: two", "Не отправлено: mine", "Anna: three", "Anna: four"];
    expect(testPlatform.announcements).toEqual(spoken);
  });

  it("offers the relation's next step in place of the composer", async () => {
    const relation = { type: "contactRelationRequestReceived" } as const;
    const data = { type: "contacts.relation", relation, canMessage: false, canCall: false } as const;
    vi.spyOn(peerRelationApi, "getRelation").mockResolvedValue({ data });
    await open();
    // A chat that can be written to does not ask for the relation. Turning it read-only is what
    // triggers the request.
    expect(peerRelationApi.getRelation).not.toHaveBeenCalled();

    await act(() => chats().setReadOnly("chat", true));

    await screen.findByRole("button", { name: "Принять заявку" });
    expect(screen.queryByTestId("composer-input")).toBeNull();
  });

  it("forgets the hits that are deleted, and leaves the reader at another one", async () => {
    // Together with the prepared message 500 this makes three hits. The search starts at the
    // newest, and each press of the button goes to an older one: m499, then m498.
    await receive(incoming(498), incoming(499));
    await open({ startSearch: true });
    fireEvent.change(screen.getByRole("textbox", { name: "Поиск в чате" }), { target: { value: "text" } });
    await screen.findByText("1 из 3");
    for (const hit of ["m499", "m498"]) {
      await press("Раньше");
      await waitFor(() => expect(scrollToMessage.mock.lastCall).toContain(hit));
    }

    // The reader stands at m498, hit 3 of 3. Without m500 it becomes 2 of 2, and without m499 it
    // is 1 of 1, so the position has to follow the message and not the old number.
    await act(() => chats().removeMessageLocal("chat", "anna", "m500"));
    await screen.findByText("2 из 2");
    await act(() =>
      chatWriter.applyDelete({ conversationId: "chat", senderId: "anna", targetMsgId: "m499" }),
    );
    await screen.findByText("1 из 1");
    expect(scrollToMessage.mock.lastCall).toContain("m498");
  });

  it("spends the back button on the search, then on the emoji panel, and only then leaves", async () => {
    const { route } = await open({ startSearch: true });
    testPlatform.back();
    // The first back closed the search but not the thread, so the composer and its emoji button
    // are there again.
    await press("Смайлики и стикеры");
    testPlatform.back();
    expect(screen.queryByTestId("expression-panel")).toBeNull();
    expect(route().name).toBe("ChatThread");

    testPlatform.back();
    expect(route().name).toBe("Main");
  });

  it("is left from its search by a pressed notification, and takes nothing from the thread that follows", async () => {
    const { navigation, stack } = await open({ startSearch: true });
    // Both steps happen in one act, so the old thread goes and the new one comes in the same
    // update.
    act(() => {
      navigation.dispatch(StackActions.popTo("Main"));
      navigation.dispatch(StackActions.push("ChatThread", { conversationId: "chat", title: "Anna" }));
    });
    await act(async () => undefined);
    expect(stack()).toEqual(["Main", "ChatThread"]);
    // Both threads show the conversation "chat". If the old one let go of it after the new one had
    // taken it, the typing watch and the subscription would be lost.
    expect(useTypingStore.getState().watched).toBe("chat");
    expect(conversationSubscription.current()).toBe("chat");
  });

  it("closes the emoji panel when the keyboard comes up", async () => {
    await open();
    await press("Смайлики и стикеры");
    screen.getByTestId("expression-panel");
    // A height above zero tells the screen that the keyboard is up, and it must not share the
    // space with the panel.
    testPlatform.keyboard.set(300);
    expect(screen.queryByTestId("expression-panel")).toBeNull();
  });
});

describe("reading", () => {
  it("carries nothing that was seen in one conversation into the next", async () => {
    const { switchTo } = await open();
    seeAll();
    await switchTo("other");
    // Going away and coming back makes the screen look again at what it had noted as seen, which
    // must no longer include anything from "chat".
    testPlatform.appState.set("background");
    testPlatform.appState.set("active");
    seeAll();
    // "other" holds message 7 and no later one, so a 500 beside its name would have been carried
    // over from "chat".
    expect(readMarks()).toEqual([
      ["chat", 500],
      ["other", 7],
    ]);
  });

  // The number tells the order: 501 is received while the app sleeps, 502 after it has woken. Both
  // count as missed, so the thread must scroll to the message and put the unread mark there.
  it.each([
    ["before the user is back", 501],
    ["only once the user is back", 502],
  ])("meets what came during its sleep as a thread that opens, also when it arrives %s", async (_, last) => {
    await open();
    seeAll();
    testPlatform.appState.set("background");
    if (last === 501) await receive(incoming(501));
    await act(async () => testPlatform.appState.set("active"));
    if (last === 502) await receive(incoming(502));
    await waitFor(() => expect(list().unreadAnchor).toMatchObject(annas(last)));
    expect(scrollToMessage).toHaveBeenCalledWith("anna", `m${last}`, expect.anything());
    // The scroll alone reads nothing: no seeAll() follows it, so the mark stays at 500.
    expect(readMarks()).toEqual([["chat", 500]]);
  });

  it("also meets what was sent before the thread was opened, but follows what is written now", async () => {
    // A minute ahead of the clock, so this message is later than the opening of the thread,
    // whereas the small time of 501 lies long before it.
    const live = Date.now() + 60_000;
    await open();
    await receive(incoming(501), incoming(live));
    await waitFor(() => expect(list().unreadAnchor).toMatchObject(annas(501)));
    seeAll();
    await waitFor(() => expect(readMarks()).toEqual([["chat", live]]));

    // Written after the opening and seen at the end of the thread, so it is read at once, without
    // a new jump.
    await receive(incoming(live + 1));
    seeAll();
    expect(readMarks().at(-1)).toEqual(["chat", live + 1]);
  });

  it("leaves a reader in place who comes back to the middle of the unread messages", async () => {
    await open();
    // The reader is not at the end, so coming back must not move the list, although there is an
    // unread message.
    isAtEnd.mockReturnValue(false);
    testPlatform.appState.set("background");
    await receive(incoming(501));
    // Reported while the app is in the background: it is remembered, and marked as read once the
    // app is active again.
    seeAll();
    await act(async () => testPlatform.appState.set("active"));
    await waitFor(() => expect(readMarks()).toEqual([["chat", 501]]));
    expect(scrollToMessage).not.toHaveBeenCalled();
  });

  it("moves nothing while the press goes on that brought the window back, or its click would be lost", async () => {
    await open();
    testPlatform.appState.set("background");
    await receive(incoming(501));
    // With this mock a search of the document finds an element, which the screen takes for a press
    // still going on.
    const pressed = vi.spyOn(document, "querySelector").mockReturnValue(document.body);
    await act(async () => testPlatform.appState.set("active"));
    // Leaves time for a scroll that must not come. An immediate check would pass even if the
    // scroll were merely late.
    await act(() => wait(200));
    expect(scrollToMessage).not.toHaveBeenCalled();
    // The press is over now, so the scroll that was held back has to follow.
    pressed.mockRestore();
    await waitFor(() => expect(scrollToMessage).toHaveBeenCalled());
  });

  it("takes a reader to the first unread message who presses its notification", async () => {
    const { navigation } = await open();
    // With the reader further up, the arrival alone causes no jump, so the scroll below has to
    // come from `showUnread`.
    isAtEnd.mockReturnValue(false);
    await receive(incoming(501));
    act(() => navigation.setParams({ showUnread: true }));
    await waitFor(() => expect(scrollToMessage).toHaveBeenCalledWith("anna", "m501", expect.anything()));
  });

  it("meets what was written while another screen lay over the thread", async () => {
    const { navigation } = await open();
    seeAll();
    act(() => navigation.navigate("UserCard", { userId: "anna" }));
    await receive(incoming(Date.now() + 60_000));
    // Seen by the list but covered by the card, so it must not count as read. The mark is still at
    // 500 after the return.
    seeAll();
    await act(async () => navigation.goBack());
    await waitFor(() => expect(list().unreadAnchor).toBeDefined());
    expect(readMarks()).toEqual([["chat", 500]]);
  });

  it("leaves what comes behind a call unread until that is over", async () => {
    await open();
    seeAll();
    // Covers the thread without touching the navigation. The returned function takes the cover
    // away again.
    const endCall = coverScreens();
    await receive(incoming(501));
    seeAll();
    expect(readMarks()).toEqual([["chat", 500]]);

    await act(async () => endCall());
    await waitFor(() => expect(list().unreadAnchor).toMatchObject(annas(501)));
    // A list says again what is on screen when a jump is over.
    await waitFor(() => {
      seeAll();
      expect(readMarks()).toEqual([
        ["chat", 500],
        ["chat", 501],
      ]);
    });
  });

  it("waits while the app is in the background or another screen is on top", async () => {
    const { navigation } = await open();
    testPlatform.appState.set("background");
    seeAll();
    act(() => navigation.navigate("UserCard", { userId: "anna" }));
    // One of two obstacles is gone, but the card still lies on top, so nothing may be read yet.
    testPlatform.appState.set("active");
    expect(readMarks()).toEqual([]);

    // No new report comes from the list: what was seen earlier is remembered and read when the
    // second obstacle goes.
    await act(async () => navigation.goBack());
    expect(readMarks()).toEqual([["chat", 500]]);
  });

  it("opens at the first unread message, and reads only when the list has settled", async () => {
    await receive(incoming(501), incoming(502));
    // An open promise keeps the scroll running until the test resolves it.
    const settled = later<void>();
    scrollToMessage.mockReturnValue(settled.promise);
    await open();

    await waitFor(() =>
      expect(scrollToMessage).toHaveBeenCalledWith("anna", "m501", {
        viewPosition: 0.9,
        withUnreadDivider: true,
      }),
    );
    // The anchor marks where the unread part begins. No highlight goes with it, as nobody asked
    // for this particular message.
    expect(list()).toMatchObject({ unreadAnchor: annas(501), highlightKey: undefined });
    seeAll();
    expect(readMarks()).toEqual([]);

    // The end of the scroll releases what was seen meanwhile, up to the newest message, 502.
    await act(async () => settled.resolve());
    expect(readMarks()).toEqual([["chat", 502]]);
  });

  it("opens at a message that was asked for, whatever is unread", async () => {
    await receive(incoming(501));
    await open({ focusMessage: { ...annas(500), sentAt: 500 } });
    await waitFor(() => expect(scrollToMessage).toHaveBeenCalledExactlyOnceWith("anna", "m500", undefined));
    // The opposite of opening at the first unread: the requested message is highlighted and there
    // is no unread anchor, although 501 is unread.
    expect(list()).toMatchObject({ unreadAnchor: undefined, highlightKey: "anna:m500" });
  });

  it("says so when the message is not there, and goes on reading what is on screen", async () => {
    const { navigation } = await open();
    testPlatform.appState.set("background");
    seeAll();
    // Message 1 is not in the history, which holds just 500 here. The failed jump must also end,
    // or it would go on holding back the reading.
    act(() => navigation.setParams({ focusMessage: { ...annas(1), sentAt: 1 } }));
    await waitFor(() => expect(testPlatform.alerts.shown).toMatchObject([{ title: "Сообщение не найдено" }]));
    testPlatform.appState.set("active");
    expect(readMarks()).toEqual([["chat", 500]]);
  });

  it("does not let an overtaken jump end the one that runs", async () => {
    const [first, second] = [later<void>(), later<void>()];
    scrollToMessage.mockReturnValueOnce(first.promise).mockReturnValueOnce(second.promise);
    const { navigation } = await open({ focusMessage: { ...annas(500), sentAt: 500 } });
    await waitFor(() => expect(scrollToMessage).toHaveBeenCalledTimes(1));
    // The same message in a new object counts as a new request, so a second jump starts while the
    // first is still open.
    act(() => navigation.setParams({ focusMessage: { ...annas(500), sentAt: 500 } }));
    await waitFor(() => expect(scrollToMessage).toHaveBeenCalledTimes(2));
    seeAll();

    // The first jump has been replaced, so its end must not release the reading. Just the end of
    // the second one does.
    await act(async () => first.resolve());
    expect(readMarks()).toEqual([]);
    await act(async () => second.resolve());
    expect(readMarks()).toEqual([["chat", 500]]);
  });
});

describe("the share picker", () => {
  // `attachments` is a promise because files may still be on their way, while `fileCount` is known
  // at once.
  function openPicker(attachments: Promise<PendingAttachment[]> = Promise.resolve([]), fileCount = 0) {
    useShareDraftStore.getState().set({ text: "look at this", fileCount, attachments });
    return renderScreen(SharePickerScreen, {
      name: "SharePicker",
      over: ["Main"],
      routes: { ChatThread: ChatThreadScreen },
    });
  }

  it("hands the share to the chosen chat, which takes the picker's place", async () => {
    const { stack } = openPicker();
    // The picker shows the last message of a chat, so "text 500" leads to the one with anna.
    await act(async () => fireEvent.click(await screen.findByText("text 500")));
    expect(stack()).toEqual(["Main", "ChatThread"]);
    expect(typed()).toBe("look at this");
  });

  it("shows the chat that a file is still being copied, so that the text does not go without it", async () => {
    const files = later<PendingAttachment[]>();
    // One file is announced but its promise is open, so the chat has to show a place for it before
    // the file itself is there.
    openPicker(files.promise, 1);
    await act(async () => fireEvent.click(await screen.findByText("text 500")));
    expect(screen.getByTestId("pending-attachments")).toBeDefined();
    // The copying ends without a file, so the place that was kept for it must go.
    await act(async () => files.resolve([]));
    expect(screen.queryByTestId("pending-attachments")).toBeNull();
  });

  // The draft is either given up by going back or claimed by someone else. Both leave the store
  // without a draft, and the picker must not stay on the stack.
  it.each([
    ["drops the share when it is left", () => testPlatform.back()],
    ["closes when the share is taken elsewhere", () => useShareDraftStore.getState().claim()],
  ])("%s", async (_, happen) => {
    const { stack } = openPicker();
    await act(async () => happen());
    await waitFor(() => expect(useShareDraftStore.getState().draft).toBeNull());
    expect(stack()).toEqual(["Main"]);
  });
});
