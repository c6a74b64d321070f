/*
 * Offers the calls that a conversation's header allows and starts the chosen one. A direct chat
 * calls its peer at once, while a group either joins the call that is running or opens a sheet,
 * whose onStart begins the call. chatCallOptions decides which options appear; the components here
 * gather its inputs and route the choice.
 */
import { GroupCallStartSheet } from "../../calls/group/GroupCallStartSheet";
import { startGroupCall } from "../../calls/group/groupCallActions";
import { startOutgoingCall } from "../../calls/oneToOne/startOutgoingCall";
import { isClosedGroup, otherMemberIds } from "../../chatdata/conversations/groupRules";
import { useLimitsStore } from "../../session/account/limitsStore";
import { useMyUserId } from "../../session/account/myUserId";
import { directCallAllowed } from "../conversation/directComposerState";
import { useGroupCall } from "../conversation/useGroupCall";
import type { Thread } from "../conversation/useThread";
import { useOverlay } from "../frame/overlayStore";
import { CallMenuButton } from "./CallMenuButton";
import { chatCallOptions } from "./callOptions";

export function ThreadCallButton({ thread }: { thread: Thread }) {
  if (thread.isGroup) return <GroupCallButton thread={thread} />;

  const { peerUserId } = thread.meta;
  // Without a peer id there is nobody to dial, so no button is drawn.
  if (!peerUserId) return null;
  return (
    <CallMenuButton
      options={chatCallOptions({ kind: "direct", allowed: directCallAllowed(thread.composerState) })}
      onSelect={(option) => void startOutgoingCall(peerUserId, thread.title, option === "video")}
    />
  );
}

function GroupCallButton({ thread }: { thread: Thread }) {
  const { meta, title, overlays, authorName } = thread;
  const running = useGroupCall(thread);
  // Visibility lives in the thread's overlay store, so the menu opens the sheet by name.
  const startSheet = useOverlay(overlays, "groupCallStart");
  // Stays undefined while the store holds no limits, and the sheet receives it that way.
  const ringMax = useLimitsStore((state) => state.limits?.groupCallRingMax);
  const myUserId = useMyUserId();

  const callActive = running !== undefined;
  // With no running call this is false, and an open group is offered groupStart; a running call
  // not yet joined gives groupJoin.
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
      <GroupCallStartSheet
        visible={startSheet.visible}
        others={otherMemberIds(meta, myUserId)}
        ringMax={ringMax}
        nameOf={authorName}
        onStart={(ring) => void startGroupCall(meta.id, title, ring)}
        onClose={startSheet.close}
      />
    </>
  );
}
