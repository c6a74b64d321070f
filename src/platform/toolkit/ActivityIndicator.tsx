import type { ActivityIndicatorProps } from "react-native";
import { ActivityIndicator as WebActivityIndicator } from "react-native-web";
import { texts } from "../internal/texts";

/** A phone's screen reader names a spinner by itself; a browser's needs the word. */
export function ActivityIndicator(props: ActivityIndicatorProps) {
  return <WebActivityIndicator aria-label={props.accessibilityLabel ?? texts().loading} {...props} />;
}
