/*
 * Checks what the slider shows and reports when its owner does not simply accept each value. A
 * small owner component records the callbacks in order and feeds back a value of its own choice,
 * while the helper turns slider values into mouse positions.
 */
import { fireEvent, render, screen } from "@testing-library/react";
import { useState } from "react";
import { expect, it } from "vitest";
import { SLIDER_INSET } from "../../../platform/slider";
import { StableSlider } from "./StableSlider";

type Accept = (value: number) => number;

/** A slider from 0 to 100, whose owner takes what `accept` makes of a value. */
function Owner({ start, accept, heard }: { start: number; accept: Accept; heard: string[] }) {
  const [value, setValue] = useState(start);
  return (
    <StableSlider
      value={value}
      maximumValue={100}
      step={1}
      onSlidingStart={(at) => heard.push(`start ${at}`)}
      onValueChange={(at) => {
        heard.push(`${at}`);
        setValue(accept(at));
      }}
      onSlidingComplete={(at) => heard.push(`end ${at}`)}
    />
  );
}

function slider(start: number, accept: Accept) {
  const heard: string[] = [];
  render(<Owner start={start} accept={accept} heard={heard} />);
  const element = screen.getByRole("slider");
  // Places a value on the track between the two insets, so 50 lies at exactly half of the
  // element's width.
  const at = (value: number) => ({
    clientX: SLIDER_INSET + (value / 100) * (element.offsetWidth - 2 * SLIDER_INSET),
    buttons: 1,
  });
  return { element, heard, at, shown: () => Number(element.getAttribute("aria-valuenow")) };
}

// The first owner moves from 10 to 60, so the slide ends on the owner's 60. The second stays at
// 10, which counts as not following, so the slide ends on the finger's 80.
it.each([
  ["follows only part of the way", (value: number) => Math.min(value, 60), 60],
  ["ignores it", () => 10, 80],
])("stays under the finger, and then settles, when its owner %s", (_, accept, final) => {
  const { element, heard, at, shown } = slider(10, accept);
  fireEvent.mouseDown(element, at(30));
  fireEvent.mouseMove(element, at(80));
  expect(shown()).toBe(80);

  fireEvent.mouseUp(element, at(80));
  expect([shown(), heard]).toEqual([final, ["start 10", "30", "80", `end ${final}`]]);
});

// The owner's 500 is clamped to 100 first, so the right arrow reports 100 again and the left one
// goes to 99.
it("makes a whole slide of each arrow key, within its range", () => {
  const { element, heard } = slider(500, (value) => value);
  for (const key of ["ArrowRight", "ArrowLeft"]) fireEvent.keyDown(element, { key });

  expect(heard).toEqual(["start 100", "100", "end 100", "start 100", "99", "end 99"]);
});
