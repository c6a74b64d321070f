import { type GroupCallLive, threadPorts } from "../ports";
import type { Thread } from "./useThread";

interface RunningCall {
  call: GroupCallLive;
  joined: boolean;
  join(): void;
}

/** The call that runs in the thread's group. */
export function useGroupCall({ meta, title, isGroup }: Thread): RunningCall | undefined {
  const call = threadPorts.useLiveGroupCall(meta.id);
  const activeCallId = threadPorts.useActiveCallId();
  if (!call || !isGroup) return undefined;
  const join = () => threadPorts.groupCalls?.joinGroupCall(call.callId, title);
  return { call, joined: activeCallId === call.callId, join };
}
