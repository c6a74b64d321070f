/*
 * Checks how the modal surfaces close, when a chosen action runs relative to that closing, and
 * what toasts and system bars do on each platform. The tests run against a simulated platform,
 * which supplies the OS, the insets, the back button and the native modules. Time is faked and
 * moves only through pass, and the platform is reset after each test, so a test sets just what it
 * needs.
 */
import { act, fireEvent, screen } from "@testing-library/react";
import { useEffect } from "react";
import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import { renderThemed } from "../../../tests/support/renderThemed";
import { Text } from "../../foundation/trackedToolkit";
import { testPlatform } from "../../platform/testing";
import { AppModal } from "./AppModal";
import { BottomSheet } from "./BottomSheet";
import { ChoiceSheet } from "./ChoiceSheet";
import { DialogModal } from "./DialogModal";
import { DropdownMenu } from "./DropdownMenu";
import { MessageActionSheet } from "./MessageActionSheet";
import { setModalImmersive, setNavigationBarTheme } from "./systemBars";
import { toast } from "./toast";

beforeEach(() => void vi.useFakeTimers());
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
  testPlatform.reset();
});

/**
 * The async form also lets promises settle between timers, and act has React apply the resulting
 * updates before the test goes on.
 */
const pass = (ms: number) => act(() => vi.advanceTimersByTimeAsync(ms));
const press = (name: string) => fireEvent.click(screen.getByRole("button", { name }));
const silenceWarnings = () => vi.spyOn(console, "warn").mockImplementation(() => {});

it.each([BottomSheet, DialogModal, DropdownMenu, ChoiceSheet, MessageActionSheet])(
  "$name closes on back and on its backdrop",
  (Surface) => {
    // The surface stays visible, since this onClose changes nothing. That is why the backdrop can
    // still be clicked after back, giving one call for each.
    const onClose = vi.fn();
    renderThemed(<Surface visible onClose={onClose} items={[]} />);
    testPlatform.back();
    fireEvent.click(screen.getByTestId("backdrop"));
    expect(onClose).toHaveBeenCalledTimes(2);
  },
);

/**
 * The effect runs once for each mount as long as onMount stays the same function, so its calls
 * count how often the window's content was made.
 */
function Content({ onMount }: { onMount(): void }) {
  useEffect(() => void onMount(), [onMount]);
  return null;
}

it("makes a window of no width anew, three times for each showing", async () => {
  const warn = silenceWarnings();
  // A width of 0 stands for a window that never got laid out, so each new attempt fails as well.
  vi.spyOn(HTMLElement.prototype, "offsetWidth", "get").mockReturnValue(0);
  const mounted = vi.fn();
  const modal = (visible: boolean) => (
    <AppModal visible={visible}>
      <Content onMount={mounted} />
    </AppModal>
  );
  // Each round is an act of its own, so what one timer changes is rendered before the clock moves
  // on to the next.
  const settle = async () => {
    for (let round = 0; round < 6; round++) await pass(50);
  };

  const { rerender } = renderThemed(modal(true));
  await settle();
  // The first mount and three new ones make 4.
  expect(mounted).toHaveBeenCalledTimes(4);

  rerender(modal(false));
  rerender(modal(true));
  await settle();
  // The digit in brackets in each warning is the number of the attempt. Hiding and showing the
  // modal starts the count again, hence 123 twice.
  expect(warn.mock.calls.map(([text]) => /\((\d)\)/.exec(text)?.[1]).join("")).toBe("123123");
});

it("keeps a sheet clear of the navigation bar whatever its style says", () => {
  testPlatform.window.set({ insets: { top: 24, right: 0, bottom: 48, left: 0 } });
  renderThemed(
    <BottomSheet visible onClose={vi.fn()} sheetStyle={{ paddingBottom: 0 }}>
      <Text>content</Text>
    </BottomSheet>,
  );
  // The inset of 48 and 8 more make 56, and the 0 from sheetStyle does not replace them.
  expect(screen.getByText("content").parentElement?.style.paddingBottom).toBe("56px");
});

it("closes a choice before the chosen action runs", () => {
  const steps: string[] = [];
  const items = [{ key: "hour", label: "На час", onPress: () => steps.push("mute") }];
  renderThemed(<ChoiceSheet visible items={items} onClose={() => steps.push("close")} />);
  press("На час");
  press("Отмена");
  // The first press gives close and then mute. The cancel button gives only the last close.
  expect(steps).toEqual(["close", "mute", "close"]);
});

describe("an action of a message", () => {
  // Presses the action in an open sheet. The sheet stays open until dismiss renders it with
  // visible false, as its owner would in answer to onClose.
  function pressOn(os: "android" | "ios") {
    testPlatform.device.set({ os });
    const [action, onClose] = [vi.fn(), vi.fn()];
    const sheet = (visible: boolean) => (
      <MessageActionSheet
        visible={visible}
        onClose={onClose}
        items={[{ label: "Удалить", onPress: action }]}
      />
    );
    const { rerender, unmount } = renderThemed(sheet(true));
    press("Удалить");
    return { action, onClose, unmount, dismiss: () => rerender(sheet(false)) };
  }

  it("runs at the press on Android, and leaves the closing to itself", () => {
    const { action, onClose } = pressOn("android");
    expect([action.mock.calls.length, onClose.mock.calls.length]).toEqual([1, 0]);
  });

  it("runs once on iOS, when the sheet has gone", async () => {
    const { action, onClose, dismiss } = pressOn("ios");
    // The press has only asked for the closing so far. The action waits until the sheet is
    // dismissed.
    expect([action.mock.calls.length, onClose.mock.calls.length]).toEqual([0, 1]);
    dismiss();
    expect(action).toHaveBeenCalledOnce();
    // Long enough for the fallback of the next test to fire, which must not run the action a
    // second time.
    await pass(700);
    expect(action).toHaveBeenCalledOnce();
  });

  it("runs on iOS even if that is never reported", async () => {
    // The sheet is never dismissed here, so only the passing of time can set off the action.
    const { action } = pressOn("ios");
    await pass(700);
    expect(action).toHaveBeenCalledOnce();
  });

  it("is dropped on iOS together with its screen", async () => {
    const { action, unmount } = pressOn("ios");
    unmount();
    await pass(700);
    expect(action).not.toHaveBeenCalled();
  });
});

it("shows an alert where there are no toasts", () => {
  // No OS is set before this call, so it also relies on the simulated device being Android after a
  // reset.
  toast("Скопировано");
  testPlatform.device.set({ os: "ios" });
  toast("Нет сети");
  expect(testPlatform.toasts).toEqual(["Скопировано"]);
  expect(testPlatform.alerts.shown).toMatchObject([{ title: "Нет сети" }]);
});

it("keeps the failures of the system bars from their callers", async () => {
  const warn = silenceWarnings();
  // One method rejects and the other throws at once, which covers both ways in which a native call
  // can fail.
  testPlatform.native.set("SystemBars", {
    setNavigationBarColor: () => Promise.reject(new Error("no window")),
    setModalImmersive() {
      throw new Error("no window");
    },
  });
  await setNavigationBarTheme("#000000", true);
  setModalImmersive(true);
  expect(warn).toHaveBeenCalledTimes(2);
});
