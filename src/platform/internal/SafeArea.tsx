import { useContext } from "react";
import {
  type EdgeInsets,
  SafeAreaProvider as LibraryProvider,
  SafeAreaInsetsContext,
  type SafeAreaProviderProps,
} from "react-native-safe-area-context";
import { isNode } from "./runtime";
import { useWindowSettings } from "./windowSettings";

const NO_INSETS: EdgeInsets = { top: 0, right: 0, bottom: 0, left: 0 };

/** The library's provider; insets that a test has set hold over the measured ones. */
export function SafeAreaProvider({ children, ...props }: SafeAreaProviderProps) {
  // Without a browser there is nothing to measure, and the library's late answer would only disturb a test.
  if (isNode) return <EffectiveInsets>{children}</EffectiveInsets>;
  return (
    <LibraryProvider {...props}>
      <EffectiveInsets>{children}</EffectiveInsets>
    </LibraryProvider>
  );
}

function EffectiveInsets({ children }: Pick<SafeAreaProviderProps, "children">) {
  return <SafeAreaInsetsContext value={useSafeAreaInsets()}>{children}</SafeAreaInsetsContext>;
}

export function useSafeAreaInsets(): EdgeInsets {
  const measured = useContext(SafeAreaInsetsContext);
  return useWindowSettings((settings) => settings.insets) ?? measured ?? NO_INSETS;
}
