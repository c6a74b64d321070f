import { wait } from "./clock";
import { isInOutline } from "./internal/desk/outline";
import { useLayerAppearance } from "./internal/layerAppearance";
import { shieldWindowsFromDoublePresses } from "./internal/page/doublePress";
import { refuseDroppedFiles } from "./internal/page/droppedFiles";
import { element } from "./internal/page/element";
import { placeFocusRings } from "./internal/page/focusRing";
import { lastLook, wearLook } from "./internal/page/look";
import { keepPressesOnRedrawnControls } from "./internal/page/redrawnPress";
import { keepUndoInFocusedField } from "./internal/page/strayUndo";
import { scrollMoreByWheel } from "./internal/page/wheel";
import { profile } from "./internal/profile";
import { texts } from "./internal/texts";
import { useWindowSettings } from "./internal/windowSettings";
import { SYSTEM_FONT } from "./systemFonts";

export { hasPhoneRunBefore } from "./internal/page/look";

/** A phone that lies on its side is wide too, but not so high. */
const WIDER_THAN_A_PHONE = "(min-width: 600px) and (min-height: 480px)";

/** The offer to show the app as a phone stands where a phone has its status bar, of which all screens keep clear. */
const OFFER_INSETS = { top: 48, right: 0, bottom: 0, left: 0 };

/** Gives the page the look that this phone had last, long before the app can. */
export function dressPage(): void {
  const look = lastLook();
  wearLook(look);
  useLayerAppearance.setState({ language: look.language, dark: look.dark });
  document.title = `Zuna · ${profile}`;
  placeFocusRings();
  scrollMoreByWheel();
  shieldWindowsFromDoublePresses();
  keepPressesOnRedrawnControls();
  keepUndoInFocusedField();
  refuseDroppedFiles();
}

/** A script that fails every time would otherwise have the page loaded anew without a rest. */
const SHORTEST_VISIT_MS = 10_000;
const ANSWER_TIMEOUT_MS = 10_000;
const ASK_AGAIN_MS = 2_000;

const isServerThere = () =>
  fetch("/", { cache: "no-store", signal: AbortSignal.timeout(ANSWER_TIMEOUT_MS) }).then(
    ({ ok }) => ok,
    () => false,
  );

/**
 * For a script without which the page shows nothing. A browser may remember for the whole visit that it broke off, so
 * the page is loaded anew, once the server answers.
 */
export async function startOver(error: unknown): Promise<never> {
  console.warn("[platform] the page could not start:", error);
  await wait(SHORTEST_VISIT_MS - performance.now());
  while (!(await isServerThere())) await wait(ASK_AGAIN_MS);
  location.reload();
  return new Promise<never>(() => {});
}

export function needsDesk(): boolean {
  return !isInOutline && matchMedia(WIDER_THAN_A_PHONE).matches;
}

/** The app then runs in the desk's frames, and not in this page. */
export async function openDesk(): Promise<void> {
  (await import("./internal/desk/desk").catch(startOver)).openDesk();
}

/** Moving a running app into an outline takes a reload, which would end a call: so it is only offered. */
export function offerDeskWhenWidened(): void {
  if (isInOutline) return;
  const offer = element("button", { className: "widened", onclick: () => location.reload() });
  matchMedia(WIDER_THAN_A_PHONE).onchange = ({ matches }) => {
    offer.textContent = texts().showAsPhone;
    if (matches) document.querySelector("main")?.append(offer);
    else offer.remove();
    useWindowSettings.setState({ insets: matches ? OFFER_INSETS : undefined });
  };
}

/** Texts that are measured before their font has come would be cut or shrunk wrongly. Never fails. */
export async function loadSystemFont(): Promise<void> {
  await document.fonts
    .load(`1em ${SYSTEM_FONT}`, "Zя")
    .catch((error: unknown) => console.warn("[platform] font not loaded:", error));
}
