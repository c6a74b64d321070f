import { useEffect } from "react";
import { useAreScreensCovered } from "../../../foundation/inSight";
import { AccessibilityInfo } from "../../../foundation/trackedToolkit";
import type { StackNavigationOptions } from "../../../platform/navigation";
import { navigationRef } from "../navigationRef";

/** Names each page that comes to the front: the focus went with the one before, so a screen reader says nothing. */
export function useSpokenTitle(routeKey: string | undefined): void {
  const areCovered = useAreScreensCovered();
  useEffect(() => {
    const title = !areCovered && routeKey && titleInFront(routeKey);
    if (title) AccessibilityInfo.announceForAccessibility(title);
  }, [areCovered, routeKey]);
}

function titleInFront(routeKey: string): string | undefined {
  const route = navigationRef.getCurrentRoute();
  // A call that is declined uncovers the next page a moment before that is reported.
  if (route?.key !== routeKey) return;
  // A chat says whose it is.
  if (route.name === "ChatThread") return route.params.title;
  const options: StackNavigationOptions | undefined = navigationRef.getCurrentOptions();
  return options?.title;
}
