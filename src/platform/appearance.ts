import { useLayerAppearance } from "./internal/layerAppearance";
import { keepLook, type PageLook } from "./internal/page/look";

/** The language and the scheme of what the layer shows by itself: alerts, toasts, prompts, the page. */
export function setAppearance(appearance: Omit<PageLook, "squareCorners">): void {
  useLayerAppearance.setState(appearance);
  keepLook(appearance);
}
