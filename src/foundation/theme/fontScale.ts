import { Text, TextInput, useWindowDimensions } from "react-native";
import { patchRender } from "./patchRender";

/** How far the system's font size setting may enlarge a text before layouts break. */
export const MAX_FONT_SCALE = 1.3;

interface FontScaleProps {
  maxFontSizeMultiplier?: number | null;
}

export function scaledLineHeight(lineHeight: number, fontScale: number): number {
  return Math.ceil(lineHeight * Math.min(Math.max(fontScale, 1), MAX_FONT_SCALE));
}

/** For a line height that is fixed in points and has to grow with the font. */
export function useScaledLineHeight(lineHeight: number): number {
  return scaledLineHeight(lineHeight, useWindowDimensions().fontScale);
}

export function withFontScaleCap<Props extends FontScaleProps>(props: Props): Props {
  return typeof props.maxFontSizeMultiplier === "number"
    ? props
    : { ...props, maxFontSizeMultiplier: MAX_FONT_SCALE };
}

export function wrapFontScaleCap(component: object): void {
  patchRender<FontScaleProps>(
    component,
    "__zunaFontCap",
    (render) => (props, ref) => render(withFontScaleCap(props), ref),
  );
}

export function installFontScaleCap(): void {
  wrapFontScaleCap(Text);
  wrapFontScaleCap(TextInput);
}
