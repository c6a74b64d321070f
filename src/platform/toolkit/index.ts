// What `import ... from "react-native"` means in the browser and in tests:
// react-native-web, plus what it leaves out or leaves empty.
export * from "react-native-web";
export { Alert } from "./Alert";
export { BackHandler } from "./BackHandler";

// Read at load by packages that also run on phones; there are no native modules here.
export const TurboModuleRegistry = { get: () => null, getEnforcing: () => ({}) };
export const InteractionManager = undefined;
