// The whole app, started as its own page starts it, with handles to change its look under a standing scene.
import { useThemeStore } from "../../../src/foundation/theme/themeStore";
import { preparePlatform } from "../../../src/platform/start";
import { testPlatform } from "../../../src/platform/testing";
import { useLanguageStore } from "../../../src/session/language/languageStore";
import { launchApp } from "../../../src/shell/entry";
import { AUTH_ROUTES } from "../../../src/shell/navigation/tables/authRoutes";
import { MAIN_ROUTES, STAGE_ROUTES } from "../../../src/shell/navigation/tables/rootRoutes";
import { TAB_ROUTES } from "../../../src/shell/navigation/tables/tabRoutes";
import type { Form, Language } from "../../looks/stage/forms";

export { bundleOf } from "../../../src/foundation/i18n/bundles";
export { useBootstrapStore } from "../../../src/session/account/bootstrapStore";
export { reloadAppConfig } from "../../../src/session/config/appConfigStore";
export { inspect } from "../../looks/inspection/inspect";
export { findScreenReaderFaults } from "../../looks/inspection/screenReader";
export { testPlatform };

const launched = preparePlatform().then(launchApp);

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

export { currentRoute, openRoute } from "../../../src/shell/navigation/navigationRef";

export async function speak(language: Language): Promise<void> {
  await launched;
  useLanguageStore.getState().setChoice(language);
  await settle();
}

export async function wear({ palette, scheme, fontScale }: Form & { fontScale: number }): Promise<void> {
  useThemeStore.setState({ palette, mode: scheme });
  testPlatform.window.set({ fontScale });
  await settle();
}
export { fillPhotos } from "../../../bench/app/fillPhotos";
