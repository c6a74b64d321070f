/*
 * Finds the live call of a thread's group, tells whether it is the user's active call, and offers
 * a way to join it.
 */
import { joinGroupCall } from "../../calls/group/groupCallActions";
import type { GroupCallLive } from "../../calls/group/groupCallSnapshot";
import { useGroupCallStore } from "../../calls/group/groupCallStore";
import { useCallStore } from "../../calls/state/callStore";
import type { Thread } from "./useThread";

interface RunningCall {
  call: GroupCallLive;
  joined: boolean;
  join(): void;
}

/** The call that runs in the thread's group. */
export function useGroupCall({ meta, title, isGroup }: Thread): RunningCall | undefined {
  const call = useGroupCallStore((state) => state.live[meta.id]);
  const activeCallId = useCallStore((state) => state.activeCall?.id);
  // Stands after both store hooks, because React needs the same hooks to run at each render.
  if (!call || !isGroup) return undefined;
  const join = () => void joinGroupCall(call.callId, { conversationId: meta.id, name: title });
  return { call, joined: activeCallId === call.callId, join };
}
