/*
 * Runs the contact sheet through one full story: closed, opened, searched, picked from, closed and
 * opened again. The phone book is mocked, while the user directory and the contacts are the real
 * stores filled with one person. That person and the phone book entry share the name Boris, so one
 * search has to find both.
 */
import { act, fireEvent, screen } from "@testing-library/react";
import { useState } from "react";
import { expect, it, vi } from "vitest";
import { renderScreen } from "../../../tests/support/renderScreen";
import { fullUser } from "../../../tests/support/scriptedPhone";
import { useUserDirectoryStore } from "../../chatdata/directory/userDirectoryStore";
import { useContactsStore } from "../../chats/contacts/contactsStore";
import { listPhoneBookContacts } from "../../chats/phoneBook/names";
import { ContactPickSheet } from "./ContactPickSheet";

// Vitest hoists this above the imports, so the sheet gets the mocked module too.
vi.mock("../../chats/phoneBook/names");

const shows = (text: string) => screen.queryByText(text) !== null;
const type = (value: string) => fireEvent.change(screen.getByRole("textbox"), { target: { value } });

it("searches both sources, reads the book once, and opens again without the search", async () => {
  vi.mocked(listPhoneBookContacts).mockResolvedValue([{ name: "Boris's тётя", phones: ["1", "2"] }]);
  useUserDirectoryStore.getState().rememberUsers([fullUser("boris").user]);
  useContactsStore.setState({ contacts: [{ userId: "boris", date: "", phoneNumber: "+71" }] });
  const onPick = vi.fn();
  let setShown: (visible: boolean) => void;
  renderScreen(() => {
    const [visible, setVisible] = useState(false);
    setShown = setVisible;
    return <ContactPickSheet visible={visible} onClose={vi.fn()} onPick={onPick} />;
  });
  // The async `act` also lets the promise of the phone book settle, so its rows are there when the
  // next line looks for them.
  const show = (visible: boolean) => act(async () => setShown(visible));
  // Mounting the hidden sheet must not touch the phone book yet.
  expect(listPhoneBookContacts).not.toHaveBeenCalled();

  await show(true);
  // Spaces and capitals check that the query is trimmed and folded before it is compared.
  type(" BORIS ");
  for (const name of ["boris", "Boris's тётя"]) fireEvent.click(screen.getByText(name));
  expect(onPick.mock.calls.flat()).toEqual([
    { displayName: "boris", phones: ["+71"], userId: "boris", userName: "boris" },
    { displayName: "Boris's тётя", phones: ["1", "2"] },
  ]);

  // In order: the contacts section, the phone book section, the empty state.
  const parts = () => ["Контакты Zuna", "Телефонная книга", "Никого не нашлось"].map(shows);
  // Finds "тётя" although both the case and the letter ё differ.
  type("ТЕТЯ");
  expect(parts()).toEqual([false, true, false]);
  type("nobody");
  expect(parts()).toEqual([false, false, true]);

  await show(false);
  await show(true);
  // Both sections are back because the query is gone, and the book is still listed after a single
  // read.
  expect(parts()).toEqual([true, true, false]);
  expect(listPhoneBookContacts).toHaveBeenCalledOnce();
});
