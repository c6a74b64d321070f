import { isClosedGroup, otherMemberIds } from "../../chatdata/conversations/groupRules";
import { chatsPorts } from "../../chats/ports";
import { useLimitsStore } from "../../session/account/limitsStore";
import { useMyUserId } from "../../session/account/myUserId";
import { directCallAllowed } from "../conversation/directComposerState";
import { useGroupCall } from "../conversation/useGroupCall";
import type { Thread } from "../conversation/useThread";
import { useOverlay } from "../frame/overlayStore";
import { type GroupCallRing, type ThreadGroupCalls, threadPorts } from "../ports";
import { CallMenuButton } from "./CallMenuButton";
import { chatCallOptions } from "./callOptions";

export function ThreadCallButton({ thread }: { thread: Thread }) {
  const { groupCalls } = threadPorts;
  if (thread.isGroup) return groupCalls && <GroupCallButton thread={thread} calls={groupCalls} />;

  const { startOutgoingCall } = chatsPorts;
  const { peerUserId } = thread.meta;
  if (!startOutgoingCall || !peerUserId) return null;
  return (
    <CallMenuButton
      options={chatCallOptions({ kind: "direct", allowed: directCallAllowed(thread.composerState) })}
      onSelect={(option) => startOutgoingCall(peerUserId, thread.title, option === "video")}
    />
  );
}

function GroupCallButton({ thread, calls }: { thread: Thread; calls: ThreadGroupCalls }) {
  const { meta, title, overlays, authorName } = thread;
  const running = useGroupCall(thread);
  const startSheet = useOverlay(overlays, "groupCallStart");
  const ringMax = useLimitsStore((state) => state.limits?.groupCallRingMax);
  const myUserId = useMyUserId();

  const callActive = running !== undefined;
  const joined = running?.joined ?? false;
  return (
    <>
      <CallMenuButton
        active={callActive}
        options={chatCallOptions({ kind: "group", callActive, joined, closed: isClosedGroup(meta) })}
        onSelect={(option) =>
          option === "groupJoin" ? running?.join() : overlays.getState().open("groupCallStart")
        }
      />
      <calls.GroupCallStartSheet
        visible={startSheet.visible}
        memberIds={otherMemberIds(meta, myUserId)}
        ringMax={ringMax}
        nameOf={authorName}
        onStart={startSheet.closing((ring: GroupCallRing) => calls.startGroupCall(meta.id, title, ring))}
        onClose={startSheet.close}
      />
    </>
  );
}
