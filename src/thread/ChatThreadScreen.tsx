// This folder is one open conversation: its header, its messages, the composer, and all that is done from
// there.

import type { ConversationMeta } from "../chatdata/model/conversation";
import { CrashBoundary } from "../uikit/frames/CrashBoundary";
import { useForwardSelection } from "./actions/forwardSelection";
import { MessageMenu } from "./actions/MessageMenu";
import { MessageSheets } from "./actions/MessageSheets";
import { usePinActions } from "./actions/usePinActions";
import { MediaLayers } from "./attachments/MediaLayers";
import { useLiveWhileFocused } from "./conversation/useLiveWhileFocused";
import { useRouteConversation } from "./conversation/useRouteConversation";
import { useShownMessages } from "./conversation/useShownMessages";
import { useThread } from "./conversation/useThread";
import { useListCovered } from "./frame/overlayStore";
import { ThreadFrame } from "./frame/ThreadFrame";
import { useBackEnds } from "./frame/useBackEnds";
import { useKeyboardHeight } from "./frame/useKeyboardHeight";
import { ChatMenu } from "./header/ChatMenu";
import { ThreadHeader } from "./header/ThreadHeader";
import { useJumps } from "./reading/useJumps";
import { useReadTracking } from "./reading/useReadTracking";
import { useSpokenNews } from "./reading/useSpokenNews";
import { useThreadSearch } from "./search/useThreadSearch";
import { useEscapeKey } from "./sending/useEscapeKey";
import { useOpeningDraft } from "./sending/useOpeningDraft";
import { ThreadBars } from "./ThreadBars";
import { ThreadBottom } from "./ThreadBottom";
import { ThreadMessages } from "./ThreadMessages";

/**
 * Without a conversation on the route it renders nothing, so the hooks in OpenThread can count on
 * a meta. The key prefers the peer's id: a draft "d1" and a real chat "c9" that both have peer
 * "u7" get the key "u7", and the mounted state survives the change from one to the other. Without
 * a peerUserId the conversation's own id is the key.
 */
export function ChatThreadScreen() {
  const meta = useRouteConversation();
  // Another conversation starts afresh, or an edit or an attachment would go to the wrong person. A draft and the real
  // chat with the same person are one.
  return meta ? <OpenThread key={meta.peerUserId ?? meta.id} meta={meta} /> : null;
}

/**
 * Holds the state that the header, list, composer and menus share, and hands it down as props. The
 * hooks build on one another, so their order matters: the overlays of the thread feed the tracker,
 * the tracker feeds the jumps, and the search moves the list through those jumps. Because the key
 * can outlive a change of meta.id, the id is passed to the hooks anew on each render.
 */
function OpenThread({ meta }: { meta: ConversationMeta }) {
  const thread = useThread(meta);
  const messages = useShownMessages(meta.id);
  const tracker = useReadTracking(meta.id, useListCovered(thread.overlays));
  // For an empty list at(-1) gives undefined, so the jumps have to cope with having no last
  // message.
  const jumps = useJumps(meta.id, tracker, messages.at(-1), thread.overlays);
  const search = useThreadSearch(meta.id, thread.draft, jumps.jumpToAddress, tracker.isJumping);
  const selection = useForwardSelection(meta.id);
  const pins = usePinActions(thread);
  const keyboard = useKeyboardHeight();
  useLiveWhileFocused(thread);
  useSpokenNews(thread);
  useOpeningDraft(meta.id, thread.draft);
  // The flag is true only while there is neither a selection nor an open search.
  useEscapeKey(thread.draft, !selection.selected && !search.isOpen);
  // A selection goes before the search. With both active the handler is selection.end; once the
  // selection is gone, the next render passes search.close.
  useBackEnds(
    Boolean(selection.selected) || search.isOpen,
    selection.selected ? selection.end : search.close,
  );

  // The header stands outside the crash boundary, so a failure while rendering the messages, the
  // composer or a menu does not take it down. A retry first clears the shown overlay, as an
  // overlay that caused the crash would otherwise be rendered again at once. An open search leaves
  // out the bars above the list.
  return (
    <ThreadFrame keyboardHeight={keyboard.height}>
      <ThreadHeader thread={thread} search={search} selection={selection} />
      <CrashBoundary onRetry={() => thread.overlays.setState({ shown: undefined })}>
        <ThreadMessages
          thread={thread}
          messages={messages}
          tracker={tracker}
          jumps={jumps}
          search={search}
          selection={selection}
        >
          {!search.isOpen && <ThreadBars thread={thread} pins={pins} onJump={jumps.jumpToAddress} />}
        </ThreadMessages>
        <ThreadBottom thread={thread} messages={messages} search={search} keyboard={keyboard} />

        <MessageMenu thread={thread} messages={messages} pins={pins} onForward={selection.start} />
        <MessageSheets thread={thread} messages={messages} pins={pins} />
        <MediaLayers thread={thread} onJump={jumps.jumpToAddress} />
        <ChatMenu thread={thread} onSearch={search.open} />
      </CrashBoundary>
    </ThreadFrame>
  );
}
