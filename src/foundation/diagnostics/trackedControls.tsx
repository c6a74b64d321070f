/*
 * Wraps React Native's two press controls so that a press is reported to analytics before the
 * screen's own handler runs. The wrapper hands on the props as they came, except `onPress`.
 */
import { type ComponentType, useMemo } from "react";
import { type GestureResponderEvent, Pressable, TouchableOpacity } from "react-native";
import { type ClickKind, trackClick } from "./analytics";

interface PressProps {
  onPress?: ((event: GestureResponderEvent) => unknown) | null;
  testID?: string | null;
  accessibilityLabel?: string | null;
}

function tracked<Props extends PressProps>(Control: ComponentType<Props>, kind: ClickKind) {
  function Tracked(props: Props) {
    const { onPress } = props;
    const id = props.testID || props.accessibilityLabel || undefined;
    // Without a handler this stays null or undefined, so the control gets nothing to call and no
    // click is counted.
    const trackAndPress = useMemo(
      () =>
        onPress &&
        ((event: GestureResponderEvent) => {
          trackClick(kind, id);
          return onPress(event);
        }),
      [onPress, id],
    );
    return <Control {...props} onPress={trackAndPress} />;
  }
  Tracked.displayName = `Tracked(${kind})`;
  return Tracked;
}

export const TrackedPressable = tracked(Pressable, "pressable");
export const TrackedTouchable = tracked(TouchableOpacity, "touchable");
