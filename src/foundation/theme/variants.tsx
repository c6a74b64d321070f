import type { ComponentType } from "react";
import { useTheme } from "./ThemeProvider";
import type { ThemePalette } from "./themeStore";

export type ByPalette<T> = Readonly<Record<ThemePalette, T>>;

export function useVariant<Table extends ByPalette<unknown>>(table: Table): Table[ThemePalette] {
  return table[useTheme().palette];
}

/** Takes one component for each look, and returns a component that draws the one for the current look. */
export function themed<Props extends object>(
  table: ByPalette<ComponentType<Props>>,
  displayName: string,
): ComponentType<Props> {
  // biome-ignore lint/correctness/noComponentHookFactories: callers make their component once, at module level
  function Themed(props: Props) {
    const Variant = useVariant(table);
    return <Variant {...props} />;
  }
  Themed.displayName = displayName;
  return Themed;
}
