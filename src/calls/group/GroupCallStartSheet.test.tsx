import { fireEvent, screen } from "@testing-library/react";
import { expect, it, vi } from "vitest";
import { renderScreen } from "../../../tests/support/renderScreen";
import { GroupCallStartSheet } from "./GroupCallStartSheet";

const press = (...names: string[]) =>
  names.forEach((name) => fireEvent.click(screen.getByRole("button", { name })));

it("rings no more than the limit, in the order of picking, and starts afresh the next time", () => {
  const onStart = vi.fn();
  const props = { others: ["a", "b", "c"], ringMax: 2, nameOf: String, onStart, onClose() {} };
  renderScreen(() => <GroupCallStartSheet visible {...props} />);

  press("Позвонить всем (3)", "Выбрать участников…", "Позвонить", "c", "a", "b", "Позвонить");
  press("Выбрать участников…", "b", "Позвонить");
  expect(onStart.mock.calls.flat()).toEqual([
    { type: "ringUsers", userIds: ["c", "a"] },
    { type: "ringUsers", userIds: ["b"] },
  ]);
});
