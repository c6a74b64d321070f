// Forwarding: copies of messages, sent into other chats as the user's own.

import { useMemo, useState } from "react";
import { useChatStore } from "../../chatdata/chatData";
import { chatDbLazy } from "../../chatdata/db/handle";
import type { ChatMessage, MessageRef } from "../../chatdata/model/message";
import { findMessageByAddress } from "../../chatdata/thread/threadLookup";
import { ChatList } from "../../chats/list/ChatList";
import { alertError, alertFailure } from "../../foundation/errors/alertFailure";
import { t } from "../../foundation/i18n/translate";
import { fontSize, makeStyles, spacing, useTheme } from "../../foundation/theme";
import { ActivityIndicator, StyleSheet, Text, View } from "../../foundation/trackedToolkit";
import { useSafeAreaInsets } from "../../platform/safeArea";
import { useMainNavigation, useRouteParams } from "../../routes/routes";
import { useLimitsStore } from "../../session/account/limitsStore";
import { Toggle } from "../../uikit/buttons/Toggle";
import { PrimaryButton } from "../../uikit/UiKit";
import { forwardMessages } from "./forwardMessages";

const TABS = ["direct", "group"] as const;

/**
 * Chats are picked in the list and sent to from the footer. While messages are on their way the
 * list is disabled, and the progress takes the place of the toggle and the button.
 */
export function ForwardPickerScreen() {
  const styles = useStyles();
  const { colors } = useTheme();
  const { bottom } = useSafeAreaInsets();
  // One chat until the limits are known.
  const limit = useLimitsStore(({ limits }) => limits?.forwardMaxChats ?? 1);
  // May still hold chats that are gone. The rest of the screen reads the filtered selection, and
  // the next press stores that one, which drops the stale ids.
  const [picked, setPicked] = useState<readonly string[]>([]);
  const conversations = useChatStore((state) => state.conversations);
  // A chat may be deleted while it is picked.
  const selected = useMemo(() => picked.filter((id) => conversations[id]), [picked, conversations]);
  const selectedIds = useMemo(() => new Set(selected), [selected]);
  const [hideAuthor, setHideAuthor] = useState(false);
  const { progress, forward } = useForwarding();
  // Two chats chosen of at most five give " (2/5)"; with none chosen the title stands alone.
  const count = selected.length > 0 ? ` (${selected.length}/${limit})` : "";

  return (
    <View style={styles.screen}>
      <ChatList
        picker
        tabs={TABS}
        selectedIds={selectedIds}
        disabled={progress !== undefined}
        onPressChat={({ id }) => setPicked(toggled(selected, id, limit))}
      />
      <View style={[styles.footer, { paddingBottom: bottom + spacing.md }]}>
        {progress ? (
          <View role="status" style={[styles.row, styles.progress]}>
            <ActivityIndicator color={colors.brand} aria-hidden />
            <Text style={styles.text}>{t("chats.forward.progress", progress)}</Text>
          </View>
        ) : (
          <>
            <View style={styles.row}>
              <Text style={styles.text}>{t("chats.forward.hideAuthor")}</Text>
              <Toggle
                value={hideAuthor}
                onValueChange={setHideAuthor}
                accessibilityLabel={t("chats.forward.hideAuthor")}
              />
            </View>
            <PrimaryButton
              title={t("chats.forward.send") + count}
              disabled={selected.length === 0}
              onPress={() => void forward(selected, hideAuthor)}
            />
          </>
        )}
      </View>
    </View>
  );
}

/** Where only one chat may be chosen, another one takes its place. */
function toggled(selected: readonly string[], id: string, limit: number): readonly string[] {
  // A chosen chat can be taken back even when the limit is reached.
  if (selected.includes(id)) return selected.filter((other) => other !== id);
  if (selected.length < limit) return [...selected, id];
  // With a limit of 3 and a, b, c chosen, pressing d changes nothing, and one of them has to be
  // taken back first. With a limit of 1 and a chosen, pressing b gives b alone.
  return limit === 1 ? [id] : selected;
}

