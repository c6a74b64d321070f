import type { NativeModule } from "../nativeModule";

/** What tests put in the place of a module, by its name; null takes the module away. */
export const replacedModules = new Map<string, unknown>();

export function defineNativeModule<T>(name: string, implementation: T | null): NativeModule<T> {
  return {
    get: () => (replacedModules.has(name) ? (replacedModules.get(name) as T | null) : implementation),
  };
}
