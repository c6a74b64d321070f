import { GroupCallBar } from "../calls/group/GroupCallBar";
import { useMainNavigation } from "../routes/routes";
import type { PinActions } from "./actions/usePinActions";
import { useGroupCall } from "./conversation/useGroupCall";
import type { Thread } from "./conversation/useThread";
import { PinnedMessageBar } from "./pins/PinnedMessageBar";
import { threadPorts } from "./ports";
import type { JumpToAddress } from "./reading/jumper";

interface ThreadBarsProps {
  thread: Thread;
  pins: PinActions;
  onJump: JumpToAddress;
}

/** Between the header and the messages: what is pinned, and what is going on right now. */
export function ThreadBars({ thread, pins, onJump }: ThreadBarsProps) {
  return (
    <>
      <Pinned pins={pins} onJump={onJump} />
      <GroupCall thread={thread} />
      <LiveLocation thread={thread} />
    </>
  );
}

function Pinned({ pins, onJump }: Omit<ThreadBarsProps, "thread">) {
  if (!pins.view) return null;
  const { item, ...texts } = pins.view;
  return (
    <PinnedMessageBar
      {...texts}
      onPress={() => {
        pins.advance();
        void onJump(item);
      }}
      onUnpin={pins.stateOf(item) === "removable" ? () => pins.unpin(item) : undefined}
    />
  );
}

function GroupCall({ thread }: { thread: Thread }) {
  const running = useGroupCall(thread);
  if (!running) return null;
  return (
    <GroupCallBar
      call={running.call}
      inThisCall={running.joined}
      nameOf={thread.authorName}
      onJoin={running.join}
    />
  );
}

function LiveLocation({ thread: { meta, authorName } }: { thread: Thread }) {
  const navigation = useMainNavigation();
  const { LiveLocationBar } = threadPorts;
  if (!LiveLocationBar) return null;
  const recipients = { conversationId: meta.id, peerUserId: meta.peerUserId ?? null };
  return (
    <LiveLocationBar
      conversationId={meta.id}
      nameOf={authorName}
      onOpen={() => navigation.navigate("LiveLocationMap", recipients)}
      onJoin={() => navigation.navigate("LiveLocationShare", recipients)}
    />
  );
}
