/*
 * Stacks three independent bars for a conversation: the pinned message, a running group call and a
 * shared live location. Each bar decides for itself whether it shows and renders null when it has
 * nothing to tell, so the whole stack can be empty. The pin state comes in from the parent, while
 * the call and the location are read through hooks of their own. Presses lead out again through
 * the jump callback, the call's join function or the main navigation.
 */
import { GroupCallBar } from "../calls/group/GroupCallBar";
import { bestEffort } from "../foundation/async/bestEffort";
import { LiveLocationBar } from "../location/live/LiveLocationBar";
import { stopLiveLocation } from "../location/live/liveSharing";
import { useLiveLocation } from "../location/live/useLiveLocation";
import { useMainNavigation } from "../routes/routes";
import { useMyUserId } from "../session/account/myUserId";
import type { PinActions } from "./actions/usePinActions";
import { useGroupCall } from "./conversation/useGroupCall";
import type { Thread } from "./conversation/useThread";
import { PinnedMessageBar } from "./pins/PinnedMessageBar";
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

/**
 * The view is split into the message itself and the remaining props, which are spread onto the
 * bar. The bar gets an unpin handler only if the state of this message is "removable"; otherwise
 * the prop is undefined.
 */
function Pinned({ pins, onJump }: Omit<ThreadBarsProps, "thread">) {
  if (!pins.view) return null;
  const { item, ...texts } = pins.view;
  return (
    <PinnedMessageBar
      {...texts}
      onPress={() => {
        // The item was taken from the view of this render, so the jump goes to the message the bar
        // showed when it was pressed, even though advance is called first.
        pins.advance();
        void onJump(item);
      }}
      onUnpin={pins.stateOf(item) === "removable" ? () => pins.unpin(item) : undefined}
    />
  );
}

/**
 * The joined flag and the join function come from the same running call, so the bar cannot mix two
 * calls.
 */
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
  const myUserId = useMyUserId();
  const { session, now, myDeviceId } = useLiveLocation(meta.id, undefined, true);
  if (!session) return null;
  // One object serves both the map and the share screen. A conversation without a peer passes an
  // explicit null instead of undefined.
  const recipients = { conversationId: meta.id, peerUserId: meta.peerUserId ?? null };
  return (
    <LiveLocationBar
      session={session}
      myUserId={myUserId}
      myDeviceId={myDeviceId}
      now={now}
      nameOf={authorName}
      onOpen={() => navigation.navigate("LiveLocationMap", recipients)}
      onJoin={() => navigation.navigate("LiveLocationShare", recipients)}
      onStop={() => bestEffort(stopLiveLocation(meta.id), "[live] stop не удался:")}
    />
  );
}
