import { View, type ViewProps } from "react-native";

/**
 * For what lies under an overlay. That stops fingers only: in a browser the Tab key and a screen reader
 * would still reach the controls beneath, unless they are `inert`.
 */
export function InertView(props: ViewProps & { inert: boolean }) {
  return <View {...props} />;
}
