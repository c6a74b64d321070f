/*
 * Lets an owner hold a draft as styled spans while the user edits it in place. Each render puts
 * the spans into the detached mirror through a portal, and a layout effect then hands the mirror's
 * element to the editor to show. What the user does goes the other way, from the editor through
 * the `on...` callbacks to the owner, whose next render closes the circle. In Node a plain
 * multiline `TextInput` stands in for the editable element, with the same editor attached.
 */
import "./internal/styledInput/styledInput.css";
import {
  type ReactNode,
  type RefAttributes,
  useEffectEvent,
  useImperativeHandle,
  useLayoutEffect,
  useReducer,
  useRef,
  useState,
} from "react";
import { createPortal } from "react-dom";
import type { StyleProp, TextStyle } from "react-native";
import { isNode } from "./internal/runtime";
import { attachEditor, type Editor } from "./internal/styledInput/editor";
import type { TextSelection } from "./internal/styledInput/selection";
import { Text, TextInput } from "./toolkit/Text";

export interface StyledTextInputHandle {
  focus(): void;
  blur(): void;
  isFocused(): boolean;
  clear(): void;
  setSelection(start: number, end: number): void;
  viewTag(): number;
}

export interface StyledTextInputProps {
  /** The draft as styled Text spans; their joined text is the value. */
  children: ReactNode;
  onChangeText(text: string): void;
  /** Always comes after the change of the text that has caused it. */
  onSelectionChange(selection: TextSelection): void;
  /** Enter on a desktop's keyboard, where Shift+Enter then breaks the line. */
  onSubmit?(): void;
  placeholder?: string;
  placeholderTextColor?: string;
  selectionColor?: string;
  cursorColor?: string;
  accessibilityLabel?: string;
  testID?: string;
  style?: StyleProp<TextStyle>;
  onFocus?(): void;
  onBlur?(): void;
}

let lastViewTag = 0;

/**
 * A text field that shows styled spans. React cannot own nodes that the browser edits, so it renders
 * the spans into a mirror outside the page, and the editor copies them over whenever they differ.
 */
export function StyledTextInput({
  ref,
  ...props
}: StyledTextInputProps & RefAttributes<StyledTextInputHandle>) {
  const [mirror] = useState(() => document.createElement("div"));
  // The initializer runs on mounting and not on later renders, so a field keeps its tag for life,
  // and no two fields of this module share one.
  const [viewTag] = useState(() => ++lastViewTag);
  const element = useRef<HTMLElement>(undefined);
  const editor = useRef<Editor>(undefined);
  const [, renderAnew] = useReducer((count: number) => count + 1, 0);

  // The editor is attached once and keeps these callbacks. As effect events they still reach the
  // props of the latest render.
  const onText = useEffectEvent((text: string) => props.onChangeText(text));
  const onSelection = useEffectEvent((selection: TextSelection) => props.onSelectionChange(selection));
  // The result tells the editor whether the owner takes Enter as a submit; without `onSubmit` it
  // is false.
  const onEnter = useEffectEvent(() => {
    props.onSubmit?.();
    return props.onSubmit !== undefined;
  });

  // Must stay above the effect that calls `show`: effects run in the order of their declaration,
  // and the first draft needs an editor to show it. The element's ref is already set by then.
  useLayoutEffect(() => {
    editor.current =
      element.current &&
      attachEditor(element.current, { onText, onSelection, onEnter, onEdited: renderAnew });
    return editor.current?.detach;
  }, []);

  // Has no dependency list on purpose. An owner that refuses an edit sets no state, so
  // `renderAnew` brings about the render after which this puts the accepted draft back.
  useLayoutEffect(() => {
    if (mirror.firstElementChild) editor.current?.show(mirror.firstElementChild);
  });

  useImperativeHandle(
    ref,
    () => ({
      focus: () => editor.current?.focus(),
      blur: () => element.current?.blur(),
      isFocused: () => document.activeElement === element.current,
      // An element without children stands for the empty text.
      clear: () => editor.current?.show(document.createElement("div")),
      setSelection: (start, end) => editor.current?.select({ start, end }),
      viewTag: () => viewTag,
    }),
    [viewTag],
  );

  const colors = {
    caretColor: props.cursorColor,
    "--placeholderColor": props.placeholderTextColor,
    "--selectionColor": props.selectionColor,
  };
  const fieldProps = {
    // The null that React passes on unmounting is ignored, so the last element stays in place.
    ref: (node: unknown) => {
      if (node instanceof HTMLElement) element.current = node;
    },
    accessibilityLabel: props.accessibilityLabel ?? props.placeholder,
    testID: props.testID,
    style: [colors, props.style],
    onFocus: () => props.onFocus?.(),
    onBlur: () => props.onBlur?.(),
  };
  const editableProps = {
    "aria-placeholder": props.placeholder,
    dataSet: { styledInput: true },
  };

  return (
    <>
      {isNode ? (
        <TextInput {...fieldProps} multiline placeholder={props.placeholder} />
      ) : (
        <Text {...fieldProps} {...editableProps} />
      )}
      {createPortal(<Text>{props.children}</Text>, mirror)}
    </>
  );
}
