export * from "react-native-safe-area-context";
export { SafeAreaProvider, useSafeAreaInsets } from "./internal/SafeArea";
