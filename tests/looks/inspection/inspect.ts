import { findWeakContrast } from "./contrast";
import { findNamelessControls, findSmallTargets } from "./controls";
import { findCutTexts } from "./cutTexts";
import type { Finding } from "./finding";
import { frontLayer } from "./page";

/** Runs in the page, and judges what is in front. */
export function inspect(): Finding[] {
  const layer = frontLayer();
  return [findCutTexts, findSmallTargets, findWeakContrast, findNamelessControls].flatMap((find) =>
    find(layer),
  );
}
