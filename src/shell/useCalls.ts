import { useMemo } from "react";
import { type Calls, useCallStore } from "../calls/state/callStore";

/** What rings and what is in progress. The same object until one of them changes. */
export function useCalls(): Calls {
  const incomingCall = useCallStore((state) => state.incomingCall);
  const incomingGroupCall = useCallStore((state) => state.incomingGroupCall);
  const activeCall = useCallStore((state) => state.activeCall);
  const dialling = useCallStore((state) => state.dialling);
  const joining = useCallStore((state) => state.joining);
  return useMemo(
    () => ({ incomingCall, incomingGroupCall, activeCall, dialling, joining }),
    [incomingCall, incomingGroupCall, activeCall, dialling, joining],
  );
}

/** What the user waits for. Somebody who calls meanwhile comes first, as the user may rather talk to them. */
export function awaitedCall({ incomingCall, incomingGroupCall, dialling, joining }: Calls) {
  return incomingCall || incomingGroupCall ? null : (dialling ?? joining);
}

/** A group invite does not count: it waits until the bootstrap is done. */
export function callTakesScreen({ incomingCall, activeCall }: Calls): boolean {
  return Boolean(incomingCall || activeCall);
}
