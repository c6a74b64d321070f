/*
 * Draws the sheets and dialogs that open from a message's menu or its reactions, all mounted side
 * by side. Each part listens to one named overlay of the thread's overlay store, and that
 * overlay's subject tells it which message or reactors it is about. A choice made in a sheet goes
 * through the overlay's `closing` wrapper to a command, to the pin actions or to a user's profile.
 */
import type { ChatMessage } from "../../chatdata/model/message";
import { ReportDialog } from "../../chats/reports/ReportDialog";
import { t } from "../../foundation/i18n/translate";
import { ReactionPickerSheet } from "../../rendering/reactions/ReactionPicker";
import { myUserId } from "../../session/account/myUserId";
import { MessageActionSheet } from "../../uikit/modals/MessageActionSheet";
import { IconUser, IconUsers } from "../../uikit/UiKit";
import { useOpenUser } from "../conversation/useOpenUser";
import type { Thread } from "../conversation/useThread";
import { useOverlay } from "../frame/overlayStore";
import { ReadParticipantsSheet } from "../readers/ReadParticipantsSheet";
import { react } from "./messageCommands";
import type { PinActions } from "./usePinActions";

interface MessageSheetsProps {
  thread: Thread;
  messages: readonly ChatMessage[];
  pins: PinActions;
}

/** What a message's menu and its reactions lead to. */
export function MessageSheets({ thread, messages, pins }: MessageSheetsProps) {
  return (
    <>
      <ReactionPicker thread={thread} />
      <Reactors thread={thread} />
      <PinScopeChoice thread={thread} pins={pins} />
      <Report thread={thread} messages={messages} />
      <Readers thread={thread} />
    </>
  );
}

function ReactionPicker({ thread }: { thread: Thread }) {
  const { visible, subject: message, close, closing } = useOverlay(thread.overlays, "reactionPicker");
  // Only the subject decides this; `visible` goes to the sheet, which stays mounted while hidden
  // as long as there is a subject.
  if (!message) return null;
  const pick = closing((emoji: string) => react(thread.meta, message, emoji));
  return <ReactionPickerSheet visible={visible} onClose={close} onPick={pick} />;
}

function Reactors({ thread }: { thread: Thread }) {
  const { visible, subject: reactors = [], close, closing } = useOverlay(thread.overlays, "reactors");
  const openUser = useOpenUser();
  // One item per reaction, not per person, so somebody listed with two emoji gets two lines. The
  // user's own line can be pressed too, but the `&&` then stops before `openUser`.
  const items = reactors.map(({ emoji, userId }) => ({
    label: `${emoji}  ${thread.authorName(userId)}`,
    onPress: closing(() => userId !== myUserId() && openUser(userId)),
  }));
  return <MessageActionSheet visible={visible} onClose={close} items={items} />;
}

function PinScopeChoice({ thread, pins }: Omit<MessageSheetsProps, "messages">) {
  const { visible, subject: message, close, closing } = useOverlay(thread.overlays, "pinScope");
  if (!message) return null;
  // These call `pinFor` with a fixed scope. Going through `pins.pin` would open this same choice
  // again for a user who may pin for everyone.
  const items = [
    { label: t("chats.pinned.forMe"), Icon: IconUser, onPress: closing(() => pins.pinFor(message, "self")) },
    { label: t("chats.pinned.forAll"), Icon: IconUsers, onPress: closing(() => pins.pinFor(message, "all")) },
  ];
  return <MessageActionSheet visible={visible} onClose={close} items={items} />;
}

function Report({ thread, messages }: Omit<MessageSheetsProps, "pins">) {
  const { visible, subject: message, close } = useOverlay(thread.overlays, "report");
  // The dialog takes no `visible` prop, so it has to be unmounted to be hidden.
  if (!visible || !message) return null;
  // `as const` keeps `kind` as the literal "message" instead of widening it to a string. The
  // loaded messages go along as `thread`.
  const target = { kind: "message", conversationId: thread.meta.id, message, thread: messages } as const;
  return <ReportDialog target={target} onClose={close} />;
}

function Readers({ thread }: { thread: Thread }) {
  const { visible, subject: message, close, closing } = useOverlay(thread.overlays, "readers");
  const openUser = useOpenUser();
  if (!message) return null;
  return (
    <ReadParticipantsSheet
      visible={visible}
      conversationId={thread.meta.id}
      sentAt={message.sentAt}
      nameOf={thread.authorName}
      onClose={close}
      onUserPress={closing(openUser)}
    />
  );
}
