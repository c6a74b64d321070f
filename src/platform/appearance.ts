import { type LayerAppearance, useLayerAppearance } from "./internal/layerAppearance";

/** The language and the scheme of what the layer shows by itself: alerts, toasts, prompts. */
export function setAppearance(appearance: LayerAppearance): void {
  useLayerAppearance.setState(appearance);
}
