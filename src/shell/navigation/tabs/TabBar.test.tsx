/*
 * Checks the tab bar by what it shows and what it sends to the navigator: the text of the badges
 * and separators, the rule for changing tabs, and the timing of hiding. The navigator is replaced
 * by a small stub, and the hiding is driven through the same store that the bar reads.
 */
import { act, fireEvent, screen } from "@testing-library/react";
import { afterEach, expect, it, vi } from "vitest";
import { renderThemed } from "../../../../tests/support/renderThemed";
import { timeAnimations } from "../../../../tests/support/timedAnimations";
import type { ThemePalette } from "../../../foundation/theme/themeStore";
import type { BottomTabBarProps } from "../../../platform/navigation";
import { useTabBarStore } from "../../../uikit/tabBarStore";
import { TabBar } from "./TabBar";

// The store outlives each test, so a bar left hidden by one would be hidden in the next. The clock
// is put back for the same reason.
afterEach(() => {
  vi.useRealTimers();
  act(() => useTabBarStore.setState({ hiddenBy: [] }));
});

/** Three tabs, of which the first is selected and carries the badge. */
function drawBar(tabBarBadge?: number | string, palette?: ThemePalette) {
  const navigation = { emit: vi.fn(() => ({ defaultPrevented: false })), navigate: vi.fn() };
  // Only the first tab has a descriptor, so the other two also show that the bar manages without
  // one. The cast is needed because the stub has just the fields used here.
  const props = {
    state: { index: 0, routes: ["A", "B", "C"].map((name) => ({ key: name, name })) },
    descriptors: { A: { options: { tabBarBadge } } },
    insets: { bottom: 0 },
    navigation,
  };
  renderThemed(<TabBar {...(props as unknown as BottomTabBarProps)} />, palette);
  return navigation;
}

const bar = () => screen.queryByTestId("tabBar");

// The expected texts are all of the bar's text in order, the badge ahead of its tab's label. 99
// and 100 stand on either side of the cap, and a text badge is not capped. Without a badge, the
// last case shows the separators of the "console" look.
it.each([
  [99, "zuna", "99ABC"],
  [100, "zuna", "99+ABC"],
  ["new", "zuna", "newABC"],
  [undefined, "console", "A│B│C"],
] as const)("with the badge %s in the %s look reads %s", (badge, palette, text) => {
  drawBar(badge, palette);
  expect(bar()?.textContent).toBe(text);
});

it("changes the tab only on a press of another one that no listener has prevented", () => {
  const navigation = drawBar();
  const press = (name: string) => fireEvent.click(screen.getByRole("button", { name }));
  press("A");
  // Holds for the next `emit` only, which is the press of B. So A is passed over as already
  // selected, B as prevented, and C alone navigates, though all three have emitted.
  navigation.emit.mockReturnValueOnce({ defaultPrevented: true });
  press("B");
  press("C");
  expect(navigation.emit).toHaveBeenCalledTimes(3);
  expect(navigation.navigate).toHaveBeenCalledExactlyOnceWith("C");
});

it("ignores touches from the moment of hiding, and leaves the layout only after a whole slide", () => {
  vi.useFakeTimers();
  timeAnimations();
  drawBar();
  const takesTouches = () => getComputedStyle(bar()!).pointerEvents !== "none";
  // The store keeps a list of those who hide the bar, and the test acts as one of them, under the
  // name "search".
  const setHidden = (hidden: boolean) => act(() => useTabBarStore.getState().setHidden("search", hidden));
  const pass = (ms: number) => act(() => vi.advanceTimersByTime(ms));

  setHidden(true);
  expect(takesTouches()).toBe(false);
  // Stops the slide partway, before the 140 ms it takes, to show that a bar called back takes
  // touches again at once.
  pass(100);
  setHidden(false);
  expect(takesTouches()).toBe(true);

  setHidden(true);
  // The second slide counts from its own start: at 139 ms the bar is still there, and at 139 + 1 =
  // 140 ms it is gone. The 100 ms of the interrupted slide do not shorten it.
  pass(139);
  expect(bar()).not.toBeNull();
  pass(1);
  expect(bar()).toBeNull();
  // The bar must return to the layout within this one update, since `takesTouches` reads the style
  // of a mounted element.
  setHidden(false);
  expect(takesTouches()).toBe(true);
});
