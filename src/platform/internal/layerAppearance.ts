/*
 * Shares language and darkness through a store that starts Russian and light.
 */
import { create } from "../store";

export interface LayerAppearance {
  language: string;
  dark: boolean;
}

export const useLayerAppearance = create<LayerAppearance>()(() => ({ language: "ru", dark: false }));
