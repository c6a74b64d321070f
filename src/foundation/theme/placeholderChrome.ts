import { useState } from "react";
import { TextInput, type TextInputProps } from "react-native";
import { create } from "../../platform/store";
import { patchRender, type Render } from "./patchRender";

// The colour is kept in a store, so that a change of theme also reaches inputs that nothing else redraws.
const usePlaceholderColor = create<{ color?: string }>()(() => ({}));

export function setPlaceholderColor(color: string): void {
  usePlaceholderColor.setState({ color });
}

/** The theme's colour unless the input has its own, and no placeholder while the input has focus. */
export function placeholderProps(props: TextInputProps, focused: boolean, color?: string): TextInputProps {
  return {
    ...props,
    placeholderTextColor: props.placeholderTextColor ?? color,
    placeholder: focused && props.placeholder ? "" : props.placeholder,
  };
}

function withPlaceholderChrome(render: Render<TextInputProps>): Render<TextInputProps> {
  // biome-ignore lint/correctness/noComponentHookFactories: a component is patched only once
  return function ThemedTextInput(props, ref) {
    const [focused, setFocused] = useState(false);
    const color = usePlaceholderColor((state) => state.color);
    return render(
      {
        ...placeholderProps(props, focused, color),
        onFocus(event) {
          setFocused(true);
          props.onFocus?.(event);
        },
        onBlur(event) {
          setFocused(false);
          props.onBlur?.(event);
        },
      },
      ref,
    );
  };
}

export function wrapPlaceholder(component: object): void {
  patchRender(component, "__zunaPlaceholder", withPlaceholderChrome);
}

export function installPlaceholderChrome(): void {
  wrapPlaceholder(TextInput);
}
