/*
 * Tests the group screens through what a user sees and presses, with the server side replaced by
 * spies on groupActions and chatApi. The stores are filled directly: Anna is signed in, three
 * contacts are known, and the card tests put one group "g" into the chat store. Navigation is
 * checked by the names left on the stack, and dialogs through the alerts that testPlatform
 * records. Expected texts are the Russian translations, so a changed wording breaks the lookups.
 */
import { act, fireEvent, screen } from "@testing-library/react";
import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import { renderScreen } from "../../../tests/support/renderScreen";
import { fullUser, later } from "../../../tests/support/scriptedPhone";
import { useChatStore } from "../../chatdata/chatData";
import { useUserDirectoryStore } from "../../chatdata/directory/userDirectoryStore";
import type { Member } from "../../chatdata/model/conversation";
import { chatApi } from "../../engine/chatApi";
import { StackActions } from "../../platform/navigation";
import { testPlatform } from "../../platform/testing";
import { useAuthStore } from "../../session/account/authStore";
import { authUserFromFull } from "../../session/account/authUser";
import { groupActions } from "../actions/groupActions";
import { useContactsStore } from "../contacts/contactsStore";
import { CreateGroupScreen } from "./CreateGroupScreen";
import { GroupInfoScreen } from "./info/GroupInfoScreen";
import { inviteTokenOf } from "./inviteToken";

// The group card refreshes its conversation on focus; here that call does nothing, so the card
// shows just what a test has put into the store. The rest of the module stays real.
vi.mock("../../engine/chatEngine", async (original) => ({
  ...(await original()),
  fetchConversation: async () => undefined,
}));

/**
 * Sixteen hex digits, the shortest run that inviteTokenOf accepts.
 */
const CODE = "0123456789abcdef";
const ANNA = authUserFromFull(fullUser("anna"), null);
const CONTACTS = ["boris", "vera", "gleb"];

const button = (name: string | RegExp) => screen.getByRole("button", { name });
/**
 * The async act lets the promises started by the click settle before the test looks at the screen.
 */
const press = (name: string | RegExp) => act(async () => fireEvent.click(button(name)));

beforeEach(() => {
  useAuthStore.setState({ user: ANNA });
  useContactsStore.setState({
    contacts: CONTACTS.map((userId) => ({ userId, date: "2026-01-01T00:00:00Z" })),
  });
  // Each contact's display name is the bare id, so "boris" on the screen means the contact, while
  // the group's member list says "Борис".
  useUserDirectoryStore
    .getState()
    .rememberUsers(CONTACTS.map((id) => ({ ...fullUser(id).user, displayName: id })));
});

// Real timers are restored here as well, in case a test fails in the middle of hold and leaves the
// fake clock running.
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
  testPlatform.reset();
});

describe("an invite code", () => {
  // The code is a run of 16 to 64 hex digits in either case. The longest run in the UUID has 12
  // digits, so it gives nothing; 15 digits before a slash are skipped and the search goes on; 70
  // digits are cut to the first 64.
  it.each([
    ["in a shared message", `Присоединяйтесь к группе в Zuna. Код приглашения: ${CODE}`, CODE],
    ["in capitals, the first of two", `${CODE.toUpperCase()} ${CODE}`, CODE.toUpperCase()],
    ["cut at 64 digits", "a".repeat(70), "a".repeat(64)],
    ["after a run that is too short", `${"f".repeat(15)}/${CODE}`, CODE],
    ["not in a UUID", "123e4567-e89b-42d3-a456-426614174000", undefined],
  ])("is found %s", (_, text, code) => {
    expect(inviteTokenOf(text)).toBe(code);
  });
});

