import { type ComponentRef, forwardRef } from "react";
import type { PressableProps, TouchableOpacityProps, ViewProps } from "react-native";
import {
  Pressable as WebPressable,
  TouchableOpacity as WebTouchableOpacity,
  View as WebView,
} from "react-native-web";
import { withAria } from "./aria";

type Host = ComponentRef<typeof WebView>;

export const View = forwardRef<Host, ViewProps>(function View(props, ref) {
  return <WebView {...withAria(props)} ref={ref} />;
});

export const Pressable = forwardRef<Host, PressableProps>(function Pressable(props, ref) {
  return <WebPressable {...withAria(props)} ref={ref} />;
});

export const TouchableOpacity = forwardRef<Host, TouchableOpacityProps>(
  function TouchableOpacity(props, ref) {
    return <WebTouchableOpacity {...withAria(props)} ref={ref} />;
  },
);
