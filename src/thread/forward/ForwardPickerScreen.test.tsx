/*
 * Checks what the forwarding screen does when things change between choosing a chat and pressing
 * the button. Every case starts with the same picker, one message and one chosen chat, then lets
 * something happen to the message, the database or the chat. The alert, the route or the button's
 * state tells the outcome.
 */
import { act, fireEvent, screen } from "@testing-library/react";
import { beforeEach, expect, it, vi } from "vitest";
import { annas, chats, storeHistory, withFreshHistory } from "../../../tests/support/chatHistory";
import { renderScreen } from "../../../tests/support/renderScreen";
import { chatDbLazy } from "../../chatdata/db/handle";
import { testPlatform } from "../../platform/testing";
import { ForwardPickerScreen } from "./ForwardPickerScreen";

/**
 * The asynchronous act also lets the promises that the press has started settle before the test
 * goes on.
 */
const click = (element: HTMLElement) => act(async () => fireEvent.click(element));

beforeEach(testPlatform.reset);
withFreshHistory();

/** The picker for Anna's first message, with the chat with Boris chosen. */
async function choose() {
  await storeHistory(1);
  await chats().ensureDirectConversation("other", "boris");
  const view = renderScreen(ForwardPickerScreen, {
    name: "ForwardPicker",
    params: { sourceConversationId: "chat", addresses: [annas(1)] },
    over: ["Main"],
  });
  // The query throws if there are several rows, so the picker must list exactly one chat here.
  await click(screen.getByTestId("chatRow"));
  return view;
}

it.each([
  [
    "tells of a message that has been deleted meanwhile, and closes",
    () => chats().applyDelete({ conversationId: "chat", senderId: "anna", targetMsgId: "m1" }),
    "Сообщение не найдено",
    "Main",
  ],
  [
    "tells that a message could not be read, and keeps what was chosen",
    () => vi.spyOn(chatDbLazy, "getMessageByAddress").mockRejectedValueOnce(new Error("I/O error")),
    "Не удалось выполнить действие",
    "ForwardPicker",
  ],
])("%s", async (_, happen, message, route) => {
  const view = await choose();
  // Happens after the choice and before the press, so the screen has to notice it while
  // forwarding.
  await act(async () => void (await happen()));
  await click(screen.getByRole("button", { name: "Переслать (1/1)" }));
  // The alert comes after asynchronous reads, so it is waited for; the route is looked at after
  // that.
  await vi.waitFor(() => expect(testPlatform.alerts.shown).toMatchObject([{ message }]));
  expect(view.route().name).toBe(route);
});

it("forwards nothing to a chat that has been deleted meanwhile", async () => {
  await choose();
  // With its one chat gone the selection is empty, so the title has lost its count as well.
  await act(() => chats().removeConversation("other"));
  expect(screen.getByRole("button", { name: "Переслать" })).toHaveProperty("disabled", true);
});
