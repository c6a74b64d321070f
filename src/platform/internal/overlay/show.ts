import { setTimer } from "../../clock";
import { addOpenWindow } from "../../openWindows";
import { claimBack } from "../backButton";
import { mountOverlay } from "./Overlay";
import { type DialogRequest, dismissDialog, useOverlay } from "./state";

export const SHORT_TOAST_MS = 2000;

let lastId = 0;
let isReady = false;
let cancelToastTimer: (() => void) | undefined;

export function showDialog(request: DialogRequest): void {
  mountOverlay();
  if (!isReady) {
    claimBack("dialog", onBack);
    addOpenWindow(putDialogsAway);
    isReady = true;
  }
  useOverlay.setState(({ dialogs }) => ({ dialogs: [...dialogs, { ...request, id: ++lastId }] }));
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
  useOverlay.setState({ announcement: { id: ++lastId, text } });
}

function putDialogsAway(): () => void {
  const { dialogs } = useOverlay.getState();
  useOverlay.setState({ dialogs: [] });
  return () => useOverlay.setState((state) => ({ dialogs: [...dialogs, ...state.dialogs] }));
}

/** A dialog that cannot be dismissed still keeps the press from what lies beneath it. */
function onBack(): boolean {
  const [dialog] = useOverlay.getState().dialogs;
  if (dialog) dismissDialog(dialog);
  return dialog !== undefined;
}
