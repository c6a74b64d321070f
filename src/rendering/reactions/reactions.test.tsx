/*
 * Renders the reaction bar, the avatar pop and the reaction chips, and checks what a user would
 * see of their state. Network answers are stubbed, and the animation is only spied on.
 */
import { fireEvent, screen } from "@testing-library/react";
import { expect, it, vi } from "vitest";
import { renderThemed } from "../../../tests/support/renderThemed";
import { fullUser } from "../../../tests/support/scriptedPhone";
import { usersApi } from "../../chatdata/directory/usersApi";
import { lookUpPerson } from "../../chats/contacts/personLookup";
import { Animated } from "../../foundation/trackedToolkit";
import { MyAvatarPop } from "./MyAvatarPop";
import { ReactionBar } from "./ReactionBar";
import { ReactionChips } from "./ReactionChips";

// An own reaction that the bar offers is marked in its place and the last button stays a plus. One
// that it does not offer, here 🔥, replaces the plus, and no button counts as pressed.
it.each([
  [[], "+", []],
  [["❤️"], "+", ["❤️"]],
  [["🔥"], "🔥", []],
])("the bar of a user who has set %j ends in %s", (mine, last, marked) => {
  const onPick = vi.fn();
  renderThemed(<ReactionBar mine={mine} onPick={onPick} onMore={vi.fn()} />);
  expect(screen.getByRole("button", { name: "Другие реакции" }).textContent).toBe(last);
  const selected = screen
    .getAllByRole("button")
    .filter((button) => button.getAttribute("aria-pressed") === "true");
  expect(selected.map((button) => button.textContent)).toEqual(marked);
  fireEvent.click(screen.getByRole("button", { name: "🙏" }));
  expect(onPick).toHaveBeenCalledWith("🙏");
});

it("pops the own avatar once for a fresh reaction, and not for an old one", () => {
  const spring = vi.spyOn(Animated, "spring");
  const avatar = (msAgo: number) => <MyAvatarPop myReactedAt={Date.now() - msAgo}>{null}</MyAvatarPop>;
  const { rerender } = renderThemed(avatar(60_000));
  expect(spring).not.toHaveBeenCalled();
  // Both times are fresh but differ by about ten milliseconds, so a changed time alone must not
  // start a second spring.
  rerender(avatar(10));
  rerender(avatar(0));
  expect(spring).toHaveBeenCalledOnce();
});

it("learns the names of those who have reacted and left the group", async () => {
  // The chip carries only an id. The name arrives asynchronously, hence the poll.
  vi.spyOn(usersApi, "getUsers").mockImplementation(async (ids) => ids.map((id) => fullUser(id).user));
  const chips = [{ emoji: "🔥", count: 1, mine: false, reactorIds: ["vera"] }];
  renderThemed(<ReactionChips chips={chips} placement="standalone" />);
  await expect.poll(() => lookUpPerson("vera").card?.displayName).toBe("vera");
});
