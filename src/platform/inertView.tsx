import { View, type ViewProps } from "react-native";

/**
 * Wraps what lies under an overlay. An overlay stops only fingers: in a browser the Tab key and a screen
 * reader would still reach the controls beneath, unless they are `inert`.
 */
export function InertView(props: ViewProps & { inert: boolean }) {
  return <View {...props} />;
}
