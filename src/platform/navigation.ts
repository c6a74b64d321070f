export type {
  BottomTabBarProps,
  BottomTabNavigationOptions,
  BottomTabNavigationProp,
  BottomTabScreenProps,
} from "@react-navigation/bottom-tabs";
export { createBottomTabNavigator } from "@react-navigation/bottom-tabs";
export * from "@react-navigation/native";
export type { StackNavigationOptions, StackNavigationProp, StackScreenProps } from "@react-navigation/stack";
export { createStackNavigator } from "@react-navigation/stack";
export { NavigationContainer } from "./internal/NavigationContainer";
