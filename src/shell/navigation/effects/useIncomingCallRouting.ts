import { useEffect } from "react";
import { dismissGroupCallInvite, isGroupCallStillRinging } from "../../../calls/group/invites";
import { isRecord } from "../../../foundation/json";
import { StackActions } from "../../../platform/navigation";
import {
  type IncomingCallParams,
  type IncomingGroupCallParams,
  isRouteAvailable,
} from "../../../routes/routes";
import type { Calls } from "../../startup/ports/calls";
import { shellPorts as ports } from "../../startup/ports/shellPorts";
import { useCalls } from "../../useCalls";
import { currentRoute, navigationRef, openRoute } from "../navigationRef";

type RingingRoute = "IncomingCall" | "IncomingGroupCall";

export function useIncomingCallRouting(isInMain: boolean): void {
  const calls = useCalls();
  useEffect(() => {
    if (isInMain) followCalls(calls);
  }, [isInMain, calls]);
}

/** A call from one person wins over a group's invite, and a call in progress over both. */
function followCalls({ incomingCall, incomingGroupCall, activeCall }: Calls): void {
  if (!incomingCall && !incomingGroupCall) closeRingingScreen();
  else if (activeCall) return;
  else if (incomingCall) showCall(incomingCall);
  else if (incomingGroupCall) showInvite(incomingGroupCall);
}

function showCall(call: IncomingCallParams): void {
  if (!ports.isCallStillRinging(call)) ports.clearIncomingCall();
  else if (needsOpening("IncomingCall", call.callId)) openRoute("IncomingCall", call);
}

function showInvite(invite: IncomingGroupCallParams): void {
  if (!isGroupCallStillRinging(invite)) {
    dismissGroupCallInvite(invite.callId, "протух при открытии");
    return;
  }
  if (!needsOpening("IncomingGroupCall", invite.callId)) return;
  if (currentRoute()?.name === "IncomingCall") {
    navigationRef.dispatch(StackActions.replace("IncomingGroupCall", invite));
  } else {
    openRoute("IncomingGroupCall", invite);
  }
}

function needsOpening(name: RingingRoute, callId: string): boolean {
  const route = currentRoute();
  const isShown = route?.name === name && isRecord(route.params) && route.params.callId === callId;
  return !isShown && isRouteAvailable(name);
}

function closeRingingScreen(): void {
  const name = currentRoute()?.name;
  const isRinging = name === "IncomingCall" || name === "IncomingGroupCall";
  if (isRinging && navigationRef.canGoBack()) navigationRef.goBack();
}
