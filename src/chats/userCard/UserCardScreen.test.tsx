/*
 * Renders the whole card screen against mocked user and relation calls and checks which buttons
 * and texts it offers. The signed-in user is anna, so a card for another id is a stranger's and a
 * card for hers is her own. The helpers set up the relation, the chat and the screen in that
 * order, because the screen asks for its data as soon as it is shown. Stores outlive a test, so
 * what one test puts there can reach the next unless it is cleared.
 */
import { act, fireEvent, screen } from "@testing-library/react";
import { afterEach, describe, expect, it, vi } from "vitest";
import { renderScreen } from "../../../tests/support/renderScreen";
import { fullUser, later } from "../../../tests/support/scriptedPhone";
import { useChatStore } from "../../chatdata/chatData";
import { draftMeta } from "../../chatdata/conversations/draftConversation";
import { usersApi } from "../../chatdata/directory/usersApi";
import { announceConnection } from "../../foundation/onReturn";
import { testPlatform } from "../../platform/testing";
import { useAuthStore } from "../../session/account/authStore";
import { authUserFromFull } from "../../session/account/authUser";
import type { RelationType } from "../../wire/contacts";
import type { UserCard } from "../../wire/records";
import { chatActions } from "../actions/chatActions";
import { MUTE_FOREVER_MS } from "../actions/mute";
import { peerRelationApi } from "../actions/relation/peerRelationApi";
import { useContactsStore } from "../contacts/contactsStore";
import { UserCardScreen } from "./UserCardScreen";

/**
 * Gives the names in document order, so toEqual checks the order of the buttons too. The query
 * returns an empty list where getAllByRole would throw.
 */
const buttons = () =>
  screen.queryAllByRole("button").map((button) => button.getAttribute("aria-label") ?? button.textContent);
/**
 * The async act lets promises started by the click settle before the test goes on. The lookup
 * throws unless exactly one button matches.
 */
const press = (name: string | RegExp) =>
  act(async () => fireEvent.click(screen.getByRole("button", { name })));

/**
 * One flag sets both writing and calling, and by default it is true for a contact only. Calling
 * this again during a test changes what the next request is told.
 */
function setRelation(type: RelationType, canMessage = type === "contactRelationContact") {
  const data = { type: "contacts.relation", relation: { type }, canMessage, canCall: canMessage } as const;
  return vi.spyOn(peerRelationApi, "getRelation").mockResolvedValue({ data });
}

/**
 * ChatThread is registered as an empty route so that the screen has somewhere to navigate to.
 */
function show(userId: string, card: Partial<UserCard> = {}) {
  useAuthStore.setState({ user: authUserFromFull(fullUser("anna"), null) });
  vi.spyOn(usersApi, "getUsers").mockResolvedValue([{ ...fullUser(userId).user, ...card }]);
  return act(async () =>
    renderScreen(UserCardScreen, { name: "UserCard", params: { userId }, routes: { ChatThread: null } }),
  );
}

/**
 * Also stands in for the result of muting, since the test that mutes mocks the command and the
 * store would not change by itself.
 */
function setChatWithBoris(muteUntil?: number) {
  act(() => useChatStore.setState({ conversations: { chat: { ...draftMeta("chat", "boris"), muteUntil } } }));
}

// Restoring the mocks does not touch the stores, so the conversations are emptied by hand; a
// leftover chat would add its rows to the next card.
afterEach(() => {
  vi.restoreAllMocks();
  testPlatform.reset();
  act(() => useChatStore.setState({ conversations: {} }));
});

