import { type ComponentRef, createContext, forwardRef, useCallback, useContext, useMemo } from "react";
import type { TextInputProps, TextProps, TextStyle } from "react-native";
import { StyleSheet, Text as WebText, TextInput as WebTextInput } from "react-native-web";
import { focusOnceShown, takesFocus } from "../internal/focusOnceShown";
import { keepCaret } from "../internal/keepCaret";
import { isNode } from "../internal/runtime";
import { useWindowSettings, type WindowSettings } from "../internal/windowSettings";
import { SYSTEM_FONT } from "../systemFonts";
import { withAria } from "./aria";
import { FittedText } from "./FittedText";
import { type FontScaling, fontFactor, scaleFont } from "./fontScale";
import { LongPressText } from "./longPress";

/** How the enclosing text scales; its spans do the same unless they say otherwise. */
const EnclosingText = createContext<FontScaling | undefined>(undefined);

const selectFontScale = (settings: WindowSettings) => settings.fontScale;

const base = StyleSheet.create({ font: { fontFamily: SYSTEM_FONT } });

/** Lines of about one length. The toolkit's types do not know the property. */
const BALANCED = { textWrapStyle: "balance" } as TextStyle;
/** A name in Hebrew or Arabic letters would stand at the far end of its line, away from the picture that it belongs to. */
const BESIDE_ITS_PICTURE = { textAlign: "left" } as const;
/**
 * Direction characters before a link would else turn its address around, until it reads as another site's. And a message
 * that begins with the mention of an Arabic name would run from right to left, whatever its language.
 */
const ISOLATED = { dir: "auto" } as const;

/** Enter follows a link that has the focus, and does not press the row or the checkbox that it stands in. */
function linkKeys({ accessibilityRole, onPress }: TextProps): TextProps | undefined {
  if (accessibilityRole !== "link" || !onPress) return undefined;
  return {
    onKeyDown(event) {
      const { key } = event.nativeEvent;
      if (key === "Enter" || key === " ") event.stopPropagation();
      if (key === "Enter" && event.currentTarget instanceof HTMLElement) event.currentTarget.click();
    },
  };
}

/** React's own `autoFocus` comes too early for a field on a screen that is about to show. */
function focusIfStillHidden(field: unknown): void {
  if (field instanceof HTMLElement && !isNode && !takesFocus(field)) focusOnceShown(field);
}

// Both are made by `forwardRef` for the sake of its `render`, which the theme wraps.

export const Text = forwardRef<ComponentRef<typeof WebText>, TextProps>(function Text(props, ref) {
  const enclosing = useContext(EnclosingText);
  const allowFontScaling = props.allowFontScaling ?? enclosing?.allowFontScaling;
  const maxFontSizeMultiplier = props.maxFontSizeMultiplier ?? enclosing?.maxFontSizeMultiplier;
  const scaling = useMemo(
    () => ({ allowFontScaling, maxFontSizeMultiplier }),
    [allowFontScaling, maxFontSizeMultiplier],
  );
  const factor = fontFactor(useWindowSettings(selectFontScale), scaling);
  const style = scaleFont(props.style, factor, enclosing !== undefined);
  const Host = props.adjustsFontSizeToFit ? FittedText : props.onLongPress ? LongPressText : WebText;
  return (
    <EnclosingText value={scaling}>
      <Host
        {...withAria(props)}
        {...linkKeys(props)}
        {...(props.accessibilityRole === "link" && ISOLATED)}
        ref={ref}
        style={[
          !enclosing && base.font,
          props.numberOfLines === 1 && BESIDE_ITS_PICTURE,
          props.textBreakStrategy === "balanced" && BALANCED,
          style,
        ]}
      />
    </EnclosingText>
  );
});

export const TextInput = Object.assign(
  forwardRef<ComponentRef<typeof WebTextInput>, TextInputProps>(function TextInput(props, ref) {
    const factor = fontFactor(useWindowSettings(selectFontScale), props);
    // A phone marks the focused field by its caret alone, in the colour that the app asks for.
    const caret = {
      outlineWidth: 0,
      outlineStyle: "solid",
      caretColor: props.cursorColor ?? props.selectionColor,
    } as const;
    const { autoFocus } = props;
    const hold = useCallback(
      (field: ComponentRef<typeof WebTextInput> | null) => {
        if (typeof ref === "function") ref(field);
        else if (ref) ref.current = field;
        if (autoFocus) focusIfStillHidden(field);
      },
      [ref, autoFocus],
    );
    return (
      <WebTextInput
        {...withAria(props)}
        ref={hold}
        onChange={(event) => {
          if (event.currentTarget instanceof HTMLInputElement) keepCaret(event.currentTarget);
          props.onChange?.(event);
        }}
        style={[base.font, caret, scaleFont(props.style, factor)]}
      />
    );
  }),
  { State: WebTextInput.State },
);
