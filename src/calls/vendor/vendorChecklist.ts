/*
 * Turns the kind of phone into what the setup screen shows: a lead text, the steps in display
 * order with the function that opens each setting, and a hint for when the maker's screen stays
 * shut. Texts are translated while the list is being built, so the result holds finished strings.
 */
import type { TextKey } from "../../foundation/i18n/bundles";
import { t } from "../../foundation/i18n/translate";
import {
  type OpenerResult,
  openAppLaunchSettings,
  openAutostartSettings,
  openBackgroundPopupSettings,
  openVendorBackgroundSettings,
  type VendorKind,
} from "./vendorSetup";

export interface VendorStep {
  id: string;
  title: string;
  text: string;
  open(): Promise<OpenerResult>;
}

export interface VendorChecklist {
  lead: string;
  steps: VendorStep[];
  /** Where to look when the maker's own screen could not be opened. */
  fallbackHint: string;
}

/**
 * Takes text keys rather than strings, so a mistyped key fails to compile.
 */
function step(id: string, title: TextKey, text: TextKey, open: VendorStep["open"]): VendorStep {
  return { id, title: t(title), text: t(text), open };
}

function stepsFor(kind: VendorKind): VendorStep[] {
  // `open` is called without arguments, so the kind is bound here for the makers that share this
  // opener.
  const openBackground = () => openVendorBackgroundSettings(kind);
  // There is no default branch: under strict checks, a kind added to `VendorKind` without its own
  // case stops this function from compiling.
  switch (kind) {
    case "miui":
      return [
        step(
          "autostart",
          "vendorPermissions.autostartTitle",
          "vendorPermissions.autostartText",
          openAutostartSettings,
        ),
        step(
          "popup",
          "vendorPermissions.popupTitle",
          "vendorPermissions.popupText",
          openBackgroundPopupSettings,
        ),
      ];
    case "emui":
      return [
        step(
          "launch",
          "vendorPermissions.emui.launchTitle",
          "vendorPermissions.emui.launchText",
          openAppLaunchSettings,
        ),
      ];
    case "coloros":
      return [
        step(
          "autostart",
          "vendorPermissions.autostartTitle",
          "vendorPermissions.coloros.autostartText",
          openBackground,
        ),
      ];
    case "vivo":
      return [
        step(
          "background",
          "vendorPermissions.vivo.backgroundTitle",
          "vendorPermissions.vivo.backgroundText",
          openBackground,
        ),
      ];
    case "samsung":
      return [
        step(
          "sleeping",
          "vendorPermissions.samsung.sleepTitle",
          "vendorPermissions.samsung.sleepText",
          openBackground,
        ),
      ];
  }
}

export function vendorChecklist(kind: VendorKind): VendorChecklist {
  // The "miui" texts sit directly under "vendorPermissions", the others one level deeper:
  // "samsung" reads "vendorPermissions.samsung.lead". The `as const` keeps the literal type, so
  // the composed keys are still checked.
  const family = kind === "miui" ? "vendorPermissions" : (`vendorPermissions.${kind}` as const);
  return { lead: t(`${family}.lead`), steps: stepsFor(kind), fallbackHint: t(`${family}.fallbackHint`) };
}
