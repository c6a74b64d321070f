import { setTimer } from "../../clock";
import { addOpenWindow, waitForClearScreen } from "../../openWindows";
import { claimBack } from "../backButton";
import { mountOverlay } from "./Overlay";
import { type DialogRequest, dialogsInTurn, dismissDialog, putDialogsAway, useOverlay } from "./state";

export const SHORT_TOAST_MS = 2000;
/** A text that stayed would be read again at the end of each page, and a message's would outlive a sign-out. */
const ANNOUNCEMENT_MS = 5000;

let lastId = 0;
let isReady = false;
let cancelToastTimer: (() => void) | undefined;
let cancelAnnouncementTimer: (() => void) | undefined;

export function showDialog(request: DialogRequest): void {
  mountOverlay();
  if (!isReady) {
    claimBack("dialog", onBack);
    addOpenWindow(() => putDialogsAway(dialogsInTurn()));
    isReady = true;
  }
  const dialog = { ...request, id: ++lastId };
  useOverlay.setState(({ dialogs }) => ({ dialogs: [...dialogs, dialog] }));
  waitForClearScreen(() => putDialogsAway([dialog]));
}

/** Takes the place of a toast that is still showing. */
export function showToast(text: string, durationMs = SHORT_TOAST_MS): void {
  mountOverlay();
  cancelToastTimer?.();
  cancelToastTimer = setTimer(() => useOverlay.setState({ toast: undefined }), durationMs);
  useOverlay.setState({ toast: { id: ++lastId, text } });
}

export function announce(text: string): void {
  mountOverlay();
  cancelAnnouncementTimer?.();
  cancelAnnouncementTimer = setTimer(() => useOverlay.setState({ announcement: undefined }), ANNOUNCEMENT_MS);
  useOverlay.setState({ announcement: { id: ++lastId, text } });
}

/** A dialog that cannot be dismissed still keeps the press from what lies beneath it. */
function onBack(): boolean {
  const [dialog] = dialogsInTurn();
  if (dialog) dismissDialog(dialog);
  return dialog !== undefined;
}
