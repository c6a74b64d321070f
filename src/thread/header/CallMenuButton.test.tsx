/*
 * Checks the call button together with the real `chatCallOptions`: each case describes a chat's
 * situation, presses buttons by their Russian labels and compares the options that were reported.
 */
import { fireEvent, screen } from "@testing-library/react";
import { describe, expect, it, vi } from "vitest";
import { renderThemed } from "../../../tests/support/renderThemed";
import { CallMenuButton } from "./CallMenuButton";
import { type CallSituation, chatCallOptions } from "./callOptions";

const group = { kind: "group", callActive: false, joined: false, closed: false } as const;

function show(situation: CallSituation) {
  const onSelect = vi.fn();
  // Only a group's running call marks the button as active; a direct chat never does here.
  const active = situation.kind === "group" && situation.callActive;
  renderThemed(<CallMenuButton options={chatCallOptions(situation)} active={active} onSelect={onSelect} />);
  return onSelect;
}

describe("the call button", () => {
  it.each<[string, CallSituation, string[], string[]]>([
    [
      "lets a direct chat choose the kind of call",
      { kind: "direct", allowed: true },
      ["Звонок", "Видеозвонок"],
      ["video"],
    ],
    ["starts a group's call at once", group, ["Звонок"], ["groupStart"]],
    ["joins a running call at once", { ...group, callActive: true }, ["Присоединиться"], ["groupJoin"]],
    ["does nothing in the user's own call", { ...group, callActive: true, joined: true }, ["Звонок"], []],
  ])("%s", (_, situation, presses, selected) => {
    const onSelect = show(situation);
    // In the direct chat the first press opens the menu and reports nothing, and the second picks
    // the video call, so ["video"] is the whole result. In the user's own call the button is there
    // but disabled, hence the empty list.
    for (const name of presses) fireEvent.click(screen.getByRole("button", { name }));
    expect(onSelect.mock.calls.flat()).toEqual(selected);
  });

  it.each<CallSituation>([
    { kind: "direct", allowed: false },
    { ...group, closed: true },
  ])("is not there in a $kind chat that allows no calls", (situation) => {
    show(situation);
    expect(screen.queryByRole("button")).toBeNull();
  });
});
