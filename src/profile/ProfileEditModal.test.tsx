import { fireEvent, screen } from "@testing-library/react";
import { beforeEach, expect, it, vi } from "vitest";
import { renderThemed } from "../../tests/support/renderThemed";
import { settle } from "../../tests/support/shellState";
import { SafeAreaProvider } from "../platform/safeArea";
import { testPlatform } from "../platform/testing";
import { accountApi } from "./accountApi";
import { ProfileEditModal } from "./ProfileEditModal";

let events: unknown[];

const form = (displayName = "Anna", about: string | null = "Tea") => (
  <SafeAreaProvider>
    <ProfileEditModal
      visible
      displayName={displayName}
      userName="anna_1"
      about={about}
      onSaved={() => events.push("saved")}
      onClose={() => {}}
    />
  </SafeAreaProvider>
);

async function save(typed: Record<string, string>): Promise<void> {
  for (const [label, value] of Object.entries(typed))
    fireEvent.change(screen.getByLabelText(label), { target: { value } });
  await settle(() => fireEvent.click(screen.getByText("Сохранить")));
}

beforeEach(() => {
  testPlatform.reset();
  events = [];
  vi.spyOn(accountApi, "updateProfile").mockImplementation(async (fields) => void events.push(fields));
  vi.spyOn(accountApi, "updateUsername").mockImplementation(async (userName) => void events.push(userName));
});

it.each([
  [{ Имя: " Anna ", "Имя пользователя": "" }, ["saved"]],
  [{ "О себе": "" }, [{ about: "" }, "saved"]],
  [{ Имя: " Anya", "Имя пользователя": "anya_2 " }, [{ displayName: "Anya" }, "anya_2", "saved"]],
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
  expect(events).toEqual([{ displayName: "Anya" }]);
  expect(testPlatform.alerts.shown).toMatchObject([{ message: "Не удалось сохранить профиль" }]);
  expect(screen.queryByDisplayValue("anya_2")).not.toBeNull();
});

it("keeps what was typed before the profile had loaded", () => {
  const { rerender } = renderThemed(form("Anna", null));
  fireEvent.change(screen.getByLabelText("О себе"), { target: { value: "Coffee" } });
  rerender(form("Anya", "Tea"));
  expect(["Coffee", "Anya"].filter((text) => screen.queryByDisplayValue(text) === null)).toEqual([]);
});
