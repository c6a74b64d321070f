import { handleMessage } from "../internal/push/handlers";
import { replaceToken, stopListening, tokenFault } from "../internal/push/token";
import { runTask } from "../internal/tasks";

export const pushControls = {
  /** Settles as the app's handler does. */
  push: (data: Record<string, string>, state: "active" | "background" = "active") =>
    handleMessage({ data }, state),
  pushToken: {
    refresh: replaceToken,
    /** Getting and deleting the token reject with the error, until it is null again. */
    fail(error: Error | null) {
      tokenFault.error = error;
    },
  },
  runTask,
};

export function resetPush(): void {
  tokenFault.error = null;
  stopListening();
}
