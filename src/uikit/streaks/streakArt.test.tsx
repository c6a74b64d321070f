/*
 * Renders the streak components and checks what appears, in what order, and what moves. Most
 * checks count elements by test ID, so they depend on those IDs and not on the shapes drawn. Time
 * is faked throughout: pass moves it on inside act, and motion is read from the transforms found
 * afterwards.
 */
import { act, screen } from "@testing-library/react";
import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import { renderThemed } from "../../../tests/support/renderThemed";
import { timeAnimations } from "../../../tests/support/timedAnimations";
import { AccessibilityInfo, Text } from "../../foundation/trackedToolkit";
import { Glyph } from "./canvas/Glyph";
import { MotionClockProvider } from "./motion/motionClock";
import { StageBump } from "./StageBump";
import { StreakIndicator } from "./StreakIndicator";
import { StreakPreview } from "./StreakPreview";
import type { StreakView } from "./streakView";

/**
 * The numbers agree with each other: 45 days have passed the stages at 3, 7 and 30, and (45 - 30)
 * / (90 - 30) is 0.25.
 */
const VIEW: StreakView = {
  kind: "alive",
  length: 45,
  best: 45,
  stage: 3,
  next: 90,
  progress: 0.25,
  halfDay: null,
  restoreUntil: null,
};

const count = (testID: string) => screen.queryAllByTestId(testID).length;
/**
 * The async variant also lets pending promises settle, which the mocked accessibility setting
 * needs.
 */
const pass = (ms: number) => act(() => vi.advanceTimersByTimeAsync(ms));

beforeEach(() => void vi.useFakeTimers());
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

describe("streak art", () => {
  it.each([
    ["fire", "alive", 1],
    ["fire", "none", 0],
    ["ring", "alive", 0],
    ["comet", "alive", 0],
  ] as const)("puts %s, %s, after a name %d times", (style, kind, indicators) => {
    renderThemed(<StreakIndicator style={style} kind={kind} stage={0} />);
    expect(count("streak-indicator")).toBe(indicators);
  });

  // The moving column counts groups with tracks: flame and tongue for a fire at stage 3, the zzz
  // for a gray pet, the glint for a living ring.
  it.each([
    ["comet", "alive", { avatar: 1, ring: 1, strike: 0, moving: 1 }],
    ["ring", "gray", { avatar: 1, ring: 1, strike: 0, moving: 0 }],
    ["ring", "broken", { avatar: 1, ring: 1, strike: 1, moving: 0 }],
    ["fire", "none", { avatar: 1, ring: 0, strike: 0, moving: 0 }],
    ["fire", "alive", { avatar: 0, ring: 0, strike: 0, moving: 2 }],
    ["fire", "gray", { avatar: 0, ring: 0, strike: 0, moving: 0 }],
    ["pet_cat_f", "gray", { avatar: 0, ring: 0, strike: 0, moving: 1 }],
    ["pet_cat_f", "broken", { avatar: 0, ring: 0, strike: 0, moving: 0 }],
  ] as const)("previews %s, %s", (style, kind, expected) => {
    renderThemed(
      <StreakPreview style={style} view={{ ...VIEW, kind }} size={56} animate>
        <Text testID="avatar" />
      </StreakPreview>,
    );
    expect({
      avatar: count("avatar"),
      ring: count("streak-ring"),
      strike: count("streak-ring-strike"),
      moving: count("streak-motion"),
    }).toEqual(expected);
  });

  it("lays a ring's strike over the avatar", () => {
    renderThemed(
      <StreakPreview view={{ ...VIEW, kind: "broken" }} size={56}>
        <Text testID="avatar" />
      </StreakPreview>,
    );
    // Matches come in document order, so the strike's place after the avatar is what lays it on
    // top.
    const order = screen.getAllByTestId(/./).map((element) => element.dataset.testid);
    expect(order).toEqual(["streak-ring", "avatar", "streak-ring-strike"]);
  });

  it("paints each glyph with a gradient of its own, and a small one with fewer glows", () => {
    const { container } = renderThemed(
      [27, 28].map((size) => <Glyph key={size} style="crystal" stage={1} state="alive" size={size} />),
    );
    // Both glyphs share one document. With a common gradient id each count would be 10, the sum of
    // the two.
    const strokes = [...container.querySelectorAll("linearGradient")].map(
      ({ id }) => container.querySelectorAll(`[stroke="url(#${id})"]`).length,
    );
    expect(strokes).toEqual([4, 6]);
  });

  it("moves glyphs under one provider in step, and only while it is active", async () => {
    // This glyph has a single moving group, which turns 30 degrees in 1000 ms.
    const sun = <Glyph style="orbit" stage={6} state="alive" size={40} animate />;
    const picker = (active: boolean, late: boolean) => (
      <MotionClockProvider active={active}>
        {sun}
        {late && sun}
      </MotionClockProvider>
    );
    const turns = () =>
      screen.getAllByTestId("streak-motion").map((group) => group.getAttribute("transform"));
    const { rerender } = renderThemed(picker(true, false));
    const [atStart] = turns();
    await pass(1000);
    const [later] = turns();
    expect(later).not.toBe(atStart);

    // Stops the clock and adds a second glyph in one go. The newcomer is handed the stopped time
    // as it joins, so both show the same turn.
    rerender(picker(false, true));
    await pass(1000);
    expect(turns()).toEqual([later, later]);
  });
});

describe("the stage bump", () => {
  // The columns are the reduced-motion setting, the play prop after the second render, and the
  // scale expected at 150 ms.
  it.each([
    ["pops once", false, true, 1.35],
    ["keeps still for those who asked for less motion", true, true, 1],
    ["is called off while the setting is being read", false, false, 1],
  ])("%s", async (_, isReduced, stillPlays, peak) => {
    timeAnimations();
    vi.spyOn(AccessibilityInfo, "isReduceMotionEnabled").mockResolvedValue(isReduced);
    const { container, rerender } = renderThemed(<StageBump play />);
    // Nothing has been awaited yet, so the setting is still unread when play changes.
    rerender(<StageBump play={stillPlays} />);
    // Reads the first number in the transform. Without one the result is 0, which fails each
    // expectation.
    const scale = () => Number(container.querySelector("div")!.style.transform.match(/[\d.]+/));

    await pass(150);
    expect(scale()).toBeCloseTo(peak);
    await pass(300);
    expect(scale()).toBe(1);
  });
});
