/*
 * Renders the buttons within a theme and finds them by role and accessible name, as a screen
 * reader would. It covers blocked presses, the cycle of theme modes and which chips appear in each
 * look.
 */
import { act, fireEvent, screen } from "@testing-library/react";
import { expect, it, vi } from "vitest";
import { renderThemed } from "../../../tests/support/renderThemed";
import { ProviderIconRow } from "./ProviderIconRow";
import { TabChips } from "./TabChips";
import { ThemeToggle } from "./ThemeToggle";
import { PrimaryButton } from "./textButtons";

it.each([
  [{}, 1],
  [{ loading: true }, 0],
  [{ disabled: true }, 0],
])("keeps its name with %o and takes %d presses", (props, presses) => {
  // Both buttons share this mock, so it is cleared before each click to count the presses of one
  // button alone.
  const onPress = vi.fn();
  const provider = { key: "vk", label: "VK ID", icon: null, background: "#0077FF", onPress, ...props };
  renderThemed(
    <>
      <PrimaryButton title="Войти" onPress={onPress} {...props} />
      <ProviderIconRow caption="Или" providers={[provider]} {...props} />
    </>,
  );
  for (const name of ["Войти", "Войти через VK ID"]) {
    onPress.mockClear();
    fireEvent.click(screen.getByRole("button", { name }));
    expect(onPress).toHaveBeenCalledTimes(presses);
  }
});

it("cycles the theme through all its modes", async () => {
  renderThemed(<ThemeToggle />);
  // The name is checked before each click, so the repeated first mode shows that the third click
  // closed the cycle.
  for (const mode of ["Системная", "Светлая", "Тёмная", "Системная"]) {
    const toggle = screen.getByRole("button", { name: `Тема: ${mode}` });
    await act(async () => fireEvent.click(toggle));
  }
});

const FOLDERS = [
  { key: "all", label: "Все", count: 3 },
  { key: "groups", label: "Группы", count: 0 },
];

// A plain chip's count is a text of its own, hence "Все3" without a space. The last case leaves
// one folder, so no chip is drawn.
it.each([
  ["zuna", FOLDERS, ["Все3", "Группы"]],
  ["console", FOLDERS, ["[Все (3)]", "[Группы]"]],
  ["zuna", FOLDERS.slice(1), []],
] as const)(
  "shows chips in the %s look only where there is a choice, and no count of 0",
  (palette, items, chips) => {
    renderThemed(<TabChips items={items} active="all" onChange={vi.fn()} />, palette);
    expect(screen.queryAllByRole("button").map((chip) => chip.textContent)).toEqual(chips);
  },
);