describe("creating a group", () => {
  // Opens the screen above Main, types the title and presses the named buttons in order. Each
  // press is awaited, so the next one meets the updated screen. The names become patterns because
  // a button's accessible name may hold more than the given word.
  async function fillIn(title: string, ...presses: string[]) {
    const view = renderScreen(CreateGroupScreen, {
      name: "CreateGroup",
      over: ["Main"],
      routes: { ChatThread: null },
    });
    fireEvent.change(screen.getByLabelText("Название группы"), { target: { value: title } });
    for (const name of presses) await press(new RegExp(name));
    return view;
  }

  // Vera is pressed twice and so dropped, which leaves gleb and boris in the order they were
  // chosen. The first attempt fails and the second succeeds.
  it("retries under the same id, with the people in the order of choosing, and gives way to the thread", async () => {
    const create = vi.spyOn(groupActions, "create").mockRejectedValueOnce(new Error()).mockResolvedValue("g");
    const { stack, route } = await fillIn(" Поход ", "gleb", "vera", "boris", "vera", "Создать");
    expect(testPlatform.alerts.shown).toMatchObject([{ message: "Не удалось выполнить действие" }]);

    await press("Создать");
    // The id is taken from the first call and expected in both, which proves that the retry
    // repeats it. The title is expected without the spaces typed around it.
    const request = [create.mock.calls[0]?.[0], "Поход", ["gleb", "boris"]];
    expect(create.mock.calls).toEqual([request, request]);
    expect(stack()).toEqual(["Main", "ChatThread"]);
    expect(route().params).toEqual({ conversationId: "g", title: "Поход" });
  });

  // Four attempts all fail: with vera and boris, with boris alone, with both again, and with both
  // under a new title.
  it("asks for another group once the people or the title have changed, and for the first with the first choice", async () => {
    const create = vi.spyOn(groupActions, "create").mockRejectedValue(new Error());
    await fillIn("Поход", "vera", "boris", "Создать", "vera", "Создать", "vera", "Создать");
    fireEvent.change(screen.getByLabelText("Название группы"), { target: { value: "Ужин" } });
    await press("Создать");
    const [both, one, bothAgain, renamed] = create.mock.calls.map(([requestId]) => requestId);
    // Vera was put back after boris, so the order is now boris, vera; the id still has to be the
    // first one, as the same people are chosen.
    expect(bothAgain).toBe(both);
    expect(new Set([both, one, renamed]).size).toBe(3);
  });

  // The answer is held back until the screen has gone, so a replace made without a focus check
  // would act on Main.
  it("leaves the stack alone when the user has gone back before the answer", async () => {
    const answer = later<string>();
    vi.spyOn(groupActions, "create").mockReturnValue(answer.promise);
    const { stack, navigation } = await fillIn("Поход", "vera", "Создать");
    act(navigation.goBack);
    await act(async () => answer.resolve("g"));
    expect(stack()).toEqual(["Main"]);
  });

  // Each row has one obstacle only: the blank title comes with a restriction that ended in 2000,
  // and the good title with one that lasts until 2099.
  it.each([
    ["a blank title", "  ", "2000-01-01T00:00:00Z", false],
    ["a moderator's restriction", "Поход", "2099-01-01T00:00:00Z", true],
  ])("is refused with %s, also by the return key", async (_, title, until, isExplained) => {
    const create = vi.spyOn(groupActions, "create");
    useAuthStore.setState({ user: { ...ANNA, calmDowns: [{ kind: "chatCreate", until }] } });
    await fillIn(title, "vera", "Создать");
    // Enter reaches the submit handler without the button, so the disabled state alone would not
    // stop it.
    fireEvent.keyDown(screen.getByLabelText("Название группы"), { key: "Enter" });
    expect(create).not.toHaveBeenCalled();
    expect(screen.queryByText(/временно ограничено до/) !== null).toBe(isExplained);
  });
});

