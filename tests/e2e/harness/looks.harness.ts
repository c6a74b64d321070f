// The whole app, started by its own page's script, with handles to change its look under a standing scene.
import "../../../src/shell/main";
import { useThemeStore } from "../../../src/foundation/theme/themeStore";
import { testPlatform } from "../../../src/platform/testing";
import { useLanguageStore } from "../../../src/session/language/languageStore";
import { currentRoute, openRoute } from "../../../src/shell/navigation/navigationRef";
import { AUTH_ROUTES } from "../../../src/shell/navigation/tables/authRoutes";
import { MAIN_ROUTES, STAGE_ROUTES } from "../../../src/shell/navigation/tables/rootRoutes";
import { TAB_ROUTES } from "../../../src/shell/navigation/tables/tabRoutes";
import type { Form, Language } from "../../looks/stage/forms";

export { bundleOf } from "../../../src/foundation/i18n/bundles";
export { useBootstrapStore } from "../../../src/session/account/bootstrapStore";
export { reloadAppConfig } from "../../../src/session/config/appConfigStore";
export { inspect } from "../../looks/inspection/inspect";
export { findScreenReaderFaults } from "../../looks/inspection/screenReader";
export { currentRoute, openRoute, testPlatform };

/** React draws in one frame, views measure themselves in the next, and are drawn again by the third. */
const SETTLING_FRAMES = 4;

async function settle(): Promise<void> {
  for (let frame = 0; frame < SETTLING_FRAMES; frame++) await new Promise(requestAnimationFrame);
  const finite = document
    .getAnimations()
    .filter(({ effect }) => effect?.getComputedTiming().endTime !== Infinity);
  await Promise.allSettled(finite.map(({ finished }) => finished));
}

/** "Auth" and "Main" only hold other routes. */
export const SCREEN_ROUTES = [STAGE_ROUTES, AUTH_ROUTES, MAIN_ROUTES, TAB_ROUTES]
  .flatMap(Object.keys)
  .filter((name) => name !== "Auth" && name !== "Main");

export async function speak(language: Language): Promise<void> {
  while (!currentRoute()) await new Promise(requestAnimationFrame);
  useLanguageStore.getState().setChoice(language);
  await settle();
}

export async function wear({ palette, scheme, fontScale }: Form & { fontScale: number }): Promise<void> {
  useThemeStore.setState({ palette, mode: scheme });
  testPlatform.window.set({ fontScale });
  await settle();
}
export { fillPhotos } from "../../../bench/app/fillPhotos";
