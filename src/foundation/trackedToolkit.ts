// The UI toolkit as the app's own code sees it: the same in all but its two press controls,
// which report every tap to analytics.
export * from "react-native";
export {
  TrackedPressable as Pressable,
  TrackedTouchable as TouchableOpacity,
} from "./diagnostics/trackedControls";
