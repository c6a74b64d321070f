// A gallery of the UI kit. `show("rows", "console", "dark")` puts one of its pages on the screen.
import { createRoot } from "react-dom/client";
import { View } from "react-native";
import { registerAllBundles } from "../../../src/foundation/i18n/registerAllBundles";
import { ThemeProvider, useTheme } from "../../../src/foundation/theme";
import { installThemePatches } from "../../../src/foundation/theme/installThemePatches";
import { type ColorScheme, type ThemePalette, useThemeStore } from "../../../src/foundation/theme/themeStore";
import { initDevicePerformance } from "../../../src/uikit/device/devicePerformance";
import { controlPages } from "./kit/controlPages";
import { framePages } from "./kit/framePages";

export { heard } from "./kit/heard";

/**
 * Page names share one namespace, and on an equal key the frame page would replace the control
 * page.
 */
const PAGES = { ...controlPages, ...framePages };
type PageName = keyof typeof PAGES;

/**
 * Object.keys gives plain strings, hence the cast. A page added to either set appears here by
 * itself.
 */
export const pageNames = Object.keys(PAGES) as PageName[];

registerAllBundles();
installThemePatches();
initDevicePerformance();
const root = createRoot(document.querySelector("#root") ?? document.body);

export function show(name: PageName, palette: ThemePalette = "zuna", scheme: ColorScheme = "light") {
  // Palette and scheme are set before the render, so a new page is drawn in the right colors from
  // the start.
  useThemeStore.getState().setPalette(palette);
  useThemeStore.getState().setMode(scheme);
  // The key remounts the gallery when the name changes, which resets the page's state. Showing the
  // same page in another theme keeps what was typed or chosen in it.
  root.render(
    <ThemeProvider>
      <Gallery key={name} name={name} />
    </ThemeProvider>,
  );
}

function Gallery({ name }: { name: PageName }) {
  const Page = PAGES[name];
  return (
    <View testID={name} style={{ flex: 1, backgroundColor: useTheme().colors.background }}>
      <Page />
    </View>
  );
}
