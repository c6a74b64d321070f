/*
 * Waits for a message's preview picture to reach the chat store and gives its path, or null when
 * the wait ends without one. Each store change puts the message through `outcomeFor`. The first
 * outcome, or the timer, settles the promise and ends both the timer and the subscription. The
 * reason goes only to the log.
 */
import { useChatStore } from "../chatdata/chatData";
import { type ChatMessage, isSameMessage } from "../chatdata/model/message";
import { chatReplyThumbPath } from "../chatdata/thread/replyPreview";
import { diagLog } from "../foundation/diagnostics/diagLog";
import { setTimer } from "../platform/clock";

const DEFAULT_WAIT_MS = 15_000;

interface Outcome {
  path: string | null;
  /** For the diagnostics log. */
  reason: string;
}

/** Undefined for as long as the preview may still come. */
function outcomeFor(message: ChatMessage | undefined): Outcome | undefined {
  if (!message) return { path: null, reason: "message gone" };
  if (message.deleted) return { path: null, reason: "tombstone" };
  const path = chatReplyThumbPath(message);
  if (path) return { path, reason: "ok" };
  // A photo is waited for even without a thumb, but another kind of message without one ends the
  // wait at once.
  if (message.media?.mediaKind !== "photo" && !message.media?.thumb)
    return { path: null, reason: "no picture" };
  return message.mediaState === "failed" ? { path: null, reason: "download failed" } : undefined;
}

/** Waits until the automatic download has brought a picture of the message. It starts no download itself. */
export function waitForMediaPreviewPath(
  conversationId: string,
  senderId: string,
  msgId: string,
  timeoutMs = DEFAULT_WAIT_MS,
): Promise<string | null> {
  return new Promise((resolve) => {
    const cancelTimer = setTimer(() => settle({ path: null, reason: `timeout ${timeoutMs}ms` }), timeoutMs);
    const unsubscribe = useChatStore.subscribe(check);
    // The picture may be there already, and the subscription tells only of later changes. This
    // runs after both constants are set, since `settle` uses them.
    check();

    function check(): void {
      const loaded = useChatStore.getState().messages[conversationId];
      const outcome = outcomeFor(loaded?.findLast((message) => isSameMessage(message, { senderId, msgId })));
      if (outcome) settle(outcome);
    }

    function settle({ path, reason }: Outcome): void {
      cancelTimer();
      unsubscribe();
      diagLog("push", `media preview wait: ${reason} msgId=${msgId}`);
      resolve(path);
    }
  });
}

export function toFileUri(path: string): string {
  return path.startsWith("file://") ? path : `file://${path}`;
}