/**
 * Runs the forwarding and tells how far it is. The progress is undefined when nothing runs, and
 * that is how the screen knows whether to offer the button.
 */
function useForwarding() {
  const navigation = useMainNavigation();
  const { sourceConversationId, addresses } = useRouteParams<"ForwardPicker">();
  const [progress, setProgress] = useState<{ done: number; total: number }>();

  async function forward(conversationIds: readonly string[], hideAuthor: boolean) {
    // At once, so that a second press finds no button while the messages are still being read.
    setProgress({ done: 0, total: conversationIds.length * addresses.length });
    // Two kinds of trouble are told apart. A result with failures in it shows an alert and still
    // closes the screen; an exception shows an alert and leaves the screen open with the choice
    // intact, so that the user can try again.
    try {
      // Read before anything is sent, so a failed read stops the forwarding for all chats.
      const messages = await findMessages(sourceConversationId, addresses);
      // Taken from the store after the wait and not from the render, so that the peers are those
      // of now. A chat without a peer, or one that is gone, gets null.
      const { conversations } = useChatStore.getState();
      const targets = conversationIds.map((id) => ({
        conversationId: id,
        peerUserId: conversations[id]?.peerUserId ?? null,
      }));
      const report = (done: number, total: number) => setProgress({ done, total });
      // The first total counted all the addresses, and deleted messages have dropped out since.
      // Three messages for two chats start as 0 of 6; if one was deleted, it becomes 0 of 4.
      report(0, targets.length * messages.length);
      // One alert is shown at most, in this order: no message left, media that failed, messages
      // left unwritten. With no message left the call is still made, with an empty list.
      const { mediaFailures, unwritten } = await forwardMessages(targets, messages, hideAuthor, report);
      if (messages.length === 0) alertError(t("chats.jump.notFound"));
      else if (mediaFailures > 0) alertError(t("chats.forward.mediaUnavailable"));
      else if (unwritten > 0) alertError(t("chats.commandFailed"));
      // The user may have left meanwhile, and going back would then close another screen.
      if (navigation.isFocused()) navigation.goBack();
    } catch (error) {
      console.warn("[chat] пересылка не удалась:", error);
      alertFailure(error, t("chats.commandFailed"));
    } finally {
      // Runs after success and failure alike; without it the list would stay disabled and the
      // button hidden after an error.
      setProgress(undefined);
    }
  }

  return { progress, forward };
}

/** Leaves out what has been deleted since it was selected. */
async function findMessages(
  conversationId: string,
  addresses: readonly MessageRef[],
): Promise<ChatMessage[]> {
  // The loaded window may lack the message, or the whole conversation may not be loaded, so the
  // database is asked for what is not found here.
  const loaded = useChatStore.getState().messages[conversationId];
  // The results keep the order of the addresses, whichever read ends first. One read that fails
  // rejects them all, and the caller's catch tells the user.
  const found = await Promise.all(
    addresses.map(
      ({ senderId, msgId }) =>
        findMessageByAddress(loaded, senderId, msgId) ??
        chatDbLazy.getMessageByAddress(conversationId, senderId, msgId),
    ),
  );
  // Missing and deleted messages become empty arrays, which flatMap removes, so the result may be
  // shorter than the addresses or empty.
  return found.flatMap((message) => (message && !message.deleted ? message : []));
}

/**
 * The progress shares the row's minimum height with the toggle's line. The text may shrink, so
 * that a long label wraps and leaves the toggle its room.
 */
const useStyles = makeStyles(({ colors }) => ({
  screen: { flex: 1 },
  footer: {
    gap: spacing.sm,
    paddingTop: spacing.sm,
    paddingHorizontal: spacing.lg,
    borderTopWidth: StyleSheet.hairlineWidth,
    borderTopColor: colors.border,
    backgroundColor: colors.surface,
  },
  row: {
    minHeight: 44,
    flexDirection: "row",
    alignItems: "center",
    justifyContent: "space-between",
    gap: spacing.md,
  },
  progress: { justifyContent: "center" },
  text: { flexShrink: 1, color: colors.ink, fontSize: fontSize.md },
}));
