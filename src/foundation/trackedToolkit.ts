// This folder holds what every screen and service builds on: texts, theme, formats, errors and diagnostics.
// This file is the UI toolkit as the app's own code sees it: React Native, except that its two press controls
// report every tap to analytics.
export * from "react-native";
export {
  TrackedPressable as Pressable,
  TrackedTouchable as TouchableOpacity,
} from "./diagnostics/trackedControls";
