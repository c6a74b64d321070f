import { useEffect } from "react";
import { useIsFocused } from "../platform/navigation";
import { useMainNavigation } from "./routes";

/**
 * Closes the calling screen when what it shows is gone. One that others cover waits until the user comes back to it:
 * they may be writing in a chat above it.
 */
export function useCloseWhen(isGone: boolean): void {
  const navigation = useMainNavigation();
  const mustClose = useIsFocused() && isGone;
  useEffect(() => {
    if (mustClose) navigation.goBack();
  }, [navigation, mustClose]);
}
