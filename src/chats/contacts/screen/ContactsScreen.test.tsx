/*
 * Renders the whole contacts screen against real stores filled by hand, with the phone book upload
 * and the outgoing call mocked. Each test seeds the lists through `show`, acts through roles and
 * visible text, and reads the result back as the handles on screen in document order. The cases
 * cover loading, the pinned request with its tab, the search that replaces the banners, and names
 * taken from the phone book.
 */
import { act, fireEvent, screen } from "@testing-library/react";
import { beforeEach, describe, expect, it, vi } from "vitest";
import { renderScreen } from "../../../../tests/support/renderScreen";
import { fullUser } from "../../../../tests/support/scriptedPhone";
import { startOutgoingCall } from "../../../calls/oneToOne/startOutgoingCall";
import { usePresenceStore } from "../../../chatdata/directory/presenceStore";
import { useUserDirectoryStore } from "../../../chatdata/directory/userDirectoryStore";
import { testPlatform } from "../../../platform/testing";
import { useTabBarStore } from "../../../uikit/tabBarStore";
import { usePhoneBookStore } from "../../phoneBook/phoneBookStore";
import { syncPhoneBookIfDue } from "../../phoneBook/sync";
import { type ContactsState, useContactsStore } from "../contactsStore";
import { ContactsScreen } from "./ContactsScreen";

const entries = (...ids: string[]) => ids.map((userId) => ({ userId, date: "" }));
const press = (name: string | RegExp) => fireEvent.click(screen.getByRole("button", { name }));
const handles = () => screen.queryAllByText(/@\w+$/).map((line) => line.textContent?.replace(/.*@/, ""));
// Vitest hoists these mocks above the imports. "failed" is not "skipped", so the catch-up still
// goes on to read the lists again.
vi.mock("../../phoneBook/sync", () => ({ syncPhoneBookIfDue: vi.fn(async () => "failed") }));
vi.mock("../../../calls/oneToOne/startOutgoingCall", () => ({ startOutgoingCall: vi.fn() }));

/**
 * Starts from the initial state so that nothing set by an earlier test remains; the given fields
 * are spread last and win.
 */
function show(state: Partial<ContactsState>) {
  useContactsStore.setState({
    ...useContactsStore.getInitialState(),
    hydrated: true,
    everLoaded: true,
    ...state,
  });
  return renderScreen(ContactsScreen, { routes: { ChatThread: null } });
}

beforeEach(() => {
  usePhoneBookStore.setState({ syncEnabled: false });
  useUserDirectoryStore.getState().rememberUsers(["boris", "vera", "gleb"].map((id) => fullUser(id).user));
  // A fresh mock for each test keeps the call counts apart.
  usePresenceStore.setState({ refresh: vi.fn() });
});

describe("the contacts screen", () => {
  it.each([
    ["before the snapshot is read", { hydrated: false }, true],
    ["until the very first read succeeds", { everLoaded: false, refresh: vi.fn() }, true],
    ["while known lists are read again", { refreshing: true }, false],
  ])("is a spinner %s: %s", (_, state, isSpinner) => {
    show(state);
    // The lists are empty here, so a loaded screen would show this text, and its absence stands
    // for the spinner.
    expect(screen.queryByText("Пока нет контактов") === null).toBe(isSpinner);
  });

  it("pins the first request, and returns to the contacts when the last one has gone", () => {
    show({ contacts: entries("boris"), incoming: entries("vera", "gleb") });
    // The banner stands above the list, so the pinned request comes first.
    expect(handles()).toEqual(["vera", "boris"]);
    expect(usePresenceStore.getState().refresh).toHaveBeenCalledExactlyOnceWith(["boris"]);

    // Two requests, one of them pinned, leave 1 to announce.
    press("Ещё 1 ›");
    expect(handles()).toEqual(["vera", "gleb"]);

    // The chosen tab is still "incoming", but its list is now empty, so the screen falls back to
    // the contacts.
    act(() => useContactsStore.setState({ incoming: [] }));
    expect(handles()).toEqual(["boris"]);
    expect(screen.queryByText("Все")).toBeNull();
  });

  it("trades the banners and the tab bar for a search when it is scrolled, until the user leaves", async () => {
    show({ contacts: entries("boris", "gleb"), incoming: entries("vera") });
    // 9 is just past the offset of 8 up to which a list does not count as scrolled.
    fireEvent.scroll(screen.getByTestId("contactList"), { target: { scrollTop: 9 } });
    const field = await screen.findByRole("textbox");
    expect(handles()).toEqual(["boris", "gleb"]);
    expect(useTabBarStore.getState().hiddenBy).toEqual(["contactsSearch"]);

    fireEvent.change(field, { target: { value: "nobody" } });
    screen.getByText("Ничего не найдено");
    // The space is trimmed, and the match ignores case and accepts the leading @.
    fireEvent.change(field, { target: { value: " @GL" } });
    expect(handles()).toEqual(["gleb"]);

    press(/@gleb/);
    expect(useTabBarStore.getState().hiddenBy).toEqual([]);
  });

  it("names and calls a contact as the phone book does, and reads the lists after any upload", async () => {
    const refresh = vi.fn();
    // The mock is shared by the whole file and was already called by the renders above.
    vi.mocked(syncPhoneBookIfDue).mockClear();
    usePhoneBookStore.setState({ syncEnabled: true });
    testPlatform.permissions.set("READ_CONTACTS", "granted");
    testPlatform.phoneBook.set([
      { givenName: "Папа", familyName: "", displayName: "", phoneNumbers: ["+7 900 111-22-33"] },
    ]);
    show({ contacts: [{ userId: "boris", date: "", phoneNumber: "+79001112233" }], refresh });

    await screen.findByText("Папа");
    press("Видеозвонок Папа");

    // The final `true` asks for video.
    expect(startOutgoingCall).toHaveBeenCalledExactlyOnceWith("boris", "Папа", true);
    expect(syncPhoneBookIfDue).toHaveBeenCalledOnce();
    // The refresh starts only after the awaited upload has settled, hence the wait.
    await vi.waitFor(() => expect(refresh).toHaveBeenCalledOnce());
  });
});
