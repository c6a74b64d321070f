// Screens call the actions through these commands, which ask for confirmation first and show a failure as an
// alert.

import { useChatStore } from "../../chatdata/chatData";
import type { ChatMessage } from "../../chatdata/model/message";
import { alertFailure, alertingFailure } from "../../foundation/errors/alertFailure";
import { t } from "../../foundation/i18n/translate";
import { Alert } from "../../foundation/trackedToolkit";
import { useLimitsStore } from "../../session/account/limitsStore";
import { type ChatDeleteMode, chatActions, chatDeleteModes } from "./chatActions";
import { messageActions } from "./messageActions";
import type { MuteOption } from "./mute";

/**
 * Looked up by the mode itself, so a new `ChatDeleteMode` needs a key here too.
 */
const DELETE_BUTTONS = {
  forMe: "chats.deleteConfirm.forMe",
  forBoth: "chats.deleteConfirm.forBoth",
  group: "chats.deleteConfirm.ok",
} as const;

/**
 * The text follows from what is offered: `["group"]` asks about the group, `["forMe", "forBoth"]`
 * offers the choice, and `["forMe"]` alone gives the last text.
 */
function deleteQuestion(modes: readonly ChatDeleteMode[]): string {
  if (modes.includes("group")) return t("chats.deleteConfirm.bodyGroup");
  return modes.includes("forBoth") ? t("chats.deleteConfirm.bodyChoice") : t("chats.deleteConfirm.bodyForMe");
}

/**
 * The modes are worked out once, when the question opens, and the buttons keep them even if the
 * limits change meanwhile. While the limits are not loaded, a chat that is no group offers only
 * "forMe".
 */
export function confirmDeleteChat(conversationId: string, onDeleted?: () => void): void {
  const modes = chatDeleteModes(
    useChatStore.getState().conversations[conversationId]?.type,
    useLimitsStore.getState().limits?.chatDeleteForBoth ?? false,
  );
  // `onDeleted` is chained to the deletion, so it runs only after a success, and an error thrown
  // in it takes the same path as a failed deletion.
  const deleteChat = (mode: ChatDeleteMode) =>
    alertingFailure(chatActions.deleteChat(conversationId, mode).then(onDeleted), t("chats.deleteFailed"));

  // Cancel comes first, then one button for each mode: two buttons in all for a group, three when
  // "forBoth" is on offer.
  Alert.alert(t("chats.deleteConfirm.title"), deleteQuestion(modes), [
    { text: t("chats.deleteConfirm.cancel"), style: "cancel" },
    ...modes.map((mode) => ({
      text: t(DELETE_BUTTONS[mode]),
      style: "destructive" as const,
      onPress: () => void deleteChat(mode),
    })),
  ]);
}

/** Whether the deletion was sent. */
export async function deleteMessageForAll(conversationId: string, message: ChatMessage): Promise<boolean> {
  try {
    // The `await` is needed: a bare `return` would let a rejection pass by the `catch` below.
    return await messageActions.deleteForAll(conversationId, message);
  } catch (error) {
    alertFailure(error, t("chats.commandFailed"));
    // The caller gets false here as well as when there was nobody to send to, but only this case
    // has shown an alert.
    return false;
  }
}

export function deleteMessageForMe(conversationId: string, message: ChatMessage): void {
  void messageActions.deleteForMe(conversationId, message);
}

/** `null` unmutes. */
export function setChatMute(conversationId: string, option: MuteOption | null): Promise<void> {
  return alertingFailure(chatActions.setMute(conversationId, option), t("chats.mute.failed"));
}

/**
 * Runs without a question first, as the mute and streak commands do; each only pairs its action
 * with its own failure text.
 */
export function setChatPinned(conversationId: string, pinned: boolean): Promise<void> {
  return alertingFailure(chatActions.setPinned(conversationId, pinned), t("chats.pin.failed"));
}

export function setChatStreakHidden(conversationId: string, hidden: boolean): Promise<void> {
  return alertingFailure(chatActions.setStreakHidden(conversationId, hidden), t("streak.hide.failed"));
}

export function setChatStreakStyle(conversationId: string, style: string): Promise<void> {
  return alertingFailure(chatActions.setStreakStyle(conversationId, style), t("streak.style.failed"));
}
