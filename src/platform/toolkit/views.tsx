/*
 * Wraps three react-native-web components so that, between them, they gain ARIA attributes, a
 * wider touch area, press locations and further ways to long-press. Each hands its props to
 * helpers and spreads the results onto the web component, where a later spread wins over an
 * earlier one.
 */
import { type ComponentRef, forwardRef } from "react";
import type {
  PressableProps,
  PressableStateCallbackType,
  TouchableOpacityProps,
  ViewProps,
} from "react-native";
import {
  Pressable as WebPressable,
  TouchableOpacity as WebTouchableOpacity,
  View as WebView,
} from "react-native-web";
import { adjustableKeys } from "./adjustable";
import { withAria } from "./aria";
import { contextMenuAsLongPress, enterAsLongPress, withoutClickOnLift } from "./longPress";
import { withPressLocation, withTouchArea } from "./touchArea";

type Host = ComponentRef<typeof WebView>;

/** The page lays a veil over a marked control under the mouse. A backdrop is none; a row leaves its role to its texts. */
function hoverMark(props: PressableProps | TouchableOpacityProps) {
  const isRow = "tabIndex" in props && props.tabIndex === -1 && !props["aria-hidden"];
  const isControl = isRow || props.role || props.accessibilityRole;
  // Spreading undefined adds nothing. A mark replaces the `dataSet` of an earlier spread, so the
  // caller's entries are copied into it first.
  return props.onPress && isControl
    ? { dataSet: { ...("dataSet" in props && props.dataSet), pressable: true } }
    : undefined;
}

export const View = forwardRef<Host, ViewProps>(function View(props, ref) {
  return <WebView {...adjustableKeys(props)} {...withAria(props)} ref={ref} />;
});

export const Pressable = forwardRef<Host, PressableProps>(function Pressable(props, ref) {
  const { children, hitSlop, onPress } = props;
  // A disabled control gets no long press from the context menu or Enter, and one with `onPress`
  // leaves Enter to that. The wrapped `onPress` and `onLongPress` stand after the spreads, since
  // they must replace the bare handlers. A function as children is called per state, and its
  // result gets the touch area too.
  return (
    <WebPressable
      {...contextMenuAsLongPress(props.disabled ? undefined : props.onLongPress)}
      {...enterAsLongPress(props.disabled || onPress ? undefined : props.onLongPress)}
      {...withAria(props)}
      {...hoverMark(props)}
      onPress={withPressLocation(onPress ?? undefined)}
      onLongPress={withoutClickOnLift(props.onLongPress)}
      ref={ref}
    >
      {typeof children === "function"
        ? (state: PressableStateCallbackType) => withTouchArea(hitSlop, children(state))
        : withTouchArea(hitSlop, children)}
    </WebPressable>
  );
});

export const TouchableOpacity = forwardRef<Host, TouchableOpacityProps>(
  function TouchableOpacity(props, ref) {
    return (
      <WebTouchableOpacity {...withAria(props)} {...hoverMark(props)} ref={ref}>
        {withTouchArea(props.hitSlop, props.children)}
      </WebTouchableOpacity>
    );
  },
);
