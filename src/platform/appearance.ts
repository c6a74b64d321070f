import { type LayerAppearance, useLayerAppearance } from "./internal/layerAppearance";
import { keepLook } from "./internal/page/look";

/** The language and the scheme of what the layer shows by itself: alerts, toasts, prompts, the page. */
export function setAppearance(appearance: LayerAppearance): void {
  useLayerAppearance.setState(appearance);
  keepLook(appearance);
}
