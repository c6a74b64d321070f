/*
 * Tests the profile form through its visible fields, with both account calls replaced by spies.
 * Spies and callbacks write into one shared list, so a single comparison checks what was sent,
 * what was reported and in which order. Rerendering with other props plays the part of the
 * server's answer or of the form being closed and opened again.
 */
import { fireEvent, screen } from "@testing-library/react";
import { beforeEach, expect, it, vi } from "vitest";
import { renderThemed } from "../../tests/support/renderThemed";
import { later } from "../../tests/support/scriptedPhone";
import { settle } from "../../tests/support/shellState";
import { SafeAreaProvider } from "../platform/safeArea";
import { testPlatform } from "../platform/testing";
import { accountApi } from "./accountApi";
import { ProfileEditModal } from "./ProfileEditModal";

let events: unknown[];

const form = (displayName = "Anna", about: string | null = "Tea", visible = true) => (
  <SafeAreaProvider>
    <ProfileEditModal
      visible={visible}
      displayName={displayName}
      userName="anna_1"
      about={about}
      onSaved={() => events.push("saved")}
      onClose={() => events.push("closed")}
    />
  </SafeAreaProvider>
);

async function save(typed: Record<string, string>): Promise<void> {
  for (const [label, value] of Object.entries(typed))
    fireEvent.change(screen.getByLabelText(label), { target: { value } });
  await settle(() => fireEvent.click(screen.getByText("Сохранить")));
}

// Setting the implementations anew also replaces a lasting rejection that an earlier test gave a
// spy.
beforeEach(() => {
  testPlatform.reset();
  events = [];
  vi.spyOn(accountApi, "updateProfile").mockImplementation(async (fields) => void events.push(fields));
  vi.spyOn(accountApi, "updateUsername").mockImplementation(async (userName) => void events.push(userName));
});

// Values are trimmed and only changed ones are sent, the profile before the user name. An emptied
// user name is not sent, an emptied about text is. A blank display name stops the whole save, even
// with another field changed.
it.each([
  [{ Имя: " Anna ", "Имя пользователя": "" }, ["closed", "saved"]],
  [{ "О себе": "" }, [{ about: "" }, "closed", "saved"]],
  [{ Имя: " Anya", "Имя пользователя": "anya_2 " }, [{ displayName: "Anya" }, "anya_2", "closed", "saved"]],
  [{ Имя: "  ", "О себе": "Coffee" }, []],
])("after typing %j, does %j", async (typed, expected) => {
  renderThemed(form());
  await save(typed);
  expect(events).toEqual(expected);
});

it("keeps a refused user name in its field when the saved name comes back from the server", async () => {
  vi.mocked(accountApi.updateUsername).mockRejectedValue(new Error("offline"));
  const { rerender } = renderThemed(form());
  await save({ Имя: "Anya", "Имя пользователя": "anya_2" });
  rerender(form("Anya"));
  // The rejecting mock records nothing, so the user name is missing here. "saved" without "closed"
  // means that the stored half is reported while the form stays open.
  expect(events).toEqual([{ displayName: "Anya" }, "saved"]);
  expect(testPlatform.alerts.shown).toMatchObject([{ message: "Не удалось сохранить профиль" }]);
  expect(screen.queryByDisplayValue("anya_2")).not.toBeNull();
});

it("takes back what a save that failed half way has left on the server", async () => {
  vi.mocked(accountApi.updateUsername).mockRejectedValueOnce(new Error("taken"));
  renderThemed(form());
  await save({ "О себе": "Coffee", "Имя пользователя": "boris" });
  // The props still hold these original values, so a comparison with them alone would find nothing
  // to send. The user name is sent too, although its first call failed.
  await save({ "О себе": "Tea", "Имя пользователя": "anna_1" });
  expect(events).toEqual([{ about: "Coffee" }, "saved", { about: "Tea" }, "anna_1", "closed", "saved"]);
});

it("leaves a form that was opened again to its own save", async () => {
  const answer = later<void>();
  // The answer is held back until the form has been hidden, shown again and typed into. This mock
  // records no fields either.
  vi.mocked(accountApi.updateProfile).mockReturnValueOnce(answer.promise);
  const { rerender } = renderThemed(form());
  await save({ Имя: "Anya" });
  rerender(form("Anna", "Tea", false));
  rerender(form());
  fireEvent.change(screen.getByLabelText("О себе"), { target: { value: "Coffee" } });
  await settle(() => answer.resolve());
  // The late answer still reports the save, but neither closes the reopened form nor clears its
  // text.
  expect(events).toEqual(["saved"]);
  expect(screen.queryByDisplayValue("Coffee")).not.toBeNull();
});

it("keeps what was typed before the profile had loaded", () => {
  const { rerender } = renderThemed(form("Anna", null));
  fireEvent.change(screen.getByLabelText("О себе"), { target: { value: "Coffee" } });
  rerender(form("Anya", "Tea"));
  // The edited field keeps its text, while the untouched name follows the new props. Filtering for
  // absent texts makes a failure name the one that is missing.
  expect(["Coffee", "Anya"].filter((text) => screen.queryByDisplayValue(text) === null)).toEqual([]);
});
