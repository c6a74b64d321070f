/*
 * Puts the composer together from hooks that share one draft: typing, mentions and formatting all
 * work on what useDraft returns, while the text itself belongs to the owner. A change goes through
 * the draft to onDraftChange and comes back as props.draft; a send goes out through onSend with
 * the mentions written as links. Voice recording takes over the bottom row while it has progress
 * to show, and it also holds back the mention list. The emoji panel works from outside, through
 * the handle.
 */
import { useImperativeHandle, useRef } from "react";
import { t } from "../../foundation/i18n/translate";
import { makeStyles, spacing, useTheme } from "../../foundation/theme";
import { Keyboard, View } from "../../foundation/trackedToolkit";
import { listStepOf } from "../../platform/arrowKeys";
import type { StyledTextInputHandle } from "../../platform/styledTextInput";
import { deleteBackward, insertAtSelection } from "../../uikit/emoji/emojiText";
import { IconKeyboard, IconReturn, IconSmile, IconTextFormat } from "../../uikit/UiKit";
import { PANEL_CONTENT_HEIGHT, ThreadBottomPanel } from "../frame/ThreadBottomPanel";
import { AttachButton, ComposerInput, type Slot } from "./ComposerInput";
import type { ChatInputPanelProps } from "./composerProps";
import { useDraft } from "./draft/useDraft";
import { useMentions } from "./draft/useMentions";
import { useTyping } from "./draft/useTyping";
import { FormatMenu } from "./format/FormatMenu";
import { useFormatting } from "./format/useFormatting";
import { SendMicButton } from "./sendButton/SendMicButton";
import { MentionList } from "./shelves/MentionList";
import { EditBanner, ReplyBanner } from "./shelves/targetBanners";
import { RecordingBar } from "./voice/RecordingBar";
import { useVoiceRecording } from "./voice/useVoiceRecording";

/** Where a message is written. The owner holds the draft and does the sending. */
export function ChatInputPanel({ ref, ...props }: ChatInputPanelProps) {
  const { editTarget, replyTarget, onAttach, onStickerPanelChange } = props;
  const styles = useStyles();
  const input = useRef<StyledTextInputHandle>(null);
  const draft = useDraft(props.draft, props.onDraftChange, input);
  const typing = useTyping(draft);
  const mentions = useMentions(draft, props);
  const voice = useVoiceRecording(props);
  // Formatting is told whether a recording is on, since the input is not rendered then.
  const formatting = useFormatting(draft, input, voice.progress !== undefined);

  // There is no dependency list, so the handle is made anew with each render and holdsRecording
  // follows the recording.
  useImperativeHandle(ref, () => ({
    holdsRecording: voice.progress !== undefined,
    focus: () => input.current?.focus(),
    insertText(insert) {
      // Several inserts can come before the next render, when draft.text is still the old one.
      // latest() gives the text and selection after the edit before, so none of them is lost.
      const { text, selection } = draft.latest();
      draft.edit(insertAtSelection(text, selection, insert));
    },
    deleteBackward() {
      const { text, selection } = draft.latest();
      draft.edit(deleteBackward(text, selection));
    },
  }));

  // On closing, the owner hears of it first, and only then does the input take the focus and bring
  // the keyboard back.
  function showPanel(open: boolean): void {
    if (open) Keyboard.dismiss();
    onStickerPanelChange?.(open);
    if (!open) input.current?.focus();
  }

  // The order of the checks is the order of rank: an open panel needs its way back to the
  // keyboard, a selection comes before the line break, and the emoji button is what remains at
  // rest. Without onStickerPanelChange nothing remains, and the input gets no slot.
  function chooseSlot(): Slot | undefined {
    if (props.stickerPanelOpen && onStickerPanelChange) {
      return { Icon: IconKeyboard, label: t("chats.stickers.keyboard"), onPress: () => showPanel(false) };
    }
    if (formatting.isOffered) {
      const label = t(formatting.isMenuOpen ? "chats.format.close" : "chats.format.open");
      return { Icon: IconTextFormat, label, isActive: formatting.isMenuOpen, onPress: formatting.toggleMenu };
    }
    if (typing.isTyping) return { Icon: IconReturn, label: t("chats.lineBreak"), onPress: typing.breakLine };
    if (!onStickerPanelChange) return undefined;
    return { Icon: IconSmile, label: t("chats.emoji.open"), onPress: () => showPanel(true) };
  }

  // Spaces and line breaks alone count as empty, but attachments can go without a text.
  const isEmpty = draft.text.trim() === "" && !props.hasAttachments;
  const send = () => props.onSend(mentions.expandedDraft());

  // Submitting from the input first serves the mention list: with a chosen suggestion it picks
  // that and sends nothing. The main button calls send directly and so passes the list by. An
  // index outside the list gives undefined and falls through to sending.
  function submit(): void {
    const suggestion = mentions.suggestions[mentions.chosenIndex];
    if (suggestion) mentions.pick(suggestion);
    else if (!isEmpty) send();
  }

  const isSuggesting = mentions.suggestions.length > 0 && !voice.progress;

  // Without a list, or for a key that is no step, the event goes on to the input untouched.
  // Otherwise its default is prevented, so that the arrow moves the choice and not the caret as
  // well.
  function chooseByArrows(event: { nativeEvent: unknown; preventDefault(): void }): void {
    const step = isSuggesting && listStepOf(event);
    if (!step) return;
    event.preventDefault();
    mentions.moveChoice(step);
  }

  // Suggestions push the format menu aside, so the two are not shown together. During a recording
  // the input is unmounted, but the text survives because the owner holds it.
  return (
    <View onKeyDown={chooseByArrows} style={styles.parts}>
      {props.banner}
      {editTarget && <EditBanner message={editTarget} onCancel={props.onCancelEdit} />}
      {!editTarget && replyTarget && (
        <ReplyBanner
          message={replyTarget}
          authorName={props.replyAuthorName}
          onCancel={props.onCancelReply}
        />
      )}
      {isSuggesting && (
        <MentionList
          candidates={mentions.suggestions}
          chosenIndex={mentions.chosenIndex}
          expanded={mentions.isListExpanded}
          onDrag={mentions.expandList}
          onPick={mentions.pick}
        />
      )}
      {!isSuggesting && formatting.isMenuOpen && <FormatMenu onPick={formatting.apply} />}

      <ThreadBottomPanel keyboardOpen={props.keyboardOpen} style={styles.panel}>
        {voice.progress ? (
          <RecordingBar {...voice.progress} onCancel={voice.cancel} onSend={voice.send} />
        ) : (
          <>
            {onAttach && !editTarget && <AttachButton onPress={onAttach} />}
            <ComposerInput
              ref={input}
              text={draft.text}
              isTyping={typing.isTyping}
              slot={chooseSlot()}
              onChangeText={typing.onChangeText}
              onSelectionChange={draft.select}
              onSubmit={submit}
            />
            <MainButton
              isEmpty={isEmpty}
              isEditing={editTarget !== null}
              sending={props.sending}
              onSend={send}
              onMic={voice.isAvailable ? voice.start : undefined}
            />
          </>
        )}
      </ThreadBottomPanel>
    </View>
  );
}

