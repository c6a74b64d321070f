// What `import … from "react-native"` means to the app, in the browser and in tests:
// react-native-web, plus what it leaves out or leaves empty.
export { AccessibilityInfo } from "./AccessibilityInfo";
export { ActionSheetIOS } from "./ActionSheetIOS";
export { ActivityIndicator } from "./ActivityIndicator";
export { Alert } from "./Alert";
export { Animated } from "./Animated";
export { Appearance, useColorScheme } from "./Appearance";
export { AppState } from "./AppState";
export { BackHandler } from "./BackHandler";
export { Dimensions, PixelRatio, useWindowDimensions } from "./Dimensions";
export * from "./forLibraries";
export { Image } from "./Image";
export { Keyboard } from "./Keyboard";
export { Linking } from "./Linking";
export { Modal } from "./Modal";
export { RefreshControl } from "./RefreshControl";
export { Share } from "./Share";
export { Text, TextInput } from "./Text";
export { ToastAndroid } from "./ToastAndroid";
export { Pressable, TouchableOpacity, View } from "./views";
