import { installConsoleChrome } from "./consoleChrome";
import { installFontScaleCap } from "./fontScale";
import { installPlaceholderChrome } from "./placeholderChrome";

/** Must run before the first screen is drawn: an input that is already mounted cannot gain hooks. */
export function installThemePatches(): void {
  installConsoleChrome();
  installFontScaleCap();
  installPlaceholderChrome();
}