/**
 * isEmpty takes attachments into account as well as text, and isEditing only changes the label and
 * rules out the microphone.
 */
interface MainButtonProps {
  isEmpty: boolean;
  isEditing: boolean;
  sending: boolean;
  onSend(): void;
  /** Without it an empty composer shows a pale send button in place of the microphone. */
  onMic?(): unknown;
}

function MainButton({ isEmpty, isEditing, sending, onSend, onMic }: MainButtonProps) {
  const { colors } = useTheme();
  const styles = useStyles();
  // The microphone needs an empty composer, no edit and a recorder. An edit whose text was deleted
  // therefore keeps the save button, disabled, and does not turn into a microphone that would
  // start something else.
  const mode = isEmpty && !isEditing && onMic ? "mic" : "send";
  // Without a connection a send runs for seconds, and the button must not look ready meanwhile.
  const sendDisabled = isEmpty || sending;
  return (
    <SendMicButton
      mode={mode}
      sendLabel={t(isEditing ? "chats.saveEdit" : "chats.send")}
      micLabel={t("chats.voice.record")}
      sendDisabled={sendDisabled}
      micDisabled={sending}
      onSend={onSend}
      onMic={() => onMic?.()}
      iconColor={colors.onAccent}
      style={[styles.mainButton, sendDisabled && mode === "send" && styles.pale]}
    />
  );
}

/**
 * Half the side as radius makes the main button a circle. pale is applied only in send mode, so a
 * microphone that waits for a send keeps its full colour here.
 */
const useStyles = makeStyles(({ colors }) => ({
  // Each part shares the thread's height with what stands around the composer, so that only the input keeps its own.
  parts: { display: "contents" },
  panel: { alignItems: "flex-end", gap: spacing.sm },
  mainButton: {
    width: PANEL_CONTENT_HEIGHT,
    height: PANEL_CONTENT_HEIGHT,
    borderRadius: PANEL_CONTENT_HEIGHT / 2,
    backgroundColor: colors.brand,
  },
  pale: { opacity: 0.4 },
}));
