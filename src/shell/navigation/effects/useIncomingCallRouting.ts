import { useEffect } from "react";
import type { Calls } from "../../../calls/state/callStore";
import { CommonActions } from "../../../platform/navigation";
import { useCalls } from "../../useCalls";
import { navigationRef } from "../navigationRef";

type RingingRoute = "IncomingCall" | "IncomingGroupCall";

const isRinging = ({ name }: { name: string }) => name === "IncomingCall" || name === "IncomingGroupCall";

/** While a call rings, its screen lies on top, whatever else opens. When none does, no such screen is left. */
export function useIncomingCallRouting(isInMain: boolean): void {
  const wanted = ringingRoute(useCalls());
  useEffect(() => {
    if (!isInMain) return;
    arrange(wanted);
    return navigationRef.addListener("state", () => arrange(wanted));
  }, [isInMain, wanted]);
}

/** A call from one person wins over a group's invite, and a call in progress over both. */
function ringingRoute({ incomingCall, incomingGroupCall, activeCall }: Calls): RingingRoute | undefined {
  if (activeCall) return undefined;
  if (incomingCall) return "IncomingCall";
  return incomingGroupCall ? "IncomingGroupCall" : undefined;
}

function arrange(wanted: RingingRoute | undefined): void {
  const state = navigationRef.isReady() ? navigationRef.getRootState() : undefined;
  if (!state) return;
  const ringing = state.routes.filter(isRinging);
  const isArranged = wanted
    ? ringing.length === 1 && state.routes.at(-1)?.name === wanted
    : ringing.length === 0;
  if (isArranged) return;

  const others = state.routes.filter((route) => !isRinging(route));
  const open = ringing.find(({ name }) => name === wanted);
  const routes = wanted ? [...others, open ?? { name: wanted }] : others;
  navigationRef.dispatch(CommonActions.reset({ ...state, routes, index: routes.length - 1 }));
}
