/*
 * Chooses the one thing that stands at the bottom of a conversation, by early returns in a fixed
 * order. An open search wins over everything, then comes the gate for a conversation that cannot
 * be written to, then the bar for a block, and last the composer. Moving a check changes which bar
 * wins when several conditions hold at once.
 */
import type { ChatMessage } from "../chatdata/model/message";
import { useLeavingFirstMessages } from "../chats/actions/firstMessages";
import { alertingFailure } from "../foundation/errors/alertFailure";
import { t } from "../foundation/i18n/translate";
import { ComposerBlockBar } from "./composer/bars/ComposerBlockBar";
import { ContactGateBar } from "./composer/bars/ContactGateBar";
import type { Thread } from "./conversation/useThread";
import type { KeyboardState } from "./frame/useKeyboardHeight";
import { ThreadSearchBar } from "./search/ThreadSearchBar";
import type { ThreadSearch } from "./search/useThreadSearch";
import { ThreadComposer } from "./sending/ThreadComposer";

interface ThreadBottomProps {
  thread: Thread;
  messages: readonly ChatMessage[];
  search: ThreadSearch;
  keyboard: KeyboardState;
}

/** The composer, or whatever stands in its place. */
export function ThreadBottom({ thread, messages, search, keyboard }: ThreadBottomProps) {
  const { composerState, relation, block, isGroup, isDraft } = thread;
  // This hook has to stay above the early returns, since React needs the same hooks on every
  // render. The selector turns the count into a boolean, so 1 and 3 both give true.
  const areFirstLeaving = useLeavingFirstMessages((count) => count > 0);
  if (search.isOpen) return <ThreadSearchBar {...search.bar} keyboardOpen={keyboard.open} />;

  // "deleted" gives deleted true and no action, "gate" gives its own action, and any other kind
  // gives false and null.
  if (composerState.kind !== "write") {
    return (
      <ContactGateBar
        deleted={composerState.kind === "deleted"}
        action={composerState.kind === "gate" ? composerState.action : null}
        busy={relation.state.busy !== null}
        onAction={(action) => alertingFailure(relation.run(action), t("common.error"))}
      />
    );
  }
  if (block) return <ComposerBlockBar block={block} />;

  // One queued message is enough, but not in a group, in a draft or while first messages are still
  // leaving. Statuses "sent" and "queued" give true in a real one-to-one chat and false in a
  // group; an empty list gives false.
  const awaitsPeer =
    !isGroup && !isDraft && !areFirstLeaving && messages.some(({ status }) => status === "queued");
  return <ThreadComposer thread={thread} keyboard={keyboard} awaitsPeer={awaitsPeer} />;
}
