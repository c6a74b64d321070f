/*
 * Subscribes to the store and records what the selector says after each change that gets through.
 */
import { expect, it, vi } from "vitest";
import { selectTabBarHidden, useTabBarStore } from "./tabBarStore";

it("hides the bar until the last reason is released, and is silent about repeats", () => {
  const { setHidden } = useTabBarStore.getState();
  const hidden = vi.fn();
  useTabBarStore.subscribe((state) => hidden(selectTabBarHidden(state)));

  setHidden("chatsSearch", true);
  setHidden("chatsSearch", true);
  setHidden("contactsSearch", true);
  setHidden("chatsSearch", false);
  setHidden("chatsSearch", false);
  setHidden("contactsSearch", false);

  // Six calls leave four entries, since both repeats return before `set`. The third `true` is
  // `contactsSearch` still holding the bar.
  expect(hidden.mock.calls.flat()).toEqual([true, true, true, false]);
});
