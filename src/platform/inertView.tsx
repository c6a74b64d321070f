import { useLayoutEffect } from "react";
import { View, type ViewProps } from "react-native";
import { focusOnceShown } from "./internal/focusOnceShown";

/**
 * Wraps what lies under an overlay. An overlay stops only fingers: in a browser the Tab key and a screen
 * reader would still reach the controls beneath, unless they are `inert`. Whichever had the focus gets it back.
 */
export function InertView(props: ViewProps & { inert: boolean }) {
  const { inert } = props;
  useLayoutEffect(() => {
    const focused = inert && document.activeElement;
    if (focused instanceof HTMLElement && focused.closest("[inert]")) focusOnceShown(focused);
  }, [inert]);
  return <View {...props} />;
}
