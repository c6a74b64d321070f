import { useEffect } from "react";
import { AccessibilityInfo } from "../../../foundation/trackedToolkit";
import type { StackNavigationOptions } from "../../../platform/navigation";
import { navigationRef } from "../navigationRef";

/** Names each page that comes to the front: the focus went with the one before, so a screen reader says nothing. */
export function useSpokenTitle(routeKey: string | undefined): void {
  useEffect(() => {
    const title = routeKey && titleInFront();
    if (title) AccessibilityInfo.announceForAccessibility(title);
  }, [routeKey]);
}

function titleInFront(): string | undefined {
  const route = navigationRef.getCurrentRoute();
  // A chat says whose it is.
  if (route?.name === "ChatThread") return route.params.title;
  const options: StackNavigationOptions | undefined = navigationRef.getCurrentOptions();
  return options?.title;
}
