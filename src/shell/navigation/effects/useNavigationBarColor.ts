/*
 * Paints the system's navigation bar to match the screen: a call decides first, then the kind of
 * route, then the plain background. The choice is a pure function; the hook feeds it from the
 * theme and the call state, and repaints when the result changes or the app returns to the front.
 */
import { useEffect } from "react";
import { CALL_UI } from "../../../calls/conference/callUi";
import type { ActiveCallRecord } from "../../../calls/state/callStore";
import { onForeground } from "../../../foundation/onForeground";
import { type ThemeColors, useTheme } from "../../../foundation/theme";
import { setNavigationBarTheme } from "../../../uikit/modals/systemBars";
import { useCalls } from "../../useCalls";

type CallKind = "group" | "direct" | "none";

/** What lies at the bottom of the two call screens. */
const CALL_COLORS = { group: CALL_UI.groupBarBg, direct: CALL_UI.audioBg };
const TABS = ["Chats", "Contacts", "Calls", "Settings"];
const THREADS = ["ChatThread", "ServiceChat"];

/** The system's bar continues whatever is drawn just above it. */
export function navigationBarColorFor(
  route: string | undefined,
  call: CallKind,
  colors: ThemeColors,
): string {
  // A direct call over the route `Chats` gives `audioBg`, not `tabBar`. Without a call, an
  // undefined route falls through to `background`.
  if (call !== "none") return CALL_COLORS[call];
  if (route && TABS.includes(route)) return colors.tabBar;
  return route && THREADS.includes(route) ? colors.surface : colors.background;
}

export function useNavigationBarColor(route: string | undefined): void {
  const { colors, scheme } = useTheme();
  const call = kindOf(useCalls().activeCall);
  const color = navigationBarColorFor(route, call, colors);
  // During a call the icons are light in either scheme, because the call's colours do not come
  // from the theme.
  const navigationBarLightIcons = call !== "none" || scheme === "dark";

  useEffect(() => {
    const paint = () => void setNavigationBarTheme(color, navigationBarLightIcons);
    paint();
    // The system forgets the colour while another app is in front.
    return onForeground(paint);
  }, [color, navigationBarLightIcons]);
}

function kindOf(call: ActiveCallRecord | null): CallKind {
  if (!call) return "none";
  return call.type === "groupCall" ? "group" : "direct";
}
