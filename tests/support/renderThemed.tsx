import { render } from "@testing-library/react";
import type { ReactNode } from "react";
import { ThemeProvider } from "../../src/foundation/theme";
import { type ThemePalette, useThemeStore } from "../../src/foundation/theme/themeStore";

/** Draws a piece of a screen in one look. */
export function renderThemed(element: ReactNode, palette: ThemePalette = "zuna") {
  useThemeStore.setState({ palette, mode: "system" });
  return render(element, { wrapper: ThemeProvider });
}
