import type { ReactNode } from "react";
import { create } from "../../store";

export interface DialogButton {
  text: string;
  style?: "default" | "cancel" | "destructive";
  /** Gets the trimmed text of the dialog's field, if it has one. */
  onPress?(entered: string): void;
}

export interface DialogRequest {
  /** An alert stands in the middle; a sheet rises from the bottom and lists its buttons as rows. */
  form: "alert" | "sheet";
  title: string;
  message?: string;
  /** Text that is shown to be selected and copied. */
  quote?: string;
  /** Adds a text field of this name. Enter presses the last button, which waits for some text. */
  fieldLabel?: string;
  buttons: DialogButton[];
  /** Absent: only a button closes the dialog. */
  onDismiss?(): void;
}

export interface Dialog extends DialogRequest {
  id: number;
}

export interface OverlayState {
  dialogs: readonly Dialog[];
  /** Those of them that give way to something more pressing. */
  away: readonly Dialog[];
  /** A page of the layer that covers the app, such as the camera. */
  page?: { content: ReactNode; leave(): void };
  toast?: { id: number; text: string };
  announcement?: { id: number; text: string };
}

export const useOverlay = create<OverlayState>()(() => ({ dialogs: [], away: [] }));

/** The first one is on screen, the others wait. */
export const dialogsInTurn = ({ dialogs, away } = useOverlay.getState()) =>
  dialogs.filter((dialog) => !away.includes(dialog));

export function pressDialogButton(dialog: Dialog, button: DialogButton, entered = ""): void {
  if (close(dialog)) button.onPress?.(entered);
}

export function dismissDialog(dialog: Dialog): void {
  if (dialog.onDismiss && close(dialog)) dialog.onDismiss();
}

/** Gives the function that brings them back. */
export function putDialogsAway(taken: readonly Dialog[]): () => void {
  useOverlay.setState(({ away }) => ({ away: [...away, ...taken] }));
  return () =>
    useOverlay.setState(({ away }) => ({ away: away.filter((dialog) => !taken.includes(dialog)) }));
}

/** Whatever the layer still asks the user, the back button answers. */
export function closeDialogs(): void {
  const { dialogs, page } = useOverlay.getState();
  useOverlay.setState({ dialogs: [], away: [] });
  for (const { onDismiss } of dialogs) onDismiss?.();
  page?.leave();
}

/** False when the dialog is closed already: it answers once, however fast the second press comes. */
function close(dialog: Dialog): boolean {
  if (dialogsInTurn()[0] !== dialog) return false;
  useOverlay.setState(({ dialogs }) => ({ dialogs: dialogs.filter((other) => other !== dialog) }));
  return true;
}
