/*
 * Checks the frames through what a user would find on the screen: connecting line, buttons, slogan
 * and sliding bar. Connection and reduced motion are set directly in their stores, and fake timers
 * move the animations on, so the tests can look at a moment in the middle of a transition.
 */
import { act, fireEvent, screen } from "@testing-library/react";
import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import { renderThemed } from "../../../tests/support/renderThemed";
import { timeAnimations } from "../../../tests/support/timedAnimations";
import { useConnectionStore } from "../../chatdata/connection/connectionStore";
import { Text } from "../../foundation/trackedToolkit";
import { useDevicePerformanceStore } from "../device/devicePerformance";
import { AnimatedSlogan } from "./AnimatedSlogan";
import { AuthStep } from "./AuthStep";
import { OnboardingStep } from "./OnboardingStep";
import { ScreenHeader } from "./ScreenHeader";
import { SlidingTopBar } from "./SlidingTopBar";

// The stores outlive a single test, so both flags are set back before each one.
beforeEach(() => {
  vi.useFakeTimers();
  timeAnimations();
  useConnectionStore.setState({ indicator: false });
  useDevicePerformanceStore.setState({ reduceMotion: false });
});
afterEach(() => void vi.useRealTimers());

/**
 * Time passes inside act, so React has applied the resulting updates before the next expectation.
 */
const pass = (ms: number) => act(() => void vi.advanceTimersByTime(ms));
const setConnecting = (indicator: boolean) => act(() => useConnectionStore.setState({ indicator }));
const setReduceMotion = (reduceMotion: boolean) =>
  act(() => useDevicePerformanceStore.setState({ reduceMotion }));

describe("a screen's header", () => {
  const connectingLine = () => screen.queryByText("Соединение");

  it("follows the connection, and keeps the line until it has slid out", () => {
    renderThemed(<ScreenHeader title="Чаты" />);
    expect(connectingLine()).toBeNull();
    setConnecting(true);
    pass(300);
    setConnecting(false);
    // The cross-fade takes 220 ms: after 100 the line is still on its way out, and 200 more take
    // it past the end.
    pass(100);
    expect(connectingLine()).not.toBeNull();
    pass(200);
    expect(connectingLine()).toBeNull();
  });

  it("says nothing of the connection while one signs in", () => {
    setConnecting(true);
    renderThemed(<AuthStep title="Вход" />);
    expect(connectingLine()).toBeNull();
  });

  it("gives way to a focused search field", () => {
    renderThemed(
      <ScreenHeader title="Чаты" search={{ value: "", onChangeText: vi.fn(), placeholder: "Поиск" }} />,
    );
    expect(document.activeElement).toBe(screen.getByRole("textbox", { name: "Поиск" }));
    // The title is still mounted under the search field; the role query skips it because its row
    // is hidden from accessibility.
    expect(screen.queryByRole("heading")).toBeNull();
  });
});

// Every button found is clicked, disabled ones too, and only handlers that really ran are
// recorded. In the busy case just the disabled left button is there to click.
it.each([
  [{}, ["left", "right"]],
  [{ rightEnabled: false }, ["left"]],
  [{ busy: true }, []],
])("lets an onboarding step with %o answer %j", (props, expected) => {
  const pressed: string[] = [];
  renderThemed(
    <OnboardingStep
      title="PIN"
      leftLabel="Позже"
      onLeft={() => pressed.push("left")}
      rightLabel="Далее"
      onRight={() => pressed.push("right")}
      {...props}
    />,
  );
  for (const button of screen.getAllByRole("button")) fireEvent.click(button);
  expect(pressed).toEqual(expected);
});

describe("the slogan", () => {
  const slogan = () => screen.getByRole("img").getAttribute("aria-label");

  it("goes round", () => {
    renderThemed(<AnimatedSlogan />);
    // The first change starts at 2000 and swaps the words at 2300, so at 2200 the old ones still
    // show and at 2500 the second slogan does. The later looks fall at 5100, after the swap at
    // 4900, and at 8300, after the one at 8000.
    const seen = [2200, 300, 2600, 3200].map((ms) => {
      pass(ms);
      return slogan();
    });
    expect(seen).toEqual([
      "Звонки друзьям — просто и спокойно",
      "Видео близким — без VPN",
      "Сообщения родным — зашифровано E2EE",
      "Звонки друзьям — просто и спокойно",
    ]);
  });

  it("stands still when motion is switched off halfway through a change", () => {
    renderThemed(<AnimatedSlogan />);
    // This is 200 ms into the fade-out, before the words are swapped, so the first slogan has to
    // remain.
    pass(2200);
    setReduceMotion(true);
    pass(10_000);
    expect(slogan()).toBe("Звонки друзьям — просто и спокойно");
  });
});

describe("the sliding bar", () => {
  const bar = (visible: boolean) => (
    <SlidingTopBar visible={visible}>
      <Text>search</Text>
    </SlidingTopBar>
  );

  // The interrupted exit must not remove the bar later on, and a second exit must still run its
  // course: present right after the call, gone 200 ms later.
  it("stays when it is called back on its way out", () => {
    const { rerender } = renderThemed(bar(true));
    rerender(bar(false));
    pass(70);
    rerender(bar(true));
    pass(1000);
    rerender(bar(false));
    expect(screen.queryByText("search")).not.toBeNull();
    pass(200);
    expect(screen.queryByText("search")).toBeNull();
  });

  // No time passes here, so the bar has to go without waiting for any timer.
  it("leaves at once for those who want less motion", () => {
    setReduceMotion(true);
    renderThemed(bar(true)).rerender(bar(false));
    expect(screen.queryByText("search")).toBeNull();
  });
});
