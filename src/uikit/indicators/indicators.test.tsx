/*
 * Checks what the indicators show at the edges of their input: progress out of range, counts
 * around the cap, and a playhead at the middle of a bar. Rings are read back from their SVG
 * attributes, other indicators from their text or colours.
 */
import { screen } from "@testing-library/react";
import { expect, it } from "vitest";
import { renderThemed } from "../../../tests/support/renderThemed";
import { mediaGoneLabel } from "./mediaGoneLabel";
import { DualProgressRing } from "./ProgressRing";
import { UnreadCount } from "./UnreadCount";
import { Waveform } from "./Waveform";

/** How much of a ring its arc covers. */
function arcOf(testID: string): number | "spinner" | undefined {
  const ring = screen.queryByTestId(testID);
  if (!ring) return undefined;
  const arc = ring.querySelector("[stroke-dashoffset]");
  if (!arc) return "spinner";
  // The offset is the part of the dash left undrawn: an offset of 25 on a dash of 100 gives 0.75.
  return 1 - Number(arc.getAttribute("stroke-dashoffset")) / Number(arc.getAttribute("stroke-dasharray"));
}

// Progress above 1 fills the ring, and negative or NaN progress leaves it empty. With no progress
// at all, the outer ring is a spinner.
it.each([
  [{}, "spinner", undefined],
  [{ prepare: 0.5 }, 0, 0.5],
  [{ upload: 1.4 }, 1, undefined],
  [{ prepare: -0.2, upload: Number.NaN }, 0, 0],
])("draws the rings of %o", (props, outer, inner) => {
  renderThemed(<DualProgressRing {...props} />);
  expect([arcOf("ring-outer"), arcOf("ring-inner")]).toEqual([outer, inner]);
});

it.each([
  [0, ""],
  [99, "99"],
  [100, "99+"],
])("shows %d unread messages as %j", (count, text) => {
  expect(renderThemed(<UnreadCount count={count} />).container.textContent).toBe(text);
});

it.each([
  ["failed", undefined],
  ["deleted", "Файл удалён автором"],
  ["unavailable", "Файл недоступен"],
  ["expired", "Срок хранения файла истёк"],
] as const)("says of a file that is %s: %s", (state, label) => {
  expect(mediaGoneLabel(state)).toBe(label);
});

it.each([
  [0.44, 4],
  [0.45, 5],
])("lights a bar once the playhead passes its middle: at %d, %d of ten", (progress, lit) => {
  renderThemed(
    <Waveform bars={Array(10).fill(0)} progress={progress} activeColor="red" inactiveColor="blue" />,
  );
  const bars = [...screen.getByRole("progressbar").querySelectorAll("div")];
  // Counts the bars that share the first bar's colour, which works only while the first bar is
  // lit, as it is in both cases.
  expect(bars.filter(({ style }) => style.backgroundColor === bars[0]?.style.backgroundColor)).toHaveLength(
    lit,
  );
});
