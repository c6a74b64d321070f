/*
 * Draws contact bubbles against real contact, phone book and directory stores, and checks what
 * they offer, which name they pass on and how they bear an oversized card. The reader is always
 * "me", and the stores are filled anew before each test. Only the call and the reader's id are
 * mocked, so taps run through the real card commands.
 */
import { act, fireEvent, screen } from "@testing-library/react";
import { beforeEach, expect, it, vi } from "vitest";
import { aMessage } from "../../../tests/support/messages";
import { renderScreen } from "../../../tests/support/renderScreen";
import { fullUser } from "../../../tests/support/scriptedPhone";
import { startOutgoingCall } from "../../calls/oneToOne/startOutgoingCall";
import { useUserDirectoryStore } from "../../chatdata/directory/userDirectoryStore";
import { useContactsStore } from "../../chats/contacts/contactsStore";
import { usePhoneBookStore } from "../../chats/phoneBook/phoneBookStore";
import type { ContactCard } from "../../content/envelope/payloads";
import { getString } from "../../platform/clipboard";
import { testPlatform } from "../../platform/testing";
import { ContactBubble } from "./ContactBubble";

// With no factory given, the call becomes an empty mock that starts nothing and records its
// arguments.
vi.mock("../../calls/oneToOne/startOutgoingCall");
vi.mock("../../session/account/myUserId", () => ({ myUserId: () => "me", useMyUserId: () => "me" }));

/**
 * The async act also waits for promise callbacks that the tap sets off, such as the permission
 * request before a number is copied.
 */
const press = (name: string) => act(async () => void fireEvent.click(screen.getByRole("button", { name })));

function show(card: Partial<ContactCard>) {
  const message = aMessage("m", {
    kind: "contact",
    contact: { displayName: "Your bank", phones: [], ...card },
  });
  return renderScreen(() => <ContactBubble message={message} mine={false} firstOfRun lastOfRun />, {
    routes: { ChatThread: null },
  });
}

beforeEach(() => {
  const entry = (userId: string, phoneNumber?: string) => ({ userId, date: "", phoneNumber });
  useContactsStore.setState({
    contacts: [entry("saved", "+71"), entry("known"), entry("nameless")],
    outgoing: [entry("asked")],
  });
  // The book's key has no plus sign, although the contact's number is "+71".
  usePhoneBookStore.setState({ bookByPhone: { "71": "Mum" } });
  // "nameless" is left out on purpose: it is a contact that neither the phone book nor the
  // directory can name.
  useUserDirectoryStore.getState().rememberUsers(["saved", "known"].map((id) => fullUser(id).user));
});

it.each([
  [undefined, ["В контакты"]],
  ["me", []],
  ["known", ["Позвонить", "Написать"]],
  ["asked", []],
  ["__proto__", ["Отправить приглашение"]],
])("offers for the user %s: %j", (userId, actions) => {
  show({ userId });
  // Buttons come in document order, so their order is checked along with their labels.
  expect(screen.queryAllByRole("button").map(({ textContent }) => textContent)).toEqual(actions);
  expect(screen.queryByText("Приглашение отправлено") !== null).toBe(userId === "asked");
});

it.each([
  ["saved", "Mum"],
  ["known", "known"],
  ["nameless", "Your bank"],
])("lets the card of %s name a call and a chat only when nothing else does", async (userId, name) => {
  // "saved" is in both the phone book and the directory, and the phone book wins. The card shows
  // "Your bank" in each case, whatever name the call and the chat get.
  const { route } = show({ userId });
  screen.getByText("Your bank");
  await press("Позвонить");
  await press("Написать");
  expect(startOutgoingCall).toHaveBeenLastCalledWith(userId, name, false);
  expect(route().params).toMatchObject({ title: name });
});

it("draws little of a huge card, and copies its first number when the phone book is closed", async () => {
  testPlatform.permissions.set("READ_CONTACTS", "blocked");
  show({
    displayName: "x".repeat(1_000_000),
    phones: Array.from({ length: 1000 }, (_, index) => `+7${index}`),
  });
  // The name is cut to 200 characters, which leaves fewer than 100 for the number, the button and
  // the footer.
  expect(screen.getByTestId("contact-bubble").textContent.length).toBeLessThan(300);
  await press("В контакты");
  expect(await getString()).toBe("+70");
  expect(testPlatform.alerts.shown).toMatchObject([{ title: "Скопировано", message: "+70" }]);
});
