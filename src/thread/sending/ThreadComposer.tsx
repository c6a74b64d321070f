/*
 * Connects a thread's draft to the input panel, the expression panel and the banner above the
 * input. Keystrokes are written to the draft store and come back as the `draft` prop, so the store
 * holds the text. A send goes either to the attachments or to the text path, and both read the
 * reply or edit target from the draft themselves. Emoji go into the input through its ref, while
 * stickers are sent at once without passing through the text.
 */
import { useCallback, useRef } from "react";
import { useChatStore } from "../../chatdata/chatData";
import { t } from "../../foundation/i18n/translate";
import { fontSize, makeStyles, spacing } from "../../foundation/theme";
import { Text, useWindowDimensions } from "../../foundation/trackedToolkit";
import { useStore } from "../../platform/store";
import { removeAttachment } from "../attachments/editAttachments";
import { PendingAttachmentsRow } from "../attachments/PendingAttachmentsRow";
import { sendVoice } from "../attachments/sendMedia";
import { sendPendingAttachments } from "../attachments/sendPicked";
import { ChatInputPanel } from "../composer/ChatInputPanel";
import type { ComposerHandle } from "../composer/composerProps";
import { useMentionCandidates } from "../conversation/useMentionCandidates";
import type { Thread } from "../conversation/useThread";
import { ExpressionPanel } from "../expression/ExpressionPanel";
import { stickerPanelHeight } from "../expression/panelHeight";
import { useExpressionPanel } from "../expression/useExpressionPanel";
import type { KeyboardState } from "../frame/useKeyboardHeight";
import { currentVersionOf } from "./outbox";
import { sendSticker } from "./sendCards";
import { sendComposerText } from "./sendText";
import { signalTyping, useRecordingSignal } from "./typingSignals";
import { useComposerKeyboard } from "./useComposerKeyboard";

interface ThreadComposerProps {
  thread: Thread;
  /**
   * Drives the expression panel as well; the input is told that the keyboard is open while either
   * of them is.
   */
  keyboard: KeyboardState;
  /** Messages wait for a peer who cannot receive them yet. */
  awaitsPeer: boolean;
}

/** The only reader of the draft's text: a keystroke redraws nothing above it. */
export function ThreadComposer({ thread, keyboard, awaitsPeer }: ThreadComposerProps) {
  const { text, attachments, arriving, editTarget, replyTarget, sending, endEdit, cancelReply } = useStore(
    thread.draft,
  );
  // The draft keeps the message as it was when the reply began. Looking it up in the chat store
  // lets the quote follow an edit or a deletion, and the kept message stands in when the lookup
  // finds none.
  const answered = useChatStore((chats) => replyTarget && currentVersionOf(replyTarget, chats));
  const composer = useRef<ComposerHandle>(null);
  // At most one target is set, so `??` picks whichever is there.
  useComposerKeyboard(composer, editTarget ?? replyTarget, attachments);
  const panel = useExpressionPanel(keyboard);
  const windowHeight = useWindowDimensions().height;
  const mentionCandidates = useMentionCandidates(thread.meta);
  const signalRecording = useRecordingSignal(thread.meta.id, "recordVoice");
  // The ref is read when an emoji is picked, so the empty dependency list cannot leave an outdated
  // handle behind. With no input mounted the pick does nothing.
  const insertEmoji = useCallback((emoji: string) => composer.current?.insertText(emoji), []);

  // Files still being copied count too: with none attached and one arriving, 0 + 1 > 0, so a send
  // already takes the attachment path and stickers are switched off.
  const hasAttachments = attachments.length + arriving > 0;

  function changeDraft(changed: string) {
    thread.draft.setState({ text: changed });
    signalTyping(thread.meta.id, changed);
  }

  // An edit wins over attachments: its text is sent alone, and the files stay in the draft for a
  // later send. Neither promise is awaited, since progress shows through the draft's state.
  function send(input: string) {
    if (hasAttachments && !editTarget) void sendPendingAttachments(thread, input);
    else void sendComposerText(thread, input);
  }

  // `onPutAway` stores the text without signalling typing, unlike `changeDraft`. The expression
  // panel still offers emoji during an edit or beside attachments, when its stickers are disabled.
  return (
    <>
      <ChatInputPanel
        ref={composer}
        draft={text}
        onDraftChange={changeDraft}
        onSend={send}
        sending={sending}
        onPutAway={(linked) => thread.draft.setState({ text: linked })}
        editTarget={editTarget ?? null}
        onCancelEdit={endEdit}
        replyTarget={answered ?? null}
        replyAuthorName={answered ? thread.authorName(answered.senderId) : ""}
        onCancelReply={cancelReply}
        mentionCandidates={mentionCandidates}
        keyboardOpen={keyboard.open || panel.isOpen}
        stickerPanelOpen={panel.isOpen}
        onStickerPanelChange={panel.setOpen}
        hasAttachments={hasAttachments}
        onAttach={() => thread.overlays.getState().open("attach")}
        onSendVoice={(...recording) => sendVoice(thread, ...recording)}
        onRecordingChange={signalRecording}
        banner={
          <>
            <PendingAttachments thread={thread} />
            {awaitsPeer && <QueuedNote />}
          </>
        }
      />
      {panel.isOpen && (
        <ExpressionPanel
          height={stickerPanelHeight(windowHeight)}
          stickersEnabled={!editTarget && !hasAttachments}
          onPickEmoji={insertEmoji}
          onBackspace={() => composer.current?.deleteBackward()}
          onPickSticker={(sticker) => void sendSticker(thread, sticker)}
        />
      )}
    </>
  );
}

/**
 * The row reports positions in `items`, so it has to keep the draft's order: a removal passes the
 * index on, while the photo editor receives the item found at it.
 */
function PendingAttachments({ thread }: { thread: Thread }) {
  const items = useStore(thread.draft, (draft) => draft.attachments);
  const arriving = useStore(thread.draft, (draft) => draft.arriving);
  return (
    <PendingAttachmentsRow
      items={items}
      arriving={arriving}
      onRemove={(index) => removeAttachment(thread, index)}
      onEdit={(index) => thread.overlays.getState().open("photoEditor", items[index])}
    />
  );
}

function QueuedNote() {
  return <Text style={useStyles().queuedNote}>{t("chats.queuedBanner")}</Text>;
}

const useStyles = makeStyles(({ colors }) => ({
  queuedNote: {
    paddingVertical: spacing.sm,
    paddingHorizontal: spacing.lg,
    backgroundColor: colors.surface,
    color: colors.muted,
    fontSize: fontSize.xs,
    textAlign: "center",
  },
}));
