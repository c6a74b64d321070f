/*
 * Starts the app services when the component mounts, and reports a screen name then and whenever
 * the calls object changes.
 */
import { useEffect } from "react";
import type { Calls } from "../../calls/state/callStore";
import { trackScreen } from "../../foundation/diagnostics/analytics";
import { currentRoute } from "../navigation/navigationRef";
import { useCalls } from "../useCalls";
import { startAppServices } from "./appServices";

export function useAppServices(): void {
  const calls = useCalls();
  useEffect(startAppServices, []);
  useEffect(() => trackScreen(callScreenOf(calls) ?? currentRoute()?.name ?? "unknown"), [calls]);
}

/**
 * An active call comes before a ringing one, so a second caller leaves the reported name at
 * "ActiveCall".
 */
function callScreenOf({ activeCall, incomingCall, incomingGroupCall }: Calls): string | undefined {
  if (activeCall) return "ActiveCall";
  if (incomingCall) return "IncomingCall";
  return incomingGroupCall ? "IncomingGroupCall" : undefined;
}
