/*
 * Plays sequences of taps on the mood slots against fake timers, to tell a double tap from two
 * single ones. The player is mocked to print the id of its mood, which shows what is playing.
 */
import { act, fireEvent, screen } from "@testing-library/react";
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { renderThemed } from "../../../tests/support/renderThemed";
import * as heroMedia from "../../uikit/moods/MoodHeroMedia";
import { MoodSlots } from "./MoodSlots";

const PHOTOS = [
  { id: "clipA", kind: "wink", hasVideo: true },
  { id: "clipB", kind: "from a newer version", hasVideo: true },
  { id: "still", kind: "cry", hasVideo: false },
];

const pass = (ms: number) => act(() => void vi.advanceTimersByTime(ms));

beforeEach(() => {
  vi.useFakeTimers();
  vi.spyOn(heroMedia, "MoodHeroMedia").mockImplementation(({ mood }) => (
    <i data-testid="playing">{mood.id}</i>
  ));
});
afterEach(() => vi.useRealTimers());

it.each([
  ["two quick taps open the menu", [0, 0], 200, ["clipA"], undefined],
  ["two slow taps play the clip", [0, 0], 300, [], "clipA"],
  ["a tap on another slot takes over", [0, 1], 200, [], "clipB"],
  ["a photo does not play", [0, 2], 200, [], undefined],
])("%s", (_, taps, gapMs, menus, playing) => {
  const onMenu = vi.fn();
  renderThemed(
    <MoodSlots
      userId="anna"
      photos={PHOTOS}
      activeMoodId={null}
      maxSlots={3}
      uploading={false}
      onAdd={() => {}}
      onMenu={onMenu}
    />,
  );
  const slots = screen.getAllByRole("button");
  // Three photos fill all three places, so there is no add button and the indexes of the buttons
  // match those of the photos.
  expect(slots).toHaveLength(3);
  for (const index of taps) {
    fireEvent.click(slots[index]!);
    pass(gapMs);
  }
  // Leaves the last tap 480 or 580 ms in all, enough to settle as a single one.
  pass(280);
  expect(onMenu.mock.calls.flat()).toEqual(menus);
  expect(screen.queryByTestId("playing")?.textContent).toBe(playing);
  // The mocked player never reports its end, so the preview has to stop by the clock.
  pass(10_000);
  expect(screen.queryByTestId("playing")).toBeNull();
});
