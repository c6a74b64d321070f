/*
 * Drives the fields through the DOM as a user would: by typing, pasting, pressing and losing
 * focus. Timers are faked throughout, because the code fields ask for the focus a second time
 * after a delay. Inputs are found by their accessible names, so the tests also break when a field
 * loses its label.
 */
import { act, fireEvent, renderHook, screen } from "@testing-library/react";
import { useState } from "react";
import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import { renderThemed } from "../../../tests/support/renderThemed";
import { Animated } from "../../foundation/trackedToolkit";
import { OtpSlots } from "./OtpSlots";
import { PinCells } from "./PinCells";
import { TextField } from "./TextField";
import { useShake } from "./useShake";

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

const input = (label: string) => screen.getByLabelText<HTMLInputElement>(label);
const type = (label: string, value: string) => fireEvent.change(input(label), { target: { value } });

/**
 * Holds the value as a page would. `OtpSlots` compares each change with the value it was last
 * given, so completion cannot be tested without a parent that feeds it back.
 */
function Code({ onComplete }: { onComplete(code: string): void }) {
  const [value, setValue] = useState("");
  return <OtpSlots value={value} onChange={setValue} onComplete={onComplete} />;
}

describe("a one-time code", () => {
  // Completion needs a step from fewer than six digits to six. "1234567" is cut to six while six
  // are already shown, so it does not count; "12345" makes room, and "123450" then completes
  // again.
  it.each([
    ["not while it is short", ["12345", "12345a"], []],
    ["at a paste, without its blanks and what is too much", ["123 456-78"], ["123456"]],
    ["once, however the full code is edited", ["123456", "1234567", "923456"], ["123456"]],
    ["again after a correction", ["123456", "12345", "123450"], ["123456", "123450"]],
  ])("completes %s", (_, changes, completed) => {
    const onComplete = vi.fn();
    renderThemed(<Code onComplete={onComplete} />);
    for (const change of changes) type("Код подтверждения", change);
    expect(onComplete.mock.calls.flat()).toEqual(completed);
  });

  // The second render leaves the first on the page, so the code's timer is still pending when the
  // password field takes the focus.
  it("does not take the focus back from the field of the page that it has opened", () => {
    renderThemed(<Code onComplete={vi.fn()} />);
    renderThemed(<TextField label="Пароль" autoFocus />);
    act(() => void vi.advanceTimersByTime(400));
    expect(document.activeElement).toBe(input("Пароль"));
  });
});

describe("the PIN cells", () => {
  const cells = (disabled: boolean) => (
    <PinCells value="27" onChange={vi.fn()} length={4} accessibilityLabel="PIN" disabled={disabled} />
  );

  // The value "27" is drawn as dots, which are views without text, so the container has no text at
  // all.
  it("never show a digit", () => {
    const { container } = renderThemed(cells(false));
    expect([container.textContent, input("PIN").type]).toEqual(["", "password"]);
  });

  it("take the focus only once they are enabled, and ask for it a second time", () => {
    const { rerender } = renderThemed(cells(true));
    // The test id comes from the accessibility label and sits on the pressable around the boxes,
    // not on the input.
    fireEvent.click(screen.getByTestId("PIN"));
    expect(document.activeElement).not.toBe(input("PIN"));
    expect(input("PIN").readOnly).toBe(true);

    rerender(cells(false));
    expect(document.activeElement).toBe(input("PIN"));
    // Without this loss of focus the last check would hold even if the second try never came.
    act(() => input("PIN").blur());
    act(() => void vi.advanceTimersByTime(400));
    expect(document.activeElement).toBe(input("PIN"));
  });

  // Each list is the key at mount followed by the keys of later renders. In [3, 4, 4, 5] the 3 is
  // taken as answered, 4 and 5 shake, and the repeated 4 does not.
  it.each([
    ["not for a rejection left over from an earlier step", [3], false, 0],
    ["at once for a rejection that still stands", [3], true, 1],
    ["once for each new rejection", [3, 4, 4, 5], false, 2],
    ["not when the count is reset", [3, 0], false, 0],
  ])("shake %s", (_, [first = 0, ...later], error, shakes) => {
    // Clears what earlier rows may have left in the spy, as the count must cover this row alone.
    const sequence = vi.spyOn(Animated, "sequence").mockClear();
    const { rerender } = renderHook((key) => useShake(key, error), { initialProps: first });
    for (const key of later) rerender(key);
    expect(sequence).toHaveBeenCalledTimes(shakes);
  });
});

describe("a text field", () => {
  it("hides a password until the eye is pressed", () => {
    renderThemed(<TextField label="Пароль" secureTextEntry />);
    expect(input("Пароль").type).toBe("password");
    fireEvent.click(screen.getByRole("button", { name: "Показать пароль" }));
    expect(input("Пароль").type).toBe("text");
    fireEvent.click(screen.getByRole("button", { name: "Скрыть пароль" }));
    expect(input("Пароль").type).toBe("password");
  });

  // An empty error must leave the hint in place, while a real one replaces it.
  it.each([
    ["Занято", "Занято"],
    ["", "От 5 знаков"],
  ])("with the error %j reads %j", (error, line) => {
    const { container } = renderThemed(<TextField hint="От 5 знаков" error={error} />);
    expect(container.textContent).toBe(line);
  });
});
