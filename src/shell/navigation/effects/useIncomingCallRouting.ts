import { useEffect } from "react";
import { dismissGroupCallInvite, isGroupCallStillRinging } from "../../../calls/group/invites";
import { type Calls, useCallStore } from "../../../calls/state/callStore";
import { isStillRinging } from "../../../calls/state/ringTime";
import { isRecord } from "../../../foundation/json";
import { StackActions } from "../../../platform/navigation";
import type { IncomingCallParams, IncomingGroupCallParams } from "../../../routes/routes";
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
  if (!isStillRinging(call.expiresAt)) useCallStore.getState().setIncomingCall(null);
  else if (!hasTakenRingingScreen("IncomingCall", call)) openRoute("IncomingCall", call);
}

function showInvite(invite: IncomingGroupCallParams): void {
  if (!isGroupCallStillRinging(invite)) dismissGroupCallInvite(invite.callId, "протух при открытии");
  else if (!hasTakenRingingScreen("IncomingGroupCall", invite)) openRoute("IncomingGroupCall", invite);
}

/** One ringing screen replaces another: one that stayed beneath it would be left behind when the ringing ends. */
function hasTakenRingingScreen(name: RingingRoute, params: { callId: string }): boolean {
  const route = ringingRoute();
  if (!route) return false;
  const isShown = route.name === name && isRecord(route.params) && route.params.callId === params.callId;
  if (!isShown) navigationRef.dispatch(StackActions.replace(name, params));
  return true;
}

function ringingRoute() {
  const route = currentRoute();
  return route?.name === "IncomingCall" || route?.name === "IncomingGroupCall" ? route : undefined;
}

function closeRingingScreen(): void {
  if (ringingRoute() && navigationRef.canGoBack()) navigationRef.goBack();
}
