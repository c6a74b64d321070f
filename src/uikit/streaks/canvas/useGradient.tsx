import { useId } from "react";
import { Defs, LinearGradient, Stop } from "../../../platform/svg";
import type { Palette } from "../drawing/palettes";
import type { Point } from "../matrix";

/** A gradient across a drawing: its definition, to be put into the drawing, and the paint that names it. */
export function useGradient(name: string, [start, end]: Palette, [x1, y1]: Point, [x2, y2]: Point) {
  // Names are shared by the whole page, where each drawing has colours of its own.
  const id = name + useId().replace(/[^a-zA-Z0-9]/g, "");
  const definition = (
    <Defs>
      <LinearGradient id={id} gradientUnits="userSpaceOnUse" x1={x1} y1={y1} x2={x2} y2={y2}>
        <Stop offset={0} stopColor={start} />
        <Stop offset={1} stopColor={end} />
      </LinearGradient>
    </Defs>
  );
  return { definition, paint: `url(#${id})` };
}