describe("a group's card", () => {
  // Puts a group of Anna, in the given role, and Boris, a plain member, into the store before
  // rendering, since the card closes itself when its group is absent.
  function show(role: Member["role"], closed?: true) {
    const members: Member[] = [
      { userId: ANNA.id, displayName: "Анна", role },
      { userId: "boris", displayName: "Борис", role: "member" },
    ];
    const history = { lastMessageAt: 1, lastMessagePreview: "", unreadCount: 0 };
    useChatStore.setState({ conversations: { g: { id: "g", type: "group", members, closed, ...history } } });
    return renderScreen(GroupInfoScreen, {
      name: "GroupInfo",
      params: { conversationId: "g" },
      over: ["Main", "ChatThread"],
    });
  }

  // Makes a long press. The clock is faked before the finger goes down, so that the press timer
  // starts on it, and made real again afterwards, so that later awaits work as usual.
  function hold(name: string) {
    vi.useFakeTimers();
    const row = screen.getByText(name);
    fireEvent.mouseDown(row);
    act(() => vi.advanceTimersByTime(1000));
    fireEvent.mouseUp(row);
    vi.useRealTimers();
  }

  // A closed group loses renaming and the member menu even for an admin, but can still be left and
  // deleted. For a plain member the long press opens no menu.
  it.each([
    ["admin", undefined, ["Переименовать", "Назначить админом", "Выйти из группы", "Удалить группу"]],
    ["admin", true, ["Выйти из группы", "Удалить группу"]],
    ["member", undefined, ["Выйти из группы"]],
  ] as const)("offers the role %s, closed: %s, %j", (role, closed, expected) => {
    show(role, closed);
    hold("Борис");
    // Listed in the same order as the expectations, because filter keeps this order and toEqual
    // compares it.
    const entries = ["Переименовать", "Назначить админом", "Выйти из группы", "Удалить группу"];
    expect(entries.filter((entry) => screen.queryByText(entry))).toEqual(expected);
  });

  it("adds only those who are not members, and keeps the choice after a refusal", async () => {
    const add = vi.spyOn(groupActions, "addMembers").mockRejectedValueOnce(new Error()).mockResolvedValue();
    // The same words stand on the card's row, in the sheet's title and on its button; the button
    // comes last in the document.
    const confirm = () =>
      act(async () => fireEvent.click(screen.getAllByText("Добавить участников").at(-1) ?? document));
    show("admin");
    await press("Добавить участников");
    expect(screen.queryByText("boris")).toBeNull();
    await press(/vera/);
    await confirm();
    // The second confirmation has no new choice before it: it works only if the refusal left the
    // sheet open with vera still chosen.
    await confirm();
    expect(add.mock.calls).toEqual(Array(2).fill(["g", [{ userId: "vera", name: "vera" }]]));
    expect(screen.queryByText("vera")).toBeNull();
  });

  // Both presses come before the answer, so the second one meets a request that is still running.
  it("asks for the invite code once for two quick presses, and keeps it when a reset fails", async () => {
    const answer = later<Awaited<ReturnType<typeof chatApi.exportInvite>>>();
    const exportInvite = vi.spyOn(chatApi, "exportInvite").mockReturnValue(answer.promise);
    vi.spyOn(chatApi, "resetInvite").mockRejectedValue(new Error());
    show("admin");
    await press("Ссылка-приглашение");
    await press("Ссылка-приглашение");
    await act(async () => answer.resolve({ data: { inviteToken: CODE }, status: 200, headers: {} }));
    expect(exportInvite).toHaveBeenCalledOnce();

    await press("Сбросить ссылку");
    // The first press only opens the confirmation; this one accepts it and so sends the reset that
    // is refused.
    await act(async () => testPlatform.alerts.press("Сбросить ссылку"));
    expect(testPlatform.alerts.shown).toMatchObject([{ title: "Ошибка" }]);
    expect(screen.getByTestId("inviteCode").textContent).toBe(CODE);
  });

  // With a thread above it the card has to wait: the stack stays whole while the group is already
  // gone, and the card closes only when going back uncovers it.
  it("closes when the group leaves the store, but never a chat above it in which the user may be writing", () => {
    const { stack, navigation } = show("member");
    act(() => navigation.dispatch(StackActions.push("ChatThread")));
    act(() => useChatStore.setState({ conversations: {} }));
    expect(stack()).toEqual(["Main", "ChatThread", "GroupInfo", "ChatThread"]);
    act(() => navigation.goBack());
    expect(stack()).toEqual(["Main", "ChatThread"]);
  });
});
