import { useMemo } from "react";
import { useStore } from "../platform/store";
import type { Calls } from "./startup/ports/calls";
import { shellPorts } from "./startup/ports/shellPorts";

/** What rings and what is in progress. The same object until one of the three changes. */
export function useCalls(): Calls {
  const incomingCall = useStore(shellPorts.callStore, (state) => state.incomingCall);
  const incomingGroupCall = useStore(shellPorts.callStore, (state) => state.incomingGroupCall);
  const activeCall = useStore(shellPorts.callStore, (state) => state.activeCall);
  return useMemo(
    () => ({ incomingCall, incomingGroupCall, activeCall }),
    [incomingCall, incomingGroupCall, activeCall],
  );
}

/** A group invite does not count: it waits for whatever else is on the screen. */
export function callTakesScreen({ incomingCall, activeCall }: Calls): boolean {
  return Boolean(incomingCall || activeCall);
}
