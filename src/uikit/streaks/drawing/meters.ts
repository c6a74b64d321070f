/*
 * Builds the two meters, whose cells or bars are lit from the same list and tagged by index. Stage
 * 6 has no sixth cell and adds a bolt or a star instead, though not when gray.
 */
import type { Stage } from "../streakView";
import { fill, type GlyphNode, neon, solid, tagged, twinkling } from "./nodes";
import { star } from "./shapes";

// The battery and the signal bars both light one of five cells for each stage.

const CELLS = [0, 1, 2, 3, 4];

const BATTERY_BODY = "M16 32H80Q86 32 86 38V62Q86 68 80 68H16Q10 68 10 62V38Q10 32 16 32Z";
const BOLT = "M54 16L32 54H48L42 86L70 42H53Z";
const BAR_WIDTH = 7;

/** A streak that is not alive is down to its last cell. */
export function litCells(stage: Stage, gray: boolean): number[] {
  // Slicing past the end is harmless: stage 6 still yields five cells.
  return CELLS.slice(0, gray ? 1 : stage);
}

export function batteryNodes(stage: Stage, gray: boolean): GlyphNode[] {
  // The background copy comes first, to cut the bolt's shape out of the cells below it.
  const bolt = [solid(BOLT, "background"), ...tagged("star0", fill(BOLT, 0.35), neon(BOLT, 2.2))];
  return [
    neon(BATTERY_BODY),
    neon("M90 43V57", 3),
    ...litCells(stage, gray).flatMap(batteryCell),
    ...(stage === 6 && !gray ? bolt : []),
  ];
}

function batteryCell(index: number): GlyphNode[] {
  // The last cell starts at 16 + 13.6 × 4 = 70.4 and ends at 80.8, short of the body's edge at 86.
  const x = 16 + 13.6 * index;
  return tagged(
    `cell${index}`,
    { kind: "rect", x, y: 38, width: 10.4, height: 24, rx: 2, opacity: 0.22 },
    { kind: "rect", x: x + 1.5, y: 39.5, width: 7.4, height: 21, rx: 1.5 },
  );
}

export function signalNodes(stage: Stage, gray: boolean): GlyphNode[] {
  const lit = litCells(stage, gray);
  const bars = CELLS.flatMap((index): GlyphNode[] => {
    // Bars share their foot at y = 86 and grow by 13: the first is 14 long, the fifth 66.
    const d = `M${14 + 15 * index} 86V${72 - 13 * index}`;
    if (lit.includes(index)) return tagged(`cell${index}`, neon(d, BAR_WIDTH));
    return [{ kind: "stroke", d, w: BAR_WIDTH, color: "dim" }];
  });
  return [...bars, ...(stage === 6 && !gray ? twinkling(star(88, 16, 7)) : [])];
}
