import { useChatStore } from "../../chatdata/chatData";
import { now, setRepeating } from "../../platform/clock";
import type { TypingAction } from "../../wire/hub";
import { setTyping } from "../realtime/outgoingSignals";
import { nextSend, type OngoingAction, SEND_INTERVAL_MS, type SentAction } from "./typingRules";

const lastSentTo = new Map<string, SentAction>();

function send(conversationId: string, action: TypingAction): void {
  if (useChatStore.getState().conversations[conversationId]?.type !== "direct") return;
  lastSentTo.set(conversationId, { action, sentAt: now() });
  void setTyping(conversationId, action);
}

function sendThrottled(conversationId: string, action: TypingAction): void {
  if (nextSend(lastSentTo.get(conversationId), action, now())) send(conversationId, action);
}

/** Tells the peer of a direct conversation what the user is doing. Cheap enough for every keystroke. */
export const typingSender = {
  noteActivity: (conversationId: string, action: OngoingAction) => sendThrottled(conversationId, action),
  cancel: (conversationId: string) => sendThrottled(conversationId, "cancel"),

  /** For an action that lasts, such as a recording. Returns the function that ends it. */
  beginSustained(conversationId: string, action: OngoingAction): () => void {
    sendThrottled(conversationId, action);
    // The timer already throttles these signals. With the usual check on top, a tick that came a millisecond
    // early would be skipped, and the peer's indicator would expire before the next.
    const stopRepeating = setRepeating(() => send(conversationId, action), SEND_INTERVAL_MS);
    return () => {
      stopRepeating();
      sendThrottled(conversationId, "cancel");
    };
  },
};
