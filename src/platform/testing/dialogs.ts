/*
 * Shows a test what the app has put before the user, and answers in the user's place. Dialogs are
 * read from the overlay's state at each access, whereas toasts, announcements and shared content
 * are collected from the moment this module loads, so they can still be checked after they have
 * gone from the state.
 */
import { type IdentityProvider, preparedAccounts } from "../internal/accountPrompt";
import { handedOut, type SharedContent } from "../internal/outside";
import {
  type Dialog,
  dialogsInTurn,
  dismissDialog,
  pressDialogButton,
  useOverlay,
} from "../internal/overlay/state";
import { rendered } from "./rendered";

const toasts: string[] = [];
const announcements: string[] = [];
const shared: SharedContent[] = [];

handedOut.shares.add((content) => shared.push(content));
useOverlay.subscribe(({ toast, announcement }, previous) => {
  // The objects are compared, not their texts: a toast that outlasts some other change is noted
  // once, but a new one with the same words is noted again.
  if (toast && toast !== previous.toast) toasts.push(toast.text);
  if (announcement && announcement !== previous.announcement) announcements.push(announcement.text);
});

export const dialogControls = {
  alerts: {
    /** The dialogs that wait for an answer; the first is the one on screen. */
    get shown() {
      return dialogsInTurn().map(({ title, message, buttons }) => ({
        title,
        message,
        buttons: buttons.map(({ text, style }) => ({ text, style })),
      }));
    },
    press(text: string): void {
      const dialog = dialogOnScreen();
      // If several buttons have this text, the first is pressed.
      const button = dialog.buttons.find((candidate) => candidate.text === text);
      if (!button) throw new Error(`The alert "${dialog.title}" has no button "${text}".`);
      rendered(() => pressDialogButton(dialog, button));
    },
    /** A tap outside; an alert that is not cancelable stays. */
    dismiss: () => rendered(() => dismissDialog(dialogOnScreen())),
  },
  toasts,
  announcements,
  shared,
  identity: {
    /** For the provider's next prompt: an account name, "cancel", or what it fails with. */
    answer: (provider: IdentityProvider, answer: string | Error) =>
      void preparedAccounts.set(provider, answer),
  },
};

/**
 * A dialog further back in the queue cannot be reached until those before it are gone.
 */
function dialogOnScreen(): Dialog {
  const [dialog] = dialogsInTurn();
  if (!dialog) throw new Error("No alert is showing.");
  return dialog;
}

export function resetDialogs(): void {
  // With `true` the initial state replaces the present one instead of being merged into it. The
  // subscriber above runs within this call, so the records are emptied after it.
  useOverlay.setState(useOverlay.getInitialState(), true);
  preparedAccounts.clear();
  for (const record of [toasts, announcements, shared]) record.length = 0;
}
