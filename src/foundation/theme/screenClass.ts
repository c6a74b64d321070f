/*
 * Sorts the window into two classes and picks the matching entry from a table, again whenever the
 * window's size changes.
 */
import { useWindowDimensions } from "react-native";

export type ScreenClass = "compact" | "regular";
export type ByScreen<T> = Readonly<Record<ScreenClass, T>>;

export const COMPACT_MAX_WIDTH_DP = 360;
export const COMPACT_MAX_HEIGHT_DP = 640;

/**
 * One short side is enough: 400 × 639 is compact, while 360 × 640, exactly at both limits, is
 * regular.
 */
export function screenClassFor({ width, height }: { width: number; height: number }): ScreenClass {
  return width < COMPACT_MAX_WIDTH_DP || height < COMPACT_MAX_HEIGHT_DP ? "compact" : "regular";
}

export function useScreenClass(): ScreenClass {
  return screenClassFor(useWindowDimensions());
}

export function useByScreen<Table extends ByScreen<unknown>>(table: Table): Table[ScreenClass] {
  return table[useScreenClass()];
}
