// What `import … from "react-native"` means to packages. They are bundled ahead together with all
// that they import, so this file holds no state and imports nothing of the app: it would exist twice.
export * from "react-native-web";

// Read at load by packages that also run on phones; there are no native modules here.
export const TurboModuleRegistry = { get: () => null, getEnforcing: () => ({}) };
export const InteractionManager = undefined;
