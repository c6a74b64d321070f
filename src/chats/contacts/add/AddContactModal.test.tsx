/*
 * Tests the search in the window for adding a contact, from typed text to rows, notices and
 * invitations. Searches hang until a test answers or fails them by their text, so answers can
 * arrive late or out of order. What the user would see is judged by the handles, the progress
 * indicator and the notice that nobody was found.
 */
import { act, fireEvent, screen } from "@testing-library/react";
import { afterEach, describe, expect, it, vi } from "vitest";
import { renderScreen } from "../../../../tests/support/renderScreen";
import { fullUser } from "../../../../tests/support/scriptedPhone";
import { announceConnection } from "../../../foundation/onReturn";
import { testPlatform } from "../../../platform/testing";
import { contactActions } from "../../actions/contactActions";
import { contactsApi } from "../contactsApi";
import { useContactsStore } from "../contactsStore";
import { AddContactModal } from "./AddContactModal";

type SearchAnswer = Awaited<ReturnType<typeof contactsApi.search>>;

// Spies and recorded alerts would otherwise carry over into the next test.
afterEach(() => {
  vi.restoreAllMocks();
  testPlatform.reset();
});

function setUp() {
  // Keyed by the text. A repeated search for the same text takes the place of the earlier one, so
  // `answer` then settles the new request.
  const searches = new Map<string, { resolve(answer: SearchAnswer): void; reject(error: Error): void }>();
  vi.spyOn(console, "warn").mockImplementation(() => undefined);
  vi.spyOn(contactsApi, "search").mockImplementation(
    (query) => new Promise((resolve, reject) => searches.set(query, { resolve, reject })),
  );
  renderScreen(() => <AddContactModal visible onClose={() => undefined} />);
  return {
    searches,
    type: (value: string) => fireEvent.change(screen.getByRole("textbox"), { target: { value } }),
    answer: (query: string, ...ids: string[]) =>
      act(async () =>
        searches.get(query)?.resolve({ data: { users: ids.map((id) => fullUser(id).user) } } as SearchAnswer),
      ),
    fail: (query: string) => act(async () => searches.get(query)?.reject(new Error("offline"))),
  };
}

/**
 * Relies on the handles being the only texts that begin with "@".
 */
const found = () => screen.queryAllByText(/^@/).map((handle) => handle.textContent);
const isSearching = () => screen.queryByRole("progressbar") !== null;

describe("finding somebody by user name", () => {
  it("heeds only the search for the latest text", async () => {
    const { type, answer, fail } = setUp();
    // Four searches are now open, and only the one for "boris_" still matters.
    for (const text of ["bor", "bori", "boris", "boris_"]) type(text);

    await answer("bor", "borya");
    // The answer for "bor" brings neither a row nor an end to the spinner, because the latest
    // search is still open.
    expect([found(), isSearching()]).toEqual([[], true]);

    await answer("boris_", "boris_k");
    await answer("bori", "borislav");
    // Once the latest answer is shown, an older one does not replace it, and an older failure does
    // not bring the spinner back.
    await fail("boris");
    expect([found(), isSearching()]).toEqual([["@boris_k"], false]);
  });

  it.each([
    ["the text has become too short", (type: (text: string) => void) => type("bo")],
    ["the window was closed", () => fireEvent.click(screen.getByRole("button", { name: "Закрыть" }))],
  ])("drops the answer when %s", async (_, interrupt) => {
    const { type, answer } = setUp();
    type("bor");
    interrupt(type);
    // The spinner stops with the interruption itself, before the dropped search has been answered.
    expect(isSearching()).toBe(false);
    await answer("bor", "boris");
    expect(found()).toEqual([]);
  });

  it("says that nobody was found only for a text that looks long enough", () => {
    const { type, searches } = setUp();
    type("bo");
    expect(screen.queryByText("Никого не найдено")).toBeNull();
    // Four characters with the spaces but two without them: long enough to the eye, so the notice
    // appears, yet no search is sent.
    type("  bo");
    screen.getByText("Никого не найдено");
    expect(searches.size).toBe(0);
  });

  it("does not take a failed search for one that found nobody, and searches again", async () => {
    const { type, answer, fail } = setUp();
    type("bor");
    await fail("bor");
    // After a failure the window still counts as searching, since another attempt is due.
    expect([screen.queryByText("Никого не найдено"), isSearching()]).toEqual([null, true]);
    await act(async () => announceConnection());
    // Settles the second request for "bor", made when the connection came back; the first has
    // already failed.
    await answer("bor", "boris");
    expect([found(), isSearching()]).toEqual([["@boris"], false]);
  });

  it("does not say that nobody was found once all who were found are invited", async () => {
    const { type, answer } = setUp();
    vi.spyOn(contactActions, "invite").mockResolvedValue();
    type("bor");
    await answer("bor", "boris");
    await act(async () => fireEvent.click(screen.getByRole("button", { name: "Добавить" })));
    // The invited person's row leaves and the results are empty, but the search did find somebody,
    // so the notice must stay away.
    expect(found()).toEqual([]);
    expect(screen.queryByText("Никого не найдено")).toBeNull();
  });

  it("reads the lists again when the person turns out to be a contact, and keeps the row", async () => {
    const { type, answer } = setUp();
    const refresh = vi.spyOn(useContactsStore.getState(), "refresh").mockResolvedValue();
    // Only the request is replaced here and not `contactActions.invite`, so the real action meets
    // the refusal and asks the store for fresh lists.
    vi.spyOn(contactsApi, "addContact").mockRejectedValue({
      isAxiosError: true,
      response: { status: 400, data: { error: "CONTACT_ALREADY_EXISTS" } },
    });
    type("bor");
    await answer("bor", "boris");

    await act(async () => fireEvent.click(screen.getByRole("button", { name: "Добавить" })));

    expect(refresh).toHaveBeenCalledOnce();
    expect(testPlatform.alerts.shown).toMatchObject([{ title: "Ошибка" }]);
    // Unlike after a successful invitation, the row remains.
    expect(found()).toEqual(["@boris"]);
  });
});
