import {
  NavigationContainer as LibraryContainer,
  type NavigationContainerRef,
} from "@react-navigation/native";
import { type ComponentProps, type Ref, type RefCallback, useEffect, useMemo, useRef, useState } from "react";
import { enableScreens } from "react-native-screens";
import { claimBack } from "./backButton";

type Props<Routes extends object> = ComponentProps<typeof LibraryContainer<Routes>>;

/** Route names are not for the tab's title. */
const KEEP_TITLE = { enabled: false };

/** The library's container, which in a browser does not listen to the back button by itself. */
export function NavigationContainer<Routes extends object = ReactNavigation.RootParamList>({
  ref,
  ...props
}: Props<Routes>) {
  // Hides the tabs that were left. Otherwise they only lie beneath, where the Tab key still finds their buttons.
  useState(() => enableScreens());
  const navigator = useRef<NavigationContainerRef<Routes>>(null);
  const setNavigator = useMemo(() => joinRefs(navigator, ref), [ref]);

  useEffect(() => {
    const goBack = () => {
      if (!navigator.current?.canGoBack()) return false;
      navigator.current.goBack();
      return true;
    };
    return claimBack("navigator", goBack).remove;
  }, []);

  return <LibraryContainer<Routes> documentTitle={KEEP_TITLE} {...props} ref={setNavigator} />;
}

function joinRefs<Value>(...refs: (Ref<Value> | undefined)[]): RefCallback<Value> {
  return (value) => {
    for (const ref of refs) {
      if (typeof ref === "function") ref(value);
      else if (ref) ref.current = value;
    }
  };
}
