/*
 * Builds the callbacks that a thread's rows call when they are touched. Most of them open an
 * overlay with the touched message or reactors as its subject; the others go to the commands for
 * reacting, jumping, sending again, cancelling and selecting.
 */
import { useOpenUser } from "../conversation/useOpenUser";
import type { Thread } from "../conversation/useThread";
import type { JumpToAddress } from "../reading/jumper";
import type { RowActions } from "../rows/threadRows";
import { cancelSend, retrySend } from "../sending/unsentMessages";
import type { ForwardSelection } from "./forwardSelection";
import { react } from "./messageCommands";

export function useRowActions(
  { meta, overlays }: Thread,
  jumpToAddress: JumpToAddress,
  selection: ForwardSelection,
): RowActions {
  const openUser = useOpenUser();
  // Read once without subscribing, since only the `open` function is needed and not the overlays'
  // state.
  const { open } = overlays.getState();
  return {
    openMessageMenu: (message, anchorY) => open("messageMenu", { message, anchorY }),
    react: (message, emoji) => react(meta, message, emoji),
    showReactors: (reactors) => open("reactors", reactors),
    jumpToAddress: (address) => void jumpToAddress(address),
    openUser,
    retrySend,
    cancelSend,
    // Only the address becomes the gallery's subject, not the whole message.
    openMedia: ({ senderId, msgId }) => open("gallery", { senderId, msgId }),
    toggleForwardSelection: selection.toggle,
  };
}