describe("a user's card", () => {
  // The blocked row allows writing on purpose: the block must win over canMessage, leaving only
  // the way to unblock.
  it.each([
    ["contactRelationNone", false, ["Отправить приглашение", "Заблокировать"]],
    ["contactRelationRequestSent", false, ["Заблокировать"]],
    ["contactRelationRequestReceived", false, ["Принять заявку", "Заблокировать"]],
    ["contactRelationContact", true, ["Написать", "Звонок", "Видеозвонок", "Заблокировать"]],
    ["contactRelationBlocked", true, ["Разблокировать"]],
  ] as const)("offers for %s, writing allowed: %s, %j", async (type, canMessage, expected) => {
    setRelation(type, canMessage);
    await show("boris");
    expect(buttons()).toEqual([...expected, "Пожаловаться"]);
  });

  it("offers nothing on the user's own, and does not ask for a relation", async () => {
    // A contact's relation is ready to be returned, so an empty list of buttons shows that the
    // user's own card comes first.
    const getRelation = setRelation("contactRelationContact");
    await show("anna", { about: "Пишу редко" });
    screen.getByText("Пишу редко");
    expect(buttons()).toEqual([]);
    expect(getRelation).not.toHaveBeenCalled();
  });

  it("says of a deleted account only that", async () => {
    setRelation("contactRelationContact");
    // With a chat present, its media and settings would show up in the text if a deleted account
    // were still given the full card.
    setChatWithBoris();
    const { container } = await show("boris", { isDeleted: true });
    expect(container.textContent).toBe("Пользователь удалён");
  });

  it("stays a spinner until the card could be read", async () => {
    vi.spyOn(console, "warn").mockImplementation(() => undefined);
    setRelation("contactRelationContact");
    // Signs in by hand instead of through show, which would make getUsers succeed.
    useAuthStore.setState({ user: authUserFromFull(fullUser("anna"), null) });
    const getUsers = vi.spyOn(usersApi, "getUsers").mockRejectedValue(new Error("offline"));
    // Uses an id that no other test here loads. The directory store is not cleared between tests,
    // and an entry left for boris would end the spinner at once.
    await act(async () => renderScreen(UserCardScreen, { name: "UserCard", params: { userId: "gleb" } }));
    expect(buttons()).toEqual([]);

    getUsers.mockResolvedValue([fullUser("gleb").user]);
    // The answer is good by now, but it is the returning connection that makes the profile ask
    // again.
    await act(async () => announceConnection());
    expect(buttons()).toContain("Написать");
  });

  it("follows a request that is accepted elsewhere", async () => {
    setRelation("contactRelationRequestSent");
    await show("boris");
    setRelation("contactRelationContact");
    // The new answer alone changes nothing on the screen; the change in the contacts store makes
    // it read the relation again.
    await act(async () => useContactsStore.setState({ outgoing: [] }));
    screen.getByText("У вас в контактах");
  });

  it("asks before it blocks, and goes back with an alert when that fails", async () => {
    setRelation("contactRelationContact");
    // Keeps the block request open, so that the buttons can be checked before the server has
    // answered.
    const refusal = later<Promise<void>>();
    vi.spyOn(peerRelationApi, "block").mockImplementation(async () => await refusal.promise);
    await show("boris");

    await press("Заблокировать");
    // The alert's button has the same name as the row; this press is the one that confirms.
    testPlatform.alerts.press("Заблокировать");
    expect(buttons()).toEqual(["Разблокировать", "Пожаловаться"]);

    // Resolving with a rejected promise makes the pending request fail, and the buttons must
    // return to those of a contact.
    await act(async () => refusal.resolve(Promise.reject(new Error("offline"))));
    expect(buttons()).toEqual(["Написать", "Звонок", "Видеозвонок", "Заблокировать", "Пожаловаться"]);
    expect(testPlatform.alerts.shown).toMatchObject([{ title: "Ошибка" }]);
  });

  it("mutes the chat through the sheet, unmutes it without, and opens its search", async () => {
    const setMute = vi.spyOn(chatActions, "setMute").mockResolvedValue();
    setRelation("contactRelationContact");
    setChatWithBoris();
    const { route } = await show("boris");

    await press("Без звука");
    await press("Навсегда");
    setChatWithBoris(MUTE_FOREVER_MS);
    // A pattern is needed because the row's name also holds its other texts. This press opens no
    // sheet: null is sent directly.
    await press(/Без звука навсегда/);
    expect(setMute.mock.calls).toEqual([
      ["chat", "forever"],
      ["chat", null],
    ]);

    await press("Поиск по чату");
    expect(route().params).toEqual({ conversationId: "chat", title: "boris", startSearch: true });
  });
});
